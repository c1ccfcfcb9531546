/*
 * Turns the present layout into a visible page with fitting bottom buttons. A layout number leads
 * through form.Pages to a PlannerPage record; its make function supplies the widget that
 * showLayout puts into the stack, and its other fields set the texts and states of the buttons.
 * Layout changes come in through wizardChanged, while presses of the step buttons go out through
 * Navigate to the layout manager. A page may claim the next button during its onShow:
 * nextTextChanges tells showLayout that this happened, and proceedWithTarget holds who takes the
 * press.
 */
#include "VexelView/window/pagehost/TMainTabWidget.h"

#include <QLayout>
#include <QMenu>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolButton>

#include "VexelView/scene/TObject3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TSideTabbar.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/PageStack.h"
#include "foundation/widgets/ScreenScale.h"

int TMainTabWidget::sStackedWidgetMaxWidth = 300;

// Qt fills a new layout with the style's margins and spacing; they are zeroed here so that bar,
// pages and buttons touch.
template <class Layout>
static Layout* Tight(Layout* layout, const char* name) {
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    return Named(layout, name);
}

void TMainTabWidget::BuildForm() {
    setObjectName("viewerTabControllerForm");
    setProperty("makeItBlack", true);
    setAttribute(Qt::WA_StyledBackground);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    auto* const row = Tight(new QHBoxLayout(this), "horizontalLayout");
    auto* const left = Tight(new QVBoxLayout, "verticalLayout_left");
    left->addWidget(sideTabbar);
    // The bar was made without a parent. Joining the row, which belongs to this widget, makes it a
    // child that is deleted with the host.
    row->addLayout(left);

    frame_3 = Named(new QFrame, "frame_3");
    frame_3->setProperty("makeItBlack", true);
    row->addWidget(frame_3);
    auto* const middle = Tight(new QVBoxLayout(frame_3), "verticalLayout_middle");
    stackedWidget = Named(new PageStack, "stackedWidget");
    stackedWidget->setMinimumHeight(250);
    stackedWidget->addWidget(new QWidget);  // for layouts without a page
    scrollArea = Named(new QScrollArea, "scrollArea");
    scrollArea->setFrameShape(QFrame::NoFrame);
    scrollArea->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollArea->setWidgetResizable(true);
    scrollArea->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    scrollArea->setWidget(stackedWidget);
    middle->addWidget(scrollArea, 1);

    nextPreviousFrame = Named(new QFrame, "nextPreviousFrame");
    nextPreviousFrame->setProperty("topBorder", true);
    middle->addWidget(nextPreviousFrame);
    auto* const bottom = Tight(new QHBoxLayout(nextPreviousFrame), "horizontalLayout_3");
    bottom->setContentsMargins(8, 8, 8, 8);
    bottom->setSpacing(8);
    const auto button = [&](const char* name, const QString& text) {
        auto* const made = Named(new QToolButton, name);
        made->setText(text);
        made->setProperty("mainButton", true);
        made->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        bottom->addWidget(made);
        return made;
    };
    prevButton = button("prevButton", tr("Previous step"));
    nextButton = button("nextButton", tr("Next step"));
    closeButton = button("closeButton", tr("Back"));
}

TMainTabWidget::TMainTabWidget(TMainForm& window, QWidget* parent)
    : QWidget(parent), form(window), sideTabbar(new TSideTabbar(false, nullptr)) {
    BuildForm();
    bottomButtonState(BottomButtonState::PreviousNext);
    sStackedWidgetMaxWidth = adjustWidth(300);
    stackedWidget->setMaximumWidth(sStackedWidgetMaxWidth);
    // 420 is 120 for the bar and 300 for the pages; showWizardPanel goes down to 120 when the
    // pages are hidden.
    setFixedWidth(adjustWidth(420));

    // The pages share one scroll area, so a new page would otherwise open at the scroll position
    // of the last one.
    connect(stackedWidget, &QStackedWidget::currentChanged, this,
            [this] { scrollArea->verticalScrollBar()->setValue(0); });
    connect(sideTabbar, &TSideTabbar::tabChanged, this, &TMainTabWidget::tabChanged);
    connect(sideTabbar, &TSideTabbar::tabDeselected, this, &TMainTabWidget::tabDeselected);
    connect(prevButton, &QToolButton::released, this, [this] {
        if (!userNextBackLock) Navigate([this] { form.LayoutManager->WizardBack(); });
    });
    connect(nextButton, &QToolButton::released, this, [this] {
        Navigate([this] {
            // Looked up when the step runs, not at the press. Without a target, or when it yields
            // null, the layout manager goes on to the next step.
            ITProceedWithInterface* const target = proceedWithTarget ? proceedWithTarget->get_item() : nullptr;
            target ? target->ProceedWith() : form.LayoutManager->WizardNext();
        });
    });
    connect(closeButton, &QToolButton::released, this, [this] {
        dispatch([this] {
            const TLayoutType layout = form.GetLayoutType();
            showLayout(form.Pages->Get(layout).tab, layout);
            bottomButtonState(BottomButtonState::PreviousNext);
        });
    });
}

