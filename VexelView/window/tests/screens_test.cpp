/*
 * Takes a planner window through its start state, desktop views, menus, dialogs and 3D templates,
 * and saves a picture of each for somebody to look at. The checks cover little more than that the
 * picture was saved and the template accepted; no picture is compared with another. Both tests go
 * through Save, which waits and names the file, and the dialogs are pictured from a hook set
 * before they open. ScreenSize decides the size of the window as well as the ending of the file
 * names. The second test adds simple pages through the planner's own registration.
 */
#include <QApplication>
#include <QCheckBox>
#include <QDialog>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QVBoxLayout>

#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "VexelView/window/toolbar/ContrastPresets.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"

namespace {

// The variable only has to be set: QUVERO_LARGE=0 gives the large size too.
QSize ScreenSize() {
    return qEnvironmentVariableIsSet("QUVERO_LARGE") ? QSize(3840, 2160) : QSize(1366, 768);
}

// Settles first, so that pending drawing is done before the picture is taken. The ending keeps the
// two sizes apart: "start" becomes "planner-start" at 1366 pixels and "planner-start-4k" at 3840.
void Save(QWidget& widget, const QString& name) {
    kit::Settle(5000);
    EXPECT_FALSE(kit::Save(widget, "planner-" + name + (ScreenSize().width() > 3000 ? "-4k" : "")).isEmpty());
}

/// Pictures a dialog that the call opens, then closes it.
template <class Open>
void SaveDialog(const QString& name, Open open) {
    // The hook has to be set before open(), because a dialog run with exec() does not return until
    // it is closed, and the close() in here is what ends it.
    kit::WhenOpen("", [&name](QDialog& dialog) {
        // The picture shows the whole window behind the dialog, so the dialog needs a parent
        // widget.
        Save(*dialog.parentWidget()->window(), name);
        dialog.close();
    });
    open();
}

void AddPages(TMainForm& form) {
    const std::tuple<const char*, TabWidgetTab, const char*, TLayoutType> pages[] = {
        {"Image", TabWidgetTab::VolumeOfInterest, "TB_68", _WIZARD_TRIM_LAYOUT},
        {"Pano", TabWidgetTab::PanoramicCurve, "panorama", _WIZARD_DRAW_CPR_LAYOUT},
        {"Nerve", TabWidgetTab::Nerve, "nerve", _WIZARD_DRAW_NERVE_LAYOUT},
        {"Implants", TabWidgetTab::ImplantPlanning, "implant", _IMPLANT_LAYOUT},
    };
    for (const auto& [text, tab, icon, layout] : pages) {
        // The copy in the capture is a pointer to a string literal, so it stays valid when the
        // page is made after this loop has ended.
        const auto make = [text = text] {
            auto* const page = new TBaseWizard;
            auto* const column = new QVBoxLayout(page);
            column->addWidget(new QLabel(text));
            column->addWidget(new QPushButton("Apply"));
            column->addWidget(new QCheckBox("Show"));
            column->addStretch();
            return page;
        };
        form.MainTabWidget->addPage(
            {.layout = layout, .tab = tab, .title = text, .icon = icon, .make = make, .step = true});
    }
}

}  // namespace

/// Pictures for the eye. QUVERO_LARGE=1 with QUVERO_SCREEN=3840x2160x24 takes them on a large screen.
TEST(Screens, LayoutsAndPresets) {
    // Declared before the window and therefore destroyed after it.
    const Program program;
    OpenWindow window(ScreenSize(), {400, 400, 320}, 0.3);
    Save(*window, "start");
    for (const TDesktopView view : {_MPR_VIEW, _MPR_3D_VIEW, _MPR_3D_COMPACT_VIEW, _AXIAL_FULLSCREEN_VIEW}) {
        window->LayoutManager->SetDesktopView(view);
        Save(*window, QStringLiteral("view-%1").arg(view));
    }
    SaveDialog("layouts", [&window] { window->ChooseLayout(); });
    QMenu contrasts;
    FillContrastMenu(contrasts, *window);
    for (QMenu* const menu : {window->UpperToolbar->findChild<QMenu*>(), &contrasts}) {
        // popup() returns at once, where exec() would wait for a choice and no picture could be
        // taken.
        menu->popup(window->mapToGlobal(QPoint(430, 64)));
        Save(*window, menu == &contrasts ? "menu-contrast" : "menu-ruler");
        menu->hide();
    }
    SaveDialog("contrasts", [&window] { ContrastDialog(*window).exec(); });
    for (const int page : {0, 1, 2})
        SaveDialog("settings-" + QString::number(page), [&] { window->UpperToolbar->settingsSelected(page); });
    window->LayoutManager->SetDesktopView(_3D_FULLSCREEN_VIEW);
    for (const QString& name : VolumeTemplate::StandardNames()) {
        // A template that is not accepted ends the test, as the picture would show the one before
        // it under the wrong name.
        ASSERT_TRUE(window->LayoutManager->GetPresenter3D()->SetVolumeTemplate(name));
        window->Draw();
        // A name such as "Soft Tissue" would give "3d-soft-tissue".
        Save(*window, "3d-" + QString(name).replace(' ', '-').toLower());
    }
}

TEST(Screens, Pages) {
    const Program program;
    // Registered before the window is built, as the first picture already expects the pages.
    RegisterPlannerPart("pages", 0, AddPages);
    OpenWindow window(ScreenSize(), {400, 400, 320}, 0.3);
    Save(*window, "pages-start");
    kit::Click(*window->MainTabWidget->getTabButton(TabWidgetTab::PanoramicCurve), {40, 20});
    Save(*window, "pages-pano");
    RegisterPlannerPart("pages", 0, [](TMainForm&) {});
}
