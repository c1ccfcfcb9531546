#pragma once

#include <QHash>
#include <QIcon>
#include <QMap>
#include <QWidget>
#include <functional>
#include <map>
#include <memory>

#include "VexelView/scene/ViewTypes.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/dynamic_ptr.h"

class QAbstractButton;
class QFrame;
class QScrollArea;
class QStackedWidget;
class QToolButton;
class QVBoxLayout;
class TBaseWizard;
class TMainForm;
class TSideTabbar;
struct PlannerPage;

/// Tabs of the planner's work. The host uses them as keys only.
enum class TabWidgetTab : int {
    None = 0,
    VolumeOfInterest = 1,
    Settings3D = 2,
    DataImport = 4,
    PanoramicCurve = 5,
    Nerve = 6,
    ModelTeeth = 7,
    ImplantPlanning = 8,
    Reports = 9,
    AdvancedTools = 10,
    ObjectList = 11,
    GuideDesign = 12,
    CADProject = 13,
    Segmentation = 23,
    Plugins = 31,
    Design = 36,
    DataExport = 44,
};

/// What the bottom of the pages offers.
enum class BottomButtonState : int { PreviousNext = 0, Back = 1 };

/// Takes over the "Next step" button.
class ITProceedWithInterface {
public:
    virtual ~ITProceedWithInterface() = default;
    virtual void ProceedWith() = 0;
};

/// The column at the left of the planning window: tabs for the steps of the work, the page of the present step, and
/// buttons that lead to the next and the previous one. The layout manager owns the step; the host follows it.
class TMainTabWidget : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    explicit TMainTabWidget(TMainForm& form, QWidget* parent = nullptr);
    ~TMainTabWidget() override;

    // Set-up, the buttons first. `group` is the section of the bar.
    void addTabButton(const QString& text, TabWidgetTab tab, const QIcon& icon, int group = 0);
    /// A tab with a list of sub-entries.
    void addTabSubmenuButton(const QString& text, TabWidgetTab tab, const QIcon& icon, int group = 0);
    /// The tab carries the long text while the entry is the current one.
    void addTabButton(TabWidgetTab submenuTab, const QString& text, const QString& longText, TabWidgetTab subEntry,
                      const QIcon& icon, int group = 0);
    /// The window knows the page from now on.
    void addPage(PlannerPage page);
    /// Replaces what the tab does.
    void executeFunctionOnTab(TabWidgetTab tab, std::function<void()> action) { tabActions[tab] = std::move(action); }

    // Pages.
    /// The layout's page, which is made when it is asked for the first time; null for a layout without one.
    TBaseWizard* getWizard(TLayoutType layout);
    /// Hides the tabs that need images.
    void KeepTabsWithoutImages();
    bool HasTabs() const { return !tabButtonIds.isEmpty(); }
    TBaseWizard* getCurrentWizard() const;  ///< may be null
    void showLayout(TabWidgetTab tab, TLayoutType layout);
    void showLayoutAndNotify(TabWidgetTab tab, TLayoutType layout);
    void updateCurrentTabButton(TLayoutType layout);
    void updateTabIconLabel();
    void hideCurrentWizard();
    void wizardUpdate();
    void showWizardPanel(bool visible);
    bool getWizardPanelVisibility() const;
    void showButtonPanel(bool visible);

    // The bottom buttons.
    void bottomButtonState(BottomButtonState state);
    void updateButtonsForLayoutType(TLayoutType layout);
    void setEnabledForNextButton(bool on);
    void setEnabledForPrevButton(bool on);
    void updateNextButtonText(const QString& text);
    void updateNextButtonText(const QString& text, const qv::dynamic_ptr_t<ITProceedWithInterface>& target);
    void updatePrevButtonText(const QString& text);
    void resetProceedWith() { proceedWithTarget.reset(); }
    /// Offers choices, each a text and whether it is offered, at the next button. The first one is the usual.
    void proceedWith(const std::map<int, std::pair<QString, bool>>& choices, const std::function<void(int)>& onChosen);
    void setWizardUserNextBackLock(bool locked) { userNextBackLock = locked; }

    // Tabs.
    void disableTabButtons();
    void enableTabButtons();
    bool areTabButtonsDisabled() const;
    QAbstractButton* getTabButton(TabWidgetTab tab) const;
    QAbstractButton* getTabButton(TabWidgetTab submenuTab, TabWidgetTab subEntry) const;
    QString getCurrentTabName() const;

    static int sStackedWidgetMaxWidth;  ///< of the pages

signals:
    /// The user chose a tab with a page; the layout has to follow.
    void layoutChanged(TLayoutType type);
    /// Something in the plan has changed.
    void planChanged();

public slots:
    /// The layout changed: show its page.
    void wizardChanged(TLayoutType layout);

private:
    struct Submenu {
        std::unique_ptr<TSideTabbar> Bar;
        QMap<TabWidgetTab, int> Ids;
        QIcon Icon;
        QString Text;
    };

    void BuildForm();
    void ShareWidth();
    void tabChanged(int id);
    void tabDeselected(int id);
    TabWidgetTab TabOf(int id) const;
    void MarkCurrent(TabWidgetTab tab);
    void ShowEntry(int id, TabWidgetTab submenuTab, TabWidgetTab entry);
    void Navigate(std::function<void()> step);
    bool CurveIsLongEnough() const;

    TMainForm& form;
    TSideTabbar* sideTabbar;
    QFrame *frame_3, *nextPreviousFrame;
    QScrollArea* scrollArea;
    QStackedWidget* stackedWidget;
    QToolButton *prevButton, *nextButton, *closeButton;

    QMap<TabWidgetTab, std::function<void()>> tabActions;
    QMap<TabWidgetTab, int> tabButtonIds;
    QMap<TLayoutType, TBaseWizard*> wizards;
    std::map<TabWidgetTab, Submenu> submenus;
    QMap<TabWidgetTab, TabWidgetTab> submenuParents;
    QMap<TabWidgetTab, QString> subEntryTexts;
    std::unique_ptr<qv::dynamic_ptr_t<ITProceedWithInterface>> proceedWithTarget;
    TabWidgetTab currentTab = TabWidgetTab::None;
    int nextTextChanges = 0;
    bool navigationBusy = false;
    bool userNextBackLock = false;
};
