#pragma once

#include <vector>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "stllib/collection/records.h"

class QListWidget;
class QToolButton;
class TMainForm;
class TPinView;
class TSwitcher;

/// Places the fixation pins of a surgical guide in the slots of a jaw chart, and chooses their type and sleeve.
class TPinWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TPinWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override { onUpdate(); }
    void onUpdate() override;

    TPinView& Slots() const { return *pinView; }

private:
    TItem3DCollection& Items() const;
    TPin* Selected() const;
    void addNewPin(const QString& position);
    void ChooseType(int row);
    void ChooseSleeve(int row);
    void ChooseExtrusion(int row);
    void FillTypes();
    void FillSleeves(const TPin* pin);
    void FillExtrusions(const TPin* pin);

    TMainForm& m_form;
    TPinView* pinView;
    QToolButton *pinDeleteBtn, *pinVisibilityBtn, *lockBtn;
    QToolButton *sleeveVisibilityBtn, *extrusionVisibilityBtn;
    QListWidget *pinTypeSelector, *sleeveSelector, *extrusionSelector;
    TSwitcher *sleeveShowAll, *extrusionShowAll;
    const TPin* m_shown = nullptr;  ///< whose lists these are; only compared
    std::vector<stllib::STLPin> m_types;
    std::vector<stllib::STLSleeve> m_sleeves;
    std::vector<stllib::STLExtrusion> m_extrusions;
};
