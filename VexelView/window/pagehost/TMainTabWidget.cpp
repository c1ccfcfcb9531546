#include "VexelView/window/pagehost/TMainTabWidget.h"

#include <QLayout>
#include <QMenu>
#include <QScrollArea>
#include <QStackedWidget>
#include <QToolButton>

#include "VexelView/scene/TObject3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TSideTabbar.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

int TMainTabWidget::sStackedWidgetMaxWidth = 300;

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
    row->addLayout(left);

    frame_3 = Named(new QFrame, "frame_3");
    frame_3->setProperty("makeItBlack", true);
    row->addWidget(frame_3);
    auto* const middle = Tight(new QVBoxLayout(frame_3), "verticalLayout_middle");
    stackedWidget = Named(new QStackedWidget, "stackedWidget");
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
    setFixedWidth(adjustWidth(420));

    // Only the shown page decides whether there is something to scroll.
    connect(stackedWidget, &QStackedWidget::currentChanged, this, [this](int current) {
        for (int i = 0; i < stackedWidget->count(); ++i) {
            QWidget* const page = stackedWidget->widget(i);
            page->setSizePolicy(page->sizePolicy().horizontalPolicy(),
                                i == current ? QSizePolicy::Preferred : QSizePolicy::Ignored);
        }
    });
    connect(sideTabbar, &TSideTabbar::tabChanged, this, &TMainTabWidget::tabChanged);
    connect(sideTabbar, &TSideTabbar::tabDeselected, this, &TMainTabWidget::tabDeselected);
    connect(prevButton, &QToolButton::released, this, [this] {
        if (!userNextBackLock) Navigate([this] { form.LayoutManager->WizardBack(); });
    });
    connect(nextButton, &QToolButton::released, this, [this] {
        Navigate([this] {
            ITProceedWithInterface* const target = proceedWithTarget ? proceedWithTarget->get_item() : nullptr;
            target ? target->ProceedWith() : form.LayoutManager->WizardNext();
        });
    });
    connect(closeButton, &QToolButton::released, this, [this] {
        dispatch([this] {
            const TLayoutType layout = form.GetLayoutType();
            showLayout(FirstTab(layout), layout);
            bottomButtonState(BottomButtonState::PreviousNext);
        });
    });
}

TMainTabWidget::~TMainTabWidget() {
    sideTabbar->disconnect(this);
}

/// A step may open dialogs; presses that arrive meanwhile are for nothing.
void TMainTabWidget::Navigate(std::function<void()> step) {
    if (navigationBusy) return;
    navigationBusy = true;
    const bool queued = dispatch([this, step = std::move(step)] {
        if (form.LayoutManager) step();
        dispatch([this] { navigationBusy = false; });
    });
    if (!queued) navigationBusy = false;
}

// Pages.

void TMainTabWidget::addWizard(TBaseWizard* wizard, TLayoutType layout) {
    int index = stackedWidget->indexOf(wizard);
    if (index < 0) index = stackedWidget->addWidget(wizard);
    wizardPages[layout] = index;
}

TBaseWizard* TMainTabWidget::getCurrentWizard() const {
    return qobject_cast<TBaseWizard*>(stackedWidget->currentWidget());
}

void TMainTabWidget::hideCurrentWizard() {
    if (TBaseWizard* const wizard = getCurrentWizard()) wizard->onHide();
}
void TMainTabWidget::wizardUpdate() {
    if (TBaseWizard* const wizard = getCurrentWizard()) wizard->onUpdate();
}

void TMainTabWidget::showLayout(TabWidgetTab tab, TLayoutType layout) {
    MarkCurrent(tab);
    TBaseWizard* const before = getCurrentWizard();
    stackedWidget->setCurrentIndex(wizardPages.value(layout));
    TBaseWizard* const now = getCurrentWizard();
    if (before && before != now) before->onHide();
    nextTextChanges = 0;
    if (now) now->onShow();
    // A page that named its next step itself keeps that name.
    if (nextTextChanges == 0) updateButtonsForLayoutType(layout);
}

