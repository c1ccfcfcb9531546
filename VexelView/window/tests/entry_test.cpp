/*
 * Drives the planner from outside, through its table of entry functions, and then tests how its
 * window closes and how its page host moves between steps. A study hands over plain buffers and a
 * release callback, and the tests check that the callback ran once whether the study was opened or
 * refused. Dialogs are answered by a handler that must be set up before the call that opens them,
 * since a modal dialog holds up the caller.
 */
#include <QApplication>
#include <QDialog>

#include "VexelView/core/TUndoObject.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/PlannerTable.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

// Lives outside the tests because the release callback is a lambda without captures, which can
// reach only variables of static lifetime.
int released = 0;

/// Closes the next dialog that a call opens, with the button of this text, or as the window's frame would.
void AnswerNext(const QString& button = {}) {
    kit::WhenOpen("", [button](QDialog& dialog) {
        for (QAbstractButton* const each : dialog.findChildren<QAbstractButton*>()) {
            // Returns after the click, so a dialog that the button has dealt with is not closed a
            // second time. A text that no button bears ends in close() below.
            if (!button.isEmpty() && each->text() == button) return each->click();
        }
        dialog.close();
    });
}

// The planner receives pointers into these members, so a Study has to stay alive while its window
// is open.
struct Study {
    std::array<int, 3> Dims{40, 40, 30};
    std::vector<short> Voxels = std::vector<short>(std::size_t(40) * 40 * 30, 500);
    std::array<double, 3> Spacing{1, 1, 1};
    std::vector<double> Positions;
    QWidget Browser;

    Study() {
        // Positions lie in blocks by axis, not as triples: 30 zeros for x, 30 zeros for y, then 0
        // to 29 for z.
        for (int axis = 0; axis < 3; ++axis) {
            for (int slice = 0; slice < Dims[2]; ++slice) Positions.push_back(axis == 2 ? slice : 0);
        }
        released = 0;
    }
    // Hides the browser first, so that finding it visible later shows that the planner brought it
    // back.
    int Create(bool positions = true) {
        Browser.hide();
        return GetPlannerEntry().xCreate(
            Voxels.data(), Dims.data(), Spacing.data(), nullptr, positions ? Positions.data() : nullptr, 500, 2000,
            nullptr, [](int) { ++released; }, 0, &Browser, nullptr, nullptr, nullptr, nullptr,
            EProjectSaveMode::Ordinary, nullptr);
    }
};

}  // namespace

TEST(Entry, OpensAndClosesAStudy) {
    const Program program;
    Study study;
    const PlannerEntry& planner = GetPlannerEntry();
    ASSERT_EQ(study.Create(), 1);
    const QString texts("PATIENT_NAME=Jane"), none;
    EXPECT_EQ(
        planner.xSetImageData(none.utf16(), none.utf16(), none.utf16(), texts.utf16(), none.utf16(), none.utf16()), 1);
    // A QPointer turns null when its widget is deleted, so the check after xDestroy tells a
    // deleted window from a hidden one.
    const QPointer<QWidget> window = planner.xGetMainWindow();
    ASSERT_TRUE(window);
    EXPECT_TRUE(window->isVisible());
    EXPECT_TRUE(window->windowTitle().contains("Jane"));
    EXPECT_EQ(planner.xDestroy(), 1);
    kit::Settle();
    EXPECT_FALSE(window);
    EXPECT_TRUE(study.Browser.isVisible());
    EXPECT_EQ(released, 1);
    EXPECT_EQ(planner.xDestroy(), 1);  // again, without a window
}

TEST(Entry, RefusesWhatItCannotShowAndBringsTheBrowserBack) {
    const Program program;
    // The first round passes no slice positions; the second passes them but claims a single slice.
    // Each is refused for its own reason.
    for (const bool slices : {false, true}) {
        Study study;
        if (slices) study.Dims[2] = 1;
        AnswerNext();
        EXPECT_EQ(study.Create(slices), 0);
        EXPECT_TRUE(study.Browser.isVisible());
        EXPECT_FALSE(GetPlannerEntry().xGetMainWindow());
        // The voxels are given back on refusal too, otherwise the caller would never learn that it
        // may free them.
        EXPECT_EQ(released, 1);
    }
}

