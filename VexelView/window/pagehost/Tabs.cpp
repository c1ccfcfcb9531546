// The tabs of the page host and the lists behind some of them.
#include <QAbstractButton>

#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/pagehost/TSideTabbar.h"
#include "VexelView/window/pagehost/TSideTabbarSubmenu.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/TButton.h"

// A null button is ignored, so callers can pass on the result of a look-up that found nothing.
static void SetFace(QAbstractButton* button, const QIcon& icon, const QString& text) {
    if (!button) return;
    if (auto* const own = qobject_cast<TButton*>(button)) {
        own->setVanillaIcon(icon);
        own->setIconStandard();
    } else {
        button->setIcon(icon);
    }
    button->setText(text);
}

// Set-up.

void TMainTabWidget::addTabButton(const QString& text, TabWidgetTab tab, const QIcon& icon, int group) {
    tabButtonIds[tab] = sideTabbar->addTab(text, icon, group);
}

// The tab gets no action here. That is what makes tabChanged open the bar instead of a page. Icon
// and text are kept because ShowEntry overwrites the button's face and tabDeselected has to
// restore it.
void TMainTabWidget::addTabSubmenuButton(const QString& text, TabWidgetTab tab, const QIcon& icon, int group) {
    addTabButton(text, tab, icon, group);
    submenus[tab] = {std::make_unique<TSideTabbar>(true, nullptr), {}, icon, text};
}

// The submenu must have been added before, otherwise the entry is dropped. Ids belong to the
// submenu's own bar and may equal ids of the main bar, hence the separate map.
void TMainTabWidget::addTabButton(TabWidgetTab submenuTab, const QString& text, const QString& longText,
                                  TabWidgetTab subEntry, const QIcon& icon, int group) {
    const auto submenu = submenus.find(submenuTab);
    if (submenu == submenus.end()) return;
    const int id = submenu->second.Bar->addTab(text, icon, group);
    submenu->second.Bar->getActiveTabWidget(id)->setProperty("entryIcon", icon);
    submenu->second.Ids[subEntry] = id;
    submenuParents[subEntry] = submenuTab;
    subEntryTexts[subEntry] = longText;
}

// An action that the tab already has wins. If two pages share a tab, a click therefore opens the
// layout of the first one added. The lambdas need copies of tab and layout because the page itself
// is moved away at the end.
void TMainTabWidget::addPage(PlannerPage page) {
    const TabWidgetTab tab = page.tab;
    const TLayoutType layout = page.layout;
    if (!page.title.isEmpty()) addTabButton(page.title, tab, Icon(page.icon));
    if (!tabActions.contains(tab)) {
        if (page.overlay)
            tabActions[tab] = [=, this] {
                showLayout(tab, layout);
                bottomButtonState(BottomButtonState::Back);
            };
        else
            tabActions[tab] = [=, this] { showLayoutAndNotify(tab, layout); };
    }
    form.Pages->Add(std::move(page));
}

// Look-ups.

TabWidgetTab TMainTabWidget::TabOf(int id) const {
    return tabButtonIds.key(id, TabWidgetTab::None);
}

// An unknown tab yields id 0. Ids count from 1, so the bar finds no button and the result is null.
QAbstractButton* TMainTabWidget::getTabButton(TabWidgetTab tab) const {
    return sideTabbar->getActiveTabWidget(tabButtonIds.value(tab));
}

QAbstractButton* TMainTabWidget::getTabButton(TabWidgetTab submenuTab, TabWidgetTab subEntry) const {
    const auto submenu = submenus.find(submenuTab);
    if (submenu == submenus.end()) return nullptr;
    return submenu->second.Bar->getActiveTabWidget(submenu->second.Ids.value(subEntry));
}

// For a sub-entry this is the parent's button, which bears the entry's long text since ShowEntry.
QString TMainTabWidget::getCurrentTabName() const {
    const QAbstractButton* const button = getTabButton(submenuParents.value(currentTab, currentTab));
    return button ? button->text() : QString();
}

