/*
 * Checks which elements and methods the parser finds in the sample object, how a shown panel and
 * its object keep each other up to date, and how a value passes from one tool to the next. The
 * panel test looks widgets up by element name, so those names must equal the ones in the sample's
 * declarations.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QFile>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/gui/params/tests/SampleParams.h"
#include "VexelCAD/gui/params/xParamsParsing.h"
#include "VexelCAD/tools/params/ToolContext.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/xColorScheme.h"
#include "testing/kit/screen.h"

TEST(ToolPanel, FindsEveryElementWithAllItsMethods) {
    SampleParams params;
    const TToolGuiInfo info = xParamsParsing::ParseToolGuiInfo(&params, TParamsGroup::NONE);
    QStringList names;
    for (const auto& element : info.mElements) names << element.Name;
    EXPECT_EQ(names.join(' '), "Title SizeRatio Steps Closed Kind Pieces Border Comment More Tip Apply Cancel");
    // A number has the full list of its kind. A switch lacks the eight entries meant for numbers
    // only, which leaves 10 of 18.
    EXPECT_EQ(info.mElements[1].Methods.size(), 18);
    EXPECT_EQ(info.mElements[3].Methods.size(), 10);
    ASSERT_EQ(info.mElements[8].Children.size(), 1u);
    EXPECT_EQ(info.mElements[8].Children[0].mElements.size(), 1u);
}

namespace {

/// The settings that the program starts with, in a home of its own.
struct FreshHome {
    FreshHome() {
        QFile::copy(QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini",
                    folder.filePath("options.ini"));
        SetLocalSettingsPath(folder.path() + '/');
        InitSettingsEngine();
        setColorScheme();
    }
    // Deletes the folder when it is destroyed, so the home has to outlive whatever uses these
    // settings.
    QTemporaryDir folder;
};

}  // namespace

TEST(ToolPanel, LooksLikeAPanelAndFollowsItsObject) {
    const FreshHome home;
    SampleParams params;
    std::vector<std::pair<float, float>> changes;
    params.SizeRatio.ChangedCallback = [&](float now, float before) {
        changes.emplace_back(now, before);
        params.SetSizeRatioEmit(77, true);  // dropped: it is in the middle of a change
    };
    int applied = 0;
    params.Apply.InvokeCallback = [&] { ++applied; };
    QDialog window;
    setFileStylesheet("global_stylesheet.txt", &window);
    TActiveToolWidget panel(&params, &window);
    auto* const layout = new QVBoxLayout(&window);
    layout->addWidget(&panel);
    kit::Show(window, {340, 640});
    kit::Save(window, "tool-panel");

    auto* const ratio = panel.findChild<TDoubleSpinboxSlider*>("SizeRatio");
    ASSERT_TRUE(ratio);
    ratio->setValue(40);
    ASSERT_EQ(changes.size(), 1u);
    // 25 is the declared default. A single entry shows that the nested 77 was neither stored nor
    // reported.
    EXPECT_EQ(changes[0], std::pair(40.f, 25.f));
    EXPECT_EQ(params.SizeRatio.Value, 40);

    // What the tool changes is shown, and not reported back.
    params.SetSizeRatioEmit(1000, false);
    // 1000 is cut to the declared maximum of 100.
    EXPECT_EQ(ratio->getValue(), 100);
    EXPECT_EQ(changes.size(), 1u);
    auto* const apply = panel.findChild<TButton*>("Apply");
    kit::Click(*apply, apply->rect().center());
    EXPECT_EQ(applied, 1);
    EXPECT_FALSE(apply->isChecked());
    params.SetApplyEnable(false);
    EXPECT_FALSE(apply->isEnabled());
    params.SetCommentVisible(false);
    EXPECT_FALSE(panel.findChild<QWidget*>("Comment")->isVisible());

    // The order tells who stands side by side.
    EXPECT_EQ(apply->parentWidget(), panel.findChild<QWidget*>("Cancel")->parentWidget());
    // Hiding takes the element widgets out of the panel, so apply must not be used from here on.
    panel.hide();
    EXPECT_FALSE(panel.findChild<QWidget*>("Apply"));
}

TEST(SharedValue, IsWhatTheLastToolLeftUntilTheModuleIsUnloaded) {
    xToolChangeEventSource changes;
    xToolParamsChangeEventSource panels;
    ToolContext::Input input{changes, panels, {}, {}, {}};
    ToolContext::Get().input = &input;
    // Each call starts with a fresh object at 25. The returned number is what SharedValue put
    // there; the argument is what it finds on destruction, which comes before that of params.
    const auto use = [](float value) {
        SampleParams params;
        const SharedValue shared(params.SizeRatio, TProperty::ToolSize);
        return std::exchange(params.SizeRatio.Value, value);
    };
    EXPECT_EQ(use(40), 25);
    EXPECT_EQ(use(1000), 40);
    EXPECT_EQ(use(3), 100) << "within the limits of the next one";
    // With no input nothing is remembered, and the default of 25 shows again.
    ToolContext::Get().input = nullptr;
    EXPECT_EQ(use(4), 25);
}
