#pragma once

#include <QWidget>

#include "VexelView/scans/ObjectModel.h"

class T3DObjectPropertiesWidget;
class TMainForm;

/// A row of the object list: the name, and for each part its text and its buttons. A click on an implant selects it and
/// brings the slices there.
class TObjectListWidgetItem : public QWidget {
    Q_OBJECT

public:
    TObjectListWidgetItem(TMainForm& form, const ObjectModel& model, QWidget* parent = nullptr);

    TObject3D* Object() const { return m_object; }
    void refreshState();

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    TMainForm& m_form;
    TObject3D* m_object;
    std::vector<T3DObjectPropertiesWidget*> m_parts;
};