// Hiding comes first because pages can share a tab: one page that does without images is enough to
// bring the button back.
void TMainTabWidget::KeepTabsWithoutImages() {
    for (const int id : tabButtonIds) sideTabbar->getActiveTabWidget(id)->hide();
    for (const PlannerPage& page : form.Pages->GetAll())
        if (!page.needsImages) getTabButton(page.tab)->show();
}

void TMainTabWidget::disableTabButtons() {
    sideTabbar->disableTabButtons();
}
void TMainTabWidget::enableTabButtons() {
    sideTabbar->enableTabButtons();
}
bool TMainTabWidget::areTabButtonsDisabled() const {
    return sideTabbar->areTabButtonsDisabled();
}

// The current tab.

/// The tab's button takes the face of the chosen entry.
void TMainTabWidget::ShowEntry(int id, TabWidgetTab submenuTab, TabWidgetTab entry) {
    const QAbstractButton* const button = getTabButton(submenuTab, entry);
    if (button)
        SetFace(sideTabbar->getActiveTabWidget(id), button->property("entryIcon").value<QIcon>(), subEntryTexts[entry]);
}

// The main bar has no button for a sub-entry. Its parent is checked instead and then takes the
// entry's face, while currentTab remembers the entry itself.
void TMainTabWidget::MarkCurrent(TabWidgetTab tab) {
    const TabWidgetTab shown = submenuParents.value(tab, tab);
    const int id = tabButtonIds.value(shown);
    currentTab = tab;
    sideTabbar->activateTab(id);
    if (shown != tab) ShowEntry(id, shown, tab);
}

void TMainTabWidget::updateCurrentTabButton(TLayoutType layout) {
    if (const TabWidgetTab tab = form.Pages->Get(layout).tab; tab != TabWidgetTab::None) MarkCurrent(tab);
}

void TMainTabWidget::updateTabIconLabel() {
    updateCurrentTabButton(form.GetLayoutType());
}

// A submenu tab first asks for an entry, and from then on the entry is treated like a clicked tab.
// The bar also reports clicks on the checked tab, so the submenu of the current tab can be opened
// again.
void TMainTabWidget::tabChanged(int id) {
    TabWidgetTab tab = TabOf(id);
    const auto submenu = submenus.find(tab);
    if (submenu != submenus.end() && !tabActions.contains(tab)) {
        TSideTabbarSubmenu popup(sideTabbar->getActiveTabWidget(id));
        const int top = parentWidget() ? parentWidget()->mapToGlobal(QPoint(0, 0)).y() : 0;
        const int entry = popup.showDialog(submenu->second.Bar.get(), sideTabbar->IsExpanded(), top);
        if (entry < 0) {
            // The click has already checked the submenu's tab, so a dismissed pop-up must give the
            // check back.
            MarkCurrent(currentTab);
            return;
        }
        tab = submenu->second.Ids.key(entry, TabWidgetTab::None);
    }
    bottomButtonState(BottomButtonState::PreviousNext);
    if (tab == currentTab) return;
    const TabWidgetTab before = currentTab;
    // Marking precedes the action because the action may move on to another tab. The test of
    // currentTab below notices that and leaves the new tab alone.
    MarkCurrent(tab);
    if (const auto action = tabActions.value(tab)) action();
    // What only opened a dialog has no page to stay on, and can be pressed again.
    const auto& pages = form.Pages->GetAll();
    const bool hasPage =
        std::any_of(pages.begin(), pages.end(), [&](const PlannerPage& page) { return page.tab == tab; });
    if (hasPage || currentTab != tab) return;
    if (before != TabWidgetTab::None) return MarkCurrent(before);
    // No tab was current before, so there is none to return to and the bar ends up without a
    // check.
    currentTab = before;
    sideTabbar->UncheckButtons();
}

void TMainTabWidget::tabDeselected(int id) {
    const auto submenu = submenus.find(TabOf(id));
    if (submenu != submenus.end())
        SetFace(sideTabbar->getActiveTabWidget(id), submenu->second.Icon, submenu->second.Text);
}