TMainTabWidget::~TMainTabWidget() {
    // The bar is a child and is deleted only after this class's own members are gone. A tab signal
    // sent that late would reach a slot that uses them.
    sideTabbar->disconnect(this);
}

/// A step may open dialogs; presses that arrive meanwhile are for nothing.
void TMainTabWidget::Navigate(std::function<void()> step) {
    if (navigationBusy) return;
    navigationBusy = true;
    const bool queued = dispatch([this, step = std::move(step)] {
        if (form.LayoutManager) step();
        // Cleared by a second dispatch and not right after step(), so that presses already waiting
        // behind the step still find the flag set.
        dispatch([this] { navigationBusy = false; });
    });
    if (!queued) navigationBusy = false;
}

// Pages.

TBaseWizard* TMainTabWidget::getWizard(TLayoutType layout) {
    if (const auto made = wizards.constFind(layout); made != wizards.cend()) return *made;
    const PlannerPage& page = form.Pages->Get(layout);
    if (!page.make) return nullptr;
    TBaseWizard* const wizard = page.make();
    // make may hand out a widget that another layout uses already; it must not enter the stack
    // twice. Both layouts then keep the same pointer in `wizards`.
    if (stackedWidget->indexOf(wizard) < 0) stackedWidget->addWidget(wizard);
    return wizards[layout] = wizard;
}

TBaseWizard* TMainTabWidget::getCurrentWizard() const {
    return qobject_cast<TBaseWizard*>(stackedWidget->currentWidget());
}

void TMainTabWidget::hideCurrentWizard() {
    if (TBaseWizard* const wizard = getCurrentWizard()) wizard->onHide();
}
void TMainTabWidget::wizardUpdate() {
    emit planChanged();
    if (TBaseWizard* const wizard = getCurrentWizard()) wizard->onUpdate();
}

void TMainTabWidget::showLayout(TabWidgetTab tab, TLayoutType layout) {
    MarkCurrent(tab);
    TBaseWizard* const before = getCurrentWizard();
    QWidget* const wizard = getWizard(layout);
    // A layout without a page gets the empty widget 0, which is no TBaseWizard, so `now` is null
    // and no page is notified.
    stackedWidget->setCurrentWidget(wizard ? wizard : stackedWidget->widget(0));
    TBaseWizard* const now = getCurrentWizard();
    // When the same page is shown again it gets onShow without an onHide before it, so onShow has
    // to bear being repeated.
    if (before && before != now) before->onHide();
    // Must be zeroed right before onShow: a count above 0 afterwards means that the page set the
    // next button's text, and updateButtonsForLayoutType would wipe out both text and target.
    nextTextChanges = 0;
    if (now) now->onShow();
    emit planChanged();  // as far as the page shows it
    // A page that named its next step itself keeps that name.
    if (nextTextChanges == 0) updateButtonsForLayoutType(layout);
}

void TMainTabWidget::showLayoutAndNotify(TabWidgetTab tab, TLayoutType layout) {
    emit layoutChanged(layout);
    showLayout(tab, layout);
}

void TMainTabWidget::wizardChanged(TLayoutType layout) {
    updateButtonsForLayoutType(layout);
    const PlannerPage& page = form.Pages->Get(layout);
    // Overlays and layouts without a tab change the buttons only; the page in the stack stays.
    if (page.tab != TabWidgetTab::None && !page.overlay) showLayout(page.tab, layout);
}

void TMainTabWidget::showWizardPanel(bool visible) {
    frame_3->setVisible(visible);
    setFixedWidth(adjustWidth(visible ? 420 : 120));
    sideTabbar->updateCollapseExpand();
}

bool TMainTabWidget::getWizardPanelVisibility() const {
    return frame_3->isVisible();
}
void TMainTabWidget::showButtonPanel(bool visible) {
    sideTabbar->setVisible(visible);
}