void TMainTabWidget::showLayoutAndNotify(TabWidgetTab tab, TLayoutType layout) {
    emit layoutChanged(layout);
    showLayout(tab, layout);
}

void TMainTabWidget::wizardChanged(TLayoutType layout) {
    updateButtonsForLayoutType(layout);
    if (const auto action = layoutActions.value(layout)) action();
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
void TMainTabWidget::updatePrevButtonText(const QString& text) {
    prevButton->setText(text);
}

void TMainTabWidget::updateNextButtonText(const QString& text) {
    nextButton->setText(text);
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
    struct Texts {
        const char* Next = QT_TR_NOOP("Next step");
        const char* Previous = QT_TR_NOOP("Previous step");  ///< null: no such button
    } texts;
    switch (layout) {
        case _WIZARD_ADVANCED_TOOLS:
        case _WIZARD_CAD_EDIT_OBJECT:
        case _WIZARD_CAD_MATCHING:
        case _WIZARD_CAD_OCCLUSION_EDIT:
        case _WIZARD_CAD_CROWNS_SEGMENTATION:
        case _WIZARD_CAD_IMAGE_MATCHING:
            texts = {QT_TR_NOOP("Finalize"), nullptr};
            break;
        case _WIZARD_STL_REGISTRATION:
            texts = {QT_TR_NOOP("Apply"), QT_TR_NOOP("Cancel")};
            break;
        case _WIZARD_BOOLEAN_OPERATION:
        case _WIZARD_EDIT_STL_SEGMENTATION:
            texts = {QT_TR_NOOP("Apply"), nullptr};
            break;
        case _WIZARD_DOUBLESCAN_LAYOUT:
        case _WIZARD_TOOTH_SEGMENTATION_FREEFORM:
            texts.Next = QT_TR_NOOP("Finish");
            break;
        case _WIZARD_EDIT_STL_DATA_IMPORT:
        case _WIZARD_STL_EDIT_ONLY:
        case _WIZARD_CAD_MATCHING_DATA_IMPORT:
            texts = {QT_TR_NOOP("Apply Changes"), QT_TR_NOOP("Discard Changes")};
            break;
        case _WIZARD_CAD_PROJECT_SETUP:
            texts = {QT_TR_NOOP("Reconstruction Setup"), nullptr};
            break;
        case _WIZARD_CAD_RECONSTRUCTION_SETUP:
            texts = {QT_TR_NOOP("Active Recon."), QT_TR_NOOP("CAD Project")};
            break;
        case _WIZARD_CROWN_ROOT_MERGE:
            texts = {QT_TR_NOOP("Finish"), nullptr};
            break;
        case _WIZARD_CAD_TESSALY_DECODING_ONLY:
            texts = {QT_TR_NOOP("Export"), QT_TR_NOOP("Exit")};
            break;
        default:
            break;
    }
    proceedWithTarget.reset();
    nextButton->setText(tr(texts.Next));
    prevButton->setVisible(texts.Previous && closeButton->isHidden());
    if (texts.Previous) prevButton->setText(tr(texts.Previous));
    prevButton->setEnabled(layout != _WIZARD_TRIM_LAYOUT && layout != _WIZARD_CAD_PROJECT_SETUP);
    nextButton->setEnabled(layout != _WIZARD_REPORTS_EXPORT &&
                           (layout != _WIZARD_DRAW_CPR_LAYOUT || CurveIsLongEnough()));
    if (layout == _WIZARD_DRAW_CPR_LAYOUT && getWizardPanelVisibility()) wizardUpdate();
}

void TMainTabWidget::proceedWith(const std::map<int, std::pair<QString, bool>>& choices,
                                 const std::function<void(int)>& onChosen) {
    auto* const menu = new QMenu(nextButton);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto& [id, choice] : choices) {
        QAction* const action = menu->addAction(choice.first);
        action->setEnabled(choice.second);
        connect(action, &QAction::triggered, this, [onChosen, id = id] { onChosen(id); });
    }
    menu->popup(nextButton->mapToGlobal(QPoint(0, -menu->sizeHint().height())));
}