namespace {

// Always asks to be saved, so each attempt to close raises the question, and fails to save while
// Works is false.
struct FakeProject : IxPlannerProject {
    bool Works = false;
    int Saves = 0;
    bool ShouldProjectBeSaved() const override { return true; }
    bool SaveProjectFile(const QString&) override {
        ++Saves;
        return Works;
    }
    bool LoadProjectFile(const QString&, const QString&) override { return false; }
};

}  // namespace

TEST(Window, StaysOpenWhenThePlanCannotBeSaved) {
    const Program program;
    auto* const form = new TMainForm;
    const QPointer<TMainForm> window = form;
    auto* const project = new FakeProject;
    // The form owns the project from here on. The plain pointer is good for reading Saves only
    // while the window lives, hence the count is checked before the final close.
    form->Project.reset(project);
    ASSERT_TRUE(form->LoadRawData(SourceOf(phantom::Head().Volume({40, 40, 30}, 3))));
    form->ShowForTheFirstTime();
    // Yes tries to save and fails, Cancel does not try at all: the window survives both, with one
    // save counted.
    for (const char* answer : {"Yes", "Cancel"}) {
        AnswerNext(answer);
        EXPECT_FALSE(form->close()) << answer;
    }
    EXPECT_EQ(project->Saves, 1);
    AnswerNext("No");
    EXPECT_TRUE(form->close());
    kit::Settle();
    EXPECT_FALSE(window);
}

namespace {

struct Page : TBaseWizard {
    int Shown = 0, Hidden = 0;
    void onShow() override { ++Shown; }
    void onHide() override { ++Hidden; }
};

}  // namespace

TEST(PageHost, FollowsTheSteps) {
    const Program program;
    Page *first = nullptr, *second = nullptr, *beside = nullptr;
    // Registered before the window is opened, because the part adds its pages while the window is
    // being built.
    RegisterPlannerPart("pages", 0, [&](TMainForm& form) {
        TMainTabWidget& host = *form.MainTabWidget;
        const auto add = [&host](TLayoutType layout, TabWidgetTab tab, const QString& title, Page*& page, bool step) {
            host.addPage({.layout = layout,
                          .tab = tab,
                          .title = title,
                          .make = [&page] { return page = new Page; },
                          .step = step,
                          .starts = layout == _WIZARD_TRIM_LAYOUT});
        };
        add(_WIZARD_TRIM_LAYOUT, TabWidgetTab::VolumeOfInterest, "A", first, true);
        add(_WIZARD_OBJECT_LIST, TabWidgetTab::ObjectList, "C", beside, false);
        add(_IMPLANT_LAYOUT, TabWidgetTab::ImplantPlanning, "B", second, true);
    });
    OpenWindow window;
    // The part above refers to locals of this test. Registering the name again with an empty part
    // keeps later windows from running it.
    RegisterPlannerPart("pages", 0, [](TMainForm&) {});
    TMainTabWidget& host = *window->MainTabWidget;
    EXPECT_EQ(host.getCurrentWizard(), first);
    auto* const next = host.findChild<QWidget*>("nextButton");
    auto* const previous = host.findChild<QWidget*>("prevButton");
    EXPECT_FALSE(previous->isEnabled());

    kit::Click(*next, next->rect().center());  // past the page that is no step
    EXPECT_EQ(window->GetLayoutType(), _IMPLANT_LAYOUT);
    EXPECT_EQ(host.getCurrentWizard(), second);
    EXPECT_EQ(first->Hidden, 1);
    EXPECT_FALSE(beside) << "pages are made when they are needed";
    EXPECT_FALSE(next->isEnabled());
    EXPECT_TRUE(static_cast<QAbstractButton*>(host.getTabButton(TabWidgetTab::ImplantPlanning))->isChecked());

    // The lock holds back the user's click on the button, so the layout must stay where it was.
    host.setWizardUserNextBackLock(true);
    kit::Click(*previous, previous->rect().center());
    EXPECT_EQ(window->GetLayoutType(), _IMPLANT_LAYOUT);
    host.setWizardUserNextBackLock(false);
    kit::Click(*host.getTabButton(TabWidgetTab::VolumeOfInterest), {20, 20});
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_TRIM_LAYOUT);
    // Shown once at the start and once on the return by its tab.
    EXPECT_EQ(first->Shown, 2);
}