// The bottom buttons.

void TMainTabWidget::bottomButtonState(BottomButtonState state) {
    const bool back = state == BottomButtonState::Back;
    prevButton->setVisible(!back);
    nextButton->setVisible(!back);
    closeButton->setVisible(back);
}

void TMainTabWidget::setEnabledForNextButton(bool on) {
    nextButton->setEnabled(on);
}
void TMainTabWidget::setEnabledForPrevButton(bool on) {
    prevButton->setEnabled(on);
}
/// Two long texts fit beside each other only when each gets the room that it needs.
void TMainTabWidget::ShareWidth() {
    // The 24 stand for the two margins and the gap of 8 each in BuildForm. Unscaled, half is (300
    // - 24) / 2 = 138: texts of 100 and 120 share evenly, whereas 100 and 180 get stretch factors
    // of 100 and 180.
    const int half = (sStackedWidgetMaxWidth - adjustWidth(24)) / 2;
    const int before = prevButton->sizeHint().width(), after = nextButton->sizeHint().width();
    auto* const row = static_cast<QHBoxLayout*>(nextPreviousFrame->layout());
    const bool even = std::max(before, after) <= half;
    // A tool button's own minimum is its full size hint; with 1 in its place the stretch factors
    // can decide.
    for (QToolButton* const button : {prevButton, nextButton}) button->setMinimumWidth(1);
    row->setStretchFactor(prevButton, even ? 1 : before);
    row->setStretchFactor(nextButton, even ? 1 : after);
}

void TMainTabWidget::updatePrevButtonText(const QString& text) {
    prevButton->setText(text);
    ShareWidth();
}

void TMainTabWidget::updateNextButtonText(const QString& text) {
    nextButton->setText(text);
    ShareWidth();
    // A new text ends the claim of the former target. The overload with a target therefore sets
    // the text first and the target after it.
    proceedWithTarget.reset();
    ++nextTextChanges;
}

void TMainTabWidget::updateNextButtonText(const QString& text,
                                          const qv::dynamic_ptr_t<ITProceedWithInterface>& target) {
    updateNextButtonText(text);
    proceedWithTarget = target.copy();
}

bool TMainTabWidget::CurveIsLongEnough() const {
    const TObject3D* const curve = form.GetCurrentCPR();
    return curve && curve->GetPointCount() >= 2;
}

void TMainTabWidget::updateButtonsForLayoutType(TLayoutType layout) {
    const PlannerPage& page = form.Pages->Get(layout);
    const auto ends = [&](int direction) {
        return page.step && form.Pages->GetStepBeside(layout, direction) == _NOT_DEFINED_TYPE;
    };
    const bool drawsCurve = page.mouse == PlannerPage::Mouse::DrawsCurve;
    proceedWithTarget.reset();
    // Set directly, not through updateNextButtonText, so that the host's own texts don't count as
    // a page's.
    nextButton->setText(page.next.isEmpty() ? tr("Next step") : page.next);
    prevButton->setVisible(page.hasPrevious && closeButton->isHidden());
    if (page.hasPrevious) prevButton->setText(page.previous.isEmpty() ? tr("Previous step") : page.previous);
    ShareWidth();
    prevButton->setEnabled(!ends(-1));
    // The next button is off at the last step, and on a page that draws the curve until the curve
    // has 2 points.
    nextButton->setEnabled(!ends(1) && (!drawsCurve || CurveIsLongEnough()));
    if (drawsCurve && getWizardPanelVisibility()) wizardUpdate();
}

void TMainTabWidget::proceedWith(const std::map<int, std::pair<QString, bool>>& choices,
                                 const std::function<void(int)>& onChosen) {
    auto* const menu = new QMenu(nextButton);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto& [id, choice] : choices) {
        if (!choice.second) continue;
        QAction* const action = menu->addAction(choice.first);
        // popup() returns at once, so the action keeps its own copy of onChosen for the time after
        // this call.
        connect(action, &QAction::triggered, this, [onChosen, id = id] { onChosen(id); });
        // The map is sorted by id, so the lowest one on offer becomes the default: with 1 withheld
        // and 2 and 3 offered, 2 comes first, then the separator, then 3.
        if (menu->defaultAction()) continue;
        menu->setDefaultAction(action);  // the usual way
        menu->addSeparator();
    }
    menu->popup(nextButton->mapToGlobal(QPoint(0, -menu->sizeHint().height())));
}
