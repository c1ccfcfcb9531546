/*
 * Stacks the implant page and the pin page and keeps one in front. Tab clicks and the plan's
 * selection both end in Bring(), which sizes the pages, raises one, checks its tab and refreshes
 * it. Showing or updating the wizard looks at the selection first, so the refresh reaches the page
 * that fits it.
 */
#include "VexelView/pages/TImplantPlanningWizard.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QStackedWidget>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TImplantWizard.h"
#include "VexelView/pages/TPinWizard.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"

TImplantPlanningWizard::TImplantPlanningWizard(TMainForm& form, QWidget* parent)
    : TBaseWizard(parent),
      m_form(form),
      implantWizard(new TImplantWizard(form)),
      pinWizard(new TPinWizard(form)),
      stack(Named(new QStackedWidget, "stack")) {
    setObjectName("ImplantPlanningWizard");
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    auto* const tabs = new QHBoxLayout;
    tabs->setContentsMargins(12, 10, 12, 0);
    column->addLayout(tabs);
    btnImplantPlanning = page::Button(tabs, "btnImplantPlanning", tr("Implant Planning"), true);
    btnPinPlanning = page::Button(tabs, "btnPinPlanning", tr("Pin Planning"), true);
    auto* const group = new QButtonGroup(this);
    group->addButton(btnImplantPlanning);
    group->addButton(btnPinPlanning);
    column->addWidget(stack);
    stack->addWidget(implantWizard);
    stack->addWidget(pinWizard);
    // Needs both tabs and both stacked pages, so it comes after they are made.
    Bring(implantWizard);
    // Bring() checks the tab itself; clicked, unlike toggled, isn't emitted by that, so Bring()
    // doesn't start again.
    connect(btnImplantPlanning, &QToolButton::clicked, this, [this] { Bring(implantWizard); });
    connect(btnPinPlanning, &QToolButton::clicked, this, [this] { Bring(pinWizard); });
}

void TImplantPlanningWizard::Bring(TBaseWizard* wizard) {
    // The hidden page takes no room, so that the shown one scrolls only as far as it needs.
    for (QWidget* const page : {static_cast<QWidget*>(implantWizard), static_cast<QWidget*>(pinWizard)}) {
        const auto policy = page == wizard ? QSizePolicy::Preferred : QSizePolicy::Ignored;
        page->setSizePolicy(policy, policy);
    }
    stack->setCurrentWidget(wizard);
    (wizard == pinWizard ? btnPinPlanning : btnImplantPlanning)->setChecked(true);
    wizard->onUpdate();
}

void TImplantPlanningWizard::FollowSelection() {
    const TObject3DCollection& items = *m_form.Item3DCollection;
    const bool implant = items.GetSelectedObject3D(_IMPLANT_OBJECT), pin = items.GetSelectedObject3D(_PIN_OBJECT);
    // With neither kind selected, or both, the selection doesn't decide, and the page the user
    // last had stays in front.
    if (implant == pin) return;
    TBaseWizard* const wanted = pin ? static_cast<TBaseWizard*>(pinWizard) : implantWizard;
    if (stack->currentWidget() != wanted) Bring(wanted);
}

// Both pages are told, the hidden one too, whereas onUpdate() reaches only the page in front.
void TImplantPlanningWizard::onShow() {
    FollowSelection();
    implantWizard->onShow();
    pinWizard->onShow();
}
void TImplantPlanningWizard::onUpdate() {
    FollowSelection();
    static_cast<TBaseWizard*>(stack->currentWidget())->onUpdate();
}
