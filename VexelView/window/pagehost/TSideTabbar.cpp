/*
 * Keeps a column of checkable tab buttons within the height at hand, without scrolling. addTab
 * passes each new button to setupButton, which gives it the id that tabChanged and tabDeselected
 * report. After a new tab, a resize or a show, updateCollapseExpand looks for the largest icons at
 * which the texts still fit and otherwise drops the texts; SetLook then applies the result.
 * iconSize and expanded hold the present look, and the height estimates read iconSize, so it has
 * to be set before measuring.
 */
#include "VexelView/window/pagehost/TSideTabbar.h"

#include <QApplication>
#include <QButtonGroup>
#include <QEvent>
#include <QFontMetrics>
#include <QScrollArea>
#include <QStyle>
#include <QVBoxLayout>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"

TSideTabbar::TSideTabbar(bool submenu, QWidget* parent) : QWidget(parent), isSubmenuBar(submenu) {
    auto* const container = new QWidget;
    container->setProperty("makeItBlack", true);
    buttonsLayout = new QVBoxLayout(container);
    buttonsLayout->setSpacing(0);
    buttonsLayout->setContentsMargins(0, 0, 0, 0);
    buttonsLayout->setAlignment(Qt::AlignTop);
    // The scroll area doesn't resize its widget, so the container has to follow the size of its
    // buttons by itself.
    buttonsLayout->setSizeConstraint(QLayout::SetFixedSize);
    scrollArea = new QScrollArea(this);
    scrollArea->setWidget(container);
    scrollArea->setFrameShape(QFrame::NoFrame);
    scrollArea->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollArea->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    for (QWidget* const widget : {static_cast<QWidget*>(this), static_cast<QWidget*>(scrollArea)})
        widget->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    scrollArea->installEventFilter(this);
    scrollArea->viewport()->installEventFilter(this);
    auto* const mainLayout = new QVBoxLayout(this);
    mainLayout->setSpacing(0);
    mainLayout->setContentsMargins(0, 0, 0, 0);
    mainLayout->addWidget(scrollArea);
    setFixedWidth(adjustWidth(120));
    setAttribute(Qt::WA_StyledBackground);
    setProperty("makeItBlack", true);

    buttonGroup = new QButtonGroup(this);
    // idClicked comes from clicks alone, so activateTab doesn't emit tabChanged. idToggled comes
    // either way, so the tab that loses its check is reported in both cases.
    connect(buttonGroup, &QButtonGroup::idClicked, this, &TSideTabbar::tabChanged);
    connect(buttonGroup, &QButtonGroup::idToggled, this, [this](int id, bool checked) {
        if (!checked) emit tabDeselected(id);
    });
}

TSideTabbar::~TSideTabbar() {
    // The group outlives this destructor's body as a child; a late toggle would emit a signal from
    // a half-destroyed bar.
    buttonGroup->disconnect(this);
}

int TSideTabbar::addTab(const QString& text) {
    auto* const button = new QToolButton;
    button->setText(text);
    return setupButton(button, 0);
}

int TSideTabbar::addTab(const QString& text, const QIcon& icon, int grayStyle) {
    auto* const button = new TButton;
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    button->setText(text);
    button->setIconSize(adjustSz({32, 32}));
    button->setVanillaIcon(icon);
    return setupButton(button, grayStyle);
}

int TSideTabbar::setupButton(QToolButton* button, int grayStyle) {
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    button->setFixedWidth(width());
    button->setCheckable(true);
    if (ReadIntegerSetting("MainSettings", "qvStyle", 0) == 0) grayStyle = 0;
    if (grayStyle < 1) {
        button->setProperty("toolbarButton", true);
        button->setProperty("wizardButton", true);
    } else {
        button->setProperty("grayStyle", QString::number(grayStyle));
    }
    if (isSubmenuBar) button->setProperty("toolbarButtonSub", true);
    if (auto* const own = qobject_cast<TButton*>(button); own && grayStyle < 1) own->setIconStandard();
    // A tab that is added after EnableAll(false) starts disabled like the rest.
    button->setEnabled(!disabled);
    const int id = GetNumberOfItems() + 1;
    buttonGroup->addButton(button, id);
    buttonsLayout->addWidget(button);
    buttons.push_back(button);
    // Needed although updateCollapseExpand follows: that one returns early while the bar has no
    // height, and the new button would stay without a look.
    expanded ? expandButtons() : collapseButtons();
    updateCollapseExpand();
    return id;
}

