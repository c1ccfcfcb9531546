#pragma once

#include <QWidget>
#include <memory>

#include "VexelView/scans/ObjectModel.h"

class PlanStep;
class QSlider;
class T3DObjectPropertiesWidget;
class TItem3D;
class TMainForm;

/// A row of the object list: the name, for each part its text and its buttons, and how opaque the object is. A click on
/// an implant selects it and brings the slices there.
class TObjectListWidgetItem : public QWidget {
    Q_OBJECT

public:
    TObjectListWidgetItem(TMainForm& form, const ObjectModel& model, QWidget* parent = nullptr);
    ~TObjectListWidgetItem() override;

    TObject3D* Object() const { return m_object; }
    void refreshState();

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void AddOpacity(TItem3D& body);

    TMainForm& m_form;
    TObject3D* m_object;
    QSlider* m_opacity = nullptr;        ///< none for what is no body
    std::unique_ptr<PlanStep> m_fading;  ///< while it is dragged
    std::vector<T3DObjectPropertiesWidget*> m_parts;
};
