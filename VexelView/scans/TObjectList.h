#pragma once

#include <array>

#include "VexelView/scans/ObjectModel.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QToolButton;
class QVBoxLayout;
class TMainForm;
class TObject3DCollection;
class TObjectListWidgetItem;

/// The page with every object of the plan by category, where each is shown and hidden.
class TObjectList : public TBaseWizard {
    Q_OBJECT

public:
    enum Category { Implants, Pins, Objects, Nerves, Teeth, ReferencePlanes };
    using Models = std::array<QVector<ObjectModel>, 6>;

    explicit TObjectList(TMainForm& form, QWidget* parent = nullptr);

    static Models collectData(const TObject3DCollection& plan);

    void onShow() override { onUpdate(); }
    void onUpdate() override;
    void onCustomEvent(std::any event) override;

private:
    /// All objects of a category at once.
    void ToggleAll(Category category, bool visible);

    TMainForm& m_form;
    std::array<QWidget*, 6> m_frames;
    std::array<QToolButton*, 6> m_eyes;
    std::vector<TObjectListWidgetItem*> m_rows;
    std::vector<std::pair<TObject3D*, QStringList>> m_shown;  // what the rows tell
};
