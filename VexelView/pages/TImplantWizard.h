#pragma once

#include <QPointer>
#include <map>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class LibraryDialog;
class QLabel;
class QSlider;
class QToolButton;
class TAIButton;
class TImplantWizardBaseObjectWidget;
class TImplantWizardSleeveWidget;
class TMainForm;
class TSwitcher;
class TTeethView;

/// Places implants by a click on a tooth, and looks after the parts of the selected one.
class TImplantWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TImplantWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onUpdate() override;

    TTeethView& Teeth() const { return *teethView; }

private:
    TItem3DCollection& Items() const;
    TImplant* Selected() const;
    LibraryDialog& Library();
    void addObject(const QString& tooth);
    void appendObject(const QString& tooth);
    void AddImplants(const QStringList& teeth);
    void btnIdentifyToothClicked();
    void PositionAutomatically();
    void changeSelectedObjectClicked();
    void deleteObjectClicked(TObjectType type);
    void visibilityButtonPressed(TObjectType type, bool visible);
    void lockButtonPressed();
    void ShowParts(TImplant* implant);
    /// The chart has the curve's jaw alone.
    void ShowOtherJaw();
    void Rotate(int degrees);
    void StartTurn(TImplant& implant);
    bool UsesProstheticAxis(const TImplant& implant) const;

    TMainForm& m_form;
    TTeethView* teethView;
    QLabel* m_otherJaw;
    TSwitcher* switcher;
    std::map<TObjectType, TImplantWizardBaseObjectWidget*> m_panels;
    TImplantWizardSleeveWidget* m_sleeve;
    TAIButton* btnAutomaticImplantPositioning;
    QToolButton* btnIdentifyTooth;
    QToolButton* btnSetAligningOptions;
    QToolButton* switchButton;
    QSlider* abutmentRotationSlider;
    TSwitcher* prostheticAxisSwitcher;
    QStringList m_queued;  // teeth that get an implant when Control is released
    QPointer<LibraryDialog> m_library;
    std::optional<PlanStep> m_turning;  // while the slider is dragged
};