QAbstractButton* TSideTabbar::getActiveTabWidget(int id) const {
    return buttonGroup->button(id);
}

void TSideTabbar::activateTab(int id) {
    if (QAbstractButton* const button = buttonGroup->button(id)) button->setChecked(true);
}

void TSideTabbar::UncheckButtons() {
    QAbstractButton* const checked = buttonGroup->checkedButton();
    if (!checked) return;
    const bool exclusive = buttonGroup->exclusive();
    // An exclusive group refuses to uncheck its checked button, so the rule is lifted for this one
    // change, which still emits tabDeselected.
    buttonGroup->setExclusive(false);
    checked->setChecked(false);
    buttonGroup->setExclusive(exclusive);
}

void TSideTabbar::EnableAll(bool on) {
    disabled = !on;
    for (QToolButton* const button : buttons) button->setEnabled(on);
}

// Texts or icons alone.

int TSideTabbar::getMinimmumButtonHeight() const {
    // The style sheet gives the buttons a font of their own.
    const QFontMetrics text = buttons.empty() ? QFontMetrics(QApplication::font()) : buttons.front()->fontMetrics();
    // Unscaled and with a text height of 14, icons of 32 need 32 + 14 + 11 = 57, and words alone
    // 14 + 6 = 20.
    return adjustHeight(iconSize) + text.height() + adjustHeight(iconSize > 0 ? 11 : 6);
}

int TSideTabbar::getEstimatedExpandedButtonHeight() const {
    // isHidden() and not isVisible(), as the latter is false for every button until the bar itself
    // is on screen.
    const auto shown = std::count_if(buttons.begin(), buttons.end(), [](const auto* b) { return !b->isHidden(); });
    return int(shown) * getMinimmumButtonHeight();
}

void TSideTabbar::SetLook(bool withText) {
    const int height = withText ? getMinimmumButtonHeight() : adjustHeight(37);
    for (QToolButton* const button : buttons) {
        button->setToolButtonStyle(!withText      ? Qt::ToolButtonIconOnly
                                   : iconSize > 0 ? Qt::ToolButtonTextUnderIcon
                                                  : Qt::ToolButtonTextOnly);
        button->setToolTip(withText ? QString() : button->text());
        button->setIconSize(adjustSz(withText && iconSize > 0 ? QSize(iconSize, iconSize) : QSize(32, 32)));
        button->setFixedHeight(height);
        button->setProperty("expandedToolbarButton", withText);
        // A style sheet doesn't notice a changed property by itself; polishing again makes it
        // apply its rules anew.
        button->style()->unpolish(button);
        button->style()->polish(button);
    }
}

void TSideTabbar::expandButtons() {
    SetLook(true);
}
void TSideTabbar::collapseButtons() {
    SetLook(false);
}

void TSideTabbar::updateCollapseExpand() {
    const int room = scrollArea->viewport()->height();
    if (room < 1) return;
    const int before = iconSize;
    // Smaller pictures tell more than pictures without words, and so do words alone.
    bool fits = false;
    // With 10 tabs, a text height of 14 and no scaling, the sizes need 570, 510, 470 and 200. A
    // room of 500 stops at 22; a room of 150 fits none, which leaves iconSize at 0 and shows icons
    // without texts.
    for (const int size : {32, 26, 22, 0}) {
        iconSize = size;
        if ((fits = room >= getEstimatedExpandedButtonHeight())) break;
    }
    // Spares the repolishing of all buttons when nothing changed. The last button is checked too,
    // since it is the newest.
    if (fits == expanded && iconSize == before && buttons.size() > 0 &&
        buttons.back()->property("expandedToolbarButton").toBool() == fits)
        return;
    expanded = fits;
    SetLook(fits);
}

bool TSideTabbar::eventFilter(QObject* watched, QEvent* event) {
    // The bar never scrolls.
    if (event->type() == QEvent::Wheel) {
        // Hidden scroll bars would still react to the wheel. Returning true keeps the event from
        // the scroll area, and ignoring it lets it pass on to the parent.
        event->ignore();
        return true;
    }
    return QWidget::eventFilter(watched, event);
}

void TSideTabbar::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    updateCollapseExpand();
}

void TSideTabbar::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    // Tabs hidden or shown in the meantime change the height needed without a resize, so the fit
    // is worked out again.
    updateCollapseExpand();
}
