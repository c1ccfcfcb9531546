/*
 * Works the settings dialog through its widgets, found by object name, and checks what arrives in
 * the stored settings and in an open view. The dialogs are never run with exec(): a test sets
 * values and clicks a button directly, so nothing blocks. Each answer lambda builds a new dialog,
 * which therefore has to read the current settings again.
 */
#include <QAbstractButton>
#include <QDoubleSpinBox>
#include <QSpinBox>
#include <QTabWidget>

#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/settings/SettingsDialog.h"
#include "VexelView/window/tests/openwindow.h"

TEST(Settings, AreStoredWithOkAlone) {
    const Program program;
    OpenWindow window;
    WriteFloatSetting("MainSettings", "AutoSaveInterval", 7);
    // Changes two settings, clicks the named button and returns the interval as stored. The 7
    // expected in the box on the second call also proves that the cancelled 12 was not kept.
    const auto answer = [&window](const char* button) {
        SettingsDialog dialog(*window, 0);
        auto* const minutes = dialog.findChild<QDoubleSpinBox*>("autosaveInterval");
        EXPECT_EQ(minutes->value(), 7);
        minutes->setValue(12);
        dialog.findChild<QAbstractButton*>("cbShowHints")->setChecked(false);
        dialog.findChild<QAbstractButton*>(button)->click();
        return ReadFloatSetting("MainSettings", "AutoSaveInterval", 0);
    };
    EXPECT_EQ(answer("cancelButton"), 7);
    EXPECT_EQ(ReadIntegerSetting("MainSettings", "ShowHint", 1), 1);
    EXPECT_EQ(answer("okButton"), 12);
    EXPECT_EQ(ReadIntegerSetting("MainSettings", "ShowHint", 1), 0);
}

TEST(Settings, ShowAnotherDefaultContrastAtOnceButKeepTheUsersOwn) {
    const Program program;
    OpenWindow window;
    window->LayoutManager->SetDesktopView(_MPR_3D_COMPACT_VIEW);
    const IxPresenterWindow* const axial = window->FindPresenterWindow(TImageType::Axial, false);
    ASSERT_TRUE(axial);
    const auto answer = [&](int width) {
        SettingsDialog dialog(*window, 0);
        dialog.findChild<QSpinBox*>("edtWW")->setValue(width);
        dialog.findChild<QAbstractButton*>("okButton")->click();
        return axial->GetWindowWL().Width;
    };
    // A changed default reaches the view at once. When 2500 is confirmed again unchanged, the 800
    // set by hand stays; a new default of 3000 replaces even that.
    EXPECT_EQ(answer(2500), 2500);
    window->Control3DCollection->SetContrastWL(800, 300);
    EXPECT_EQ(answer(2500), 800);
    EXPECT_EQ(answer(3000), 3000);
}

TEST(Settings, LeaveOutPlanningWithoutImages) {
    const Program program;
    // A volume of one voxel stands for a window without images.
    OpenWindow window({1366, 768}, {1, 1, 1});
    SettingsDialog dialog(*window, 0);
    EXPECT_EQ(dialog.findChild<QTabWidget*>("settingsWidget")->count(), 2);
    EXPECT_FALSE(dialog.findChild<QWidget*>("snapToImplant")->isEnabled());
    EXPECT_TRUE(dialog.findChild<QWidget*>("autosaveInterval")->isEnabled());
    dialog.accept();
}
