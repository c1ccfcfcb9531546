#pragma once

#include <QString>
#include <deque>
#include <functional>

#include "VexelCAD/io/project/TMode.h"
#include "VexelView/scene/ViewTypes.h"

class TBaseWizard;
enum class TabWidgetTab : int;

/// All that the planning window knows of a page. The page's module hands it to TMainTabWidget::addPage, and no other
/// code has to know the page.
struct PlannerPage {
    /// Stands for the page that the work begins with.
    static constexpr TLayoutType First{-1};
    enum class Reopened { Never, Always, WithCurve };
    enum class Mouse { PicksItems, DrawsCurve, DrawsNerves };

    TLayoutType layout = _NOT_DEFINED_TYPE;   ///< projects and settings keep its number
    TabWidgetTab tab{};                       ///< opens the first of its pages
    QString title = {}, icon = {};            ///< of the tab. Without a title the tab is there already
    std::function<TBaseWizard*()> make = {};  ///< called when the page is first needed; it may give another one's
    bool overlay = false;                     ///< lies over the present layout, with a way back

    bool step = false;         ///< "Next step" comes through it, in the order of the tabs
    TLayoutType back = First;  ///< from a page beside these steps both buttons lead there
    bool starts = false;       ///< opens with the window: one page for cases with images, another for those without
    bool needsImages = true;
    Reopened reopened = Reopened::Never;  ///< by a project that was saved on it
    bool autosave = true;
    QString unsavable = {};  ///< why the user can't save the project here

    QString next = {}, previous = {};  ///< texts of the buttons, when they aren't the usual ones
    bool hasPrevious = true;

    TDesktopView view = _DEFAULT_DESK;  ///< that it opens with; _DEFAULT_DESK leaves the present one
    bool remembersView = true;          ///< opens with the one that the user chose here
    bool choosesView = true;            ///< the user may choose another
    bool showsSlices = false;           ///< in space, as the user likes them
    bool showsBox = false;              ///< that cuts the volume
    Mouse mouse = Mouse::PicksItems;

    TMode cadMode = TMode::CAD_UNKNOWN;  ///< pages of one mode share their project
};

/// The pages of a planning window.
class PlannerPages {
public:
    void Add(PlannerPage page) { m_pages.push_back(std::move(page)); }
    /// A record without a number for layouts that have no page.
    const PlannerPage& Get(TLayoutType layout) const;
    const std::deque<PlannerPage>& GetAll() const { return m_pages; }
    /// The step after (1) or before (-1) one of the steps; _NOT_DEFINED_TYPE at the ends.
    TLayoutType GetStepBeside(TLayoutType step, int direction) const;
    /// _NOT_DEFINED_TYPE when there is none.
    TLayoutType GetFirst(bool images) const;

private:
    std::deque<PlannerPage> m_pages;  // others keep pointers to them
};
