/*
 * Tests the colour schemes from settings to style sheets: which section is chosen, what replaces a
 * colour that is not stored, how a switch is saved and told, whether texts stand out from their
 * grounds, and whether the style sheets load without leftovers. The theme manager and colorScheme
 * are shared by the whole process, so a test first writes settings or applies a theme and then
 * reads the result.
 */
#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/tests/WidgetsTest.h"
#include "foundation/widgets/xColorScheme.h"

#include <QWidget>

using SchemeTest = WidgetsTest;

TEST_F(SchemeTest, SectionFollowsTheThemeAndWhatIsThere) {
    const struct {
        const char *ini, *section;
    } cases[] = {{"", "ColorSchemeDefault"},
                 {"[ColorScheme]\nTextColor=\"1, 2, 3\"\n", "ColorScheme"},
                 {"[MainSettings]\nActiveTheme=dark\n", "ColorSchemeDefault"},
                 {"[MainSettings]\nActiveTheme=Dark\n[ColorSchemeDark]\na=1\n", "ColorSchemeDefault"},
                 {"[MainSettings]\nActiveTheme=dark\n[ColorSchemeDark]\na=1\n", "ColorSchemeDark"},
                 {"[MainSettings]\nActiveTheme=dark\n[ColorScheme]\na=1\n", "ColorScheme"}};
    for (const auto& c : cases) {
        UseSettings(c.ini);
        xThemeManager::Instance()->InitializeFromSettings();
        EXPECT_EQ(xThemeManager::Instance()->CurrentThemeKey(), c.section) << c.ini;
    }
}

TEST_F(SchemeTest, AbsentColoursFollowTheirRelatives) {
    UseSettings(
        "[ColorSchemeDefault]\nTextColor=\"1, 2, 3\"\nToolbarIconColor=\"4, 5, 6\"\nViewerCardHoverBackground=\n"
        "IconMainColor=\"7, 8, 9\"\nIconHoverColor=\"0, 0, 0\"\n");
    setColorScheme();
    // Two steps: the hover colour follows SelectedPatientIconColor, which is absent too and
    // follows TextColor.
    EXPECT_EQ(colorScheme->SelectedPatientIconHoverColor, "1, 2, 3");
    EXPECT_EQ(colorScheme->SelectedWizardBackground, "41, 110, 179");
    EXPECT_EQ(colorScheme->ToolbarHoverColor, "4, 5, 6");
    EXPECT_EQ(colorScheme->InactiveWizardIconColor, "7, 8, 9");
    // SelectedWizardIconColor and IconForeColor are not stored, so the third choice,
    // IconHoverColor, counts.
    EXPECT_EQ(colorScheme->InactiveWizardHoverIconColor, "0, 0, 0");
    // A key that is there but empty means no colour, and must not be replaced by the built-in "29,
    // 58, 90".
    EXPECT_EQ(colorScheme->ViewerCardHoverBackground, "");
}

TEST_F(SchemeTest, SwitchingIsRememberedAndTold) {
    QStringList told;
    const auto listening = QObject::connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged,
                                            [&](const QString& key) { told.append(key); });
    xThemeManager::Instance()->ApplyThemeId("light");
    xThemeManager::Instance()->ApplyThemeId("");
    // The manager outlives this test, while the lambda refers to a local list.
    QObject::disconnect(listening);
    EXPECT_EQ(told, QStringList({"ColorSchemeLight", "ColorSchemeDefault"}));
    EXPECT_EQ(ReadStringSetting("MainSettings", "ActiveTheme", {}), "default");
}

namespace {

// Relative luminance as WCAG defines it, from 0 for black to 1 for white; each channel is made
// linear before it is weighted.
double Luminance(const QColor& colour) {
    const auto linear = [](double c) { return c <= 0.03928 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
}

// Contrast ratio from 1 to 21, whichever colour comes first. White on "41, 110, 179" gives 1.05 /
// 0.199, about 5.3.
double Contrast(const QString& one, const QString& other) {
    const double a = Luminance(getRGBFromString(one)), b = Luminance(getRGBFromString(other));
    return (std::max(a, b) + 0.05) / (std::min(a, b) + 0.05);
}

// Global because Qt takes a plain function as message handler, which cannot capture anything.
int complaints;
void CountComplaints(QtMsgType, const QMessageLogContext&, const QString&) {
    ++complaints;
}

}  // namespace

TEST_F(SchemeTest, ShippedSchemesCanBeRead) {
    // Text, the ground it stands on, and the least contrast allowed between them.
    const std::tuple<QString TColorScheme::*, QString TColorScheme::*, double> pairs[] = {
        {&TColorScheme::TextColor, &TColorScheme::BlackColor, 7},
        {&TColorScheme::TextColor, &TColorScheme::NotSelectedItem, 7},
        {&TColorScheme::TextColor, &TColorScheme::InactiveTabs, 7},
        {&TColorScheme::TextColor, &TColorScheme::SelectedItem, 4.4},
        {&TColorScheme::AltTextColor, &TColorScheme::InactiveTabs, 4.5},
        {&TColorScheme::ProgressBand, &TColorScheme::ProgressBar, 4.5},
        {&TColorScheme::ToolbarIconColor, &TColorScheme::ToolbarBackground, 7},
        {&TColorScheme::ToolbarToggleColor, &TColorScheme::InactiveTabs, 3},
        {&TColorScheme::DisabledColor, &TColorScheme::NotSelectedItem, 2.5}};
    for (const char* theme : {"dark", "light", "default"}) {
        xThemeManager::Instance()->ApplyThemeId(theme);
        for (size_t i = 0; i < std::size(pairs); ++i) {
            const auto& [text, ground, least] = pairs[i];
            // Member pointers have no printable name, so a failure gives the index of the pair.
            EXPECT_GE(Contrast(colorScheme->*text, colorScheme->*ground), least) << theme << ", pair " << i;
        }
    }
}

TEST_F(SchemeTest, StyleSheetsLeaveNothingToFillIn) {
    for (const char* name : {"global_stylesheet.txt", "global_opener_stylesheet.txt", "settings_stylesheet.txt",
                             "stllib_stylesheet.txt"}) {
        // A file that cannot be loaded turns into "%", which fails the next check.
        const QString text = LoadStyleSheet(name).value_or("%");
        // Every placeholder name in the colour table contains an underscore, so one left in the
        // text was not replaced.
        EXPECT_FALSE(text.contains('%') || text.contains("adj-") || text.contains('_')) << name;
        QWidget widget;
        complaints = 0;
        const auto before = qInstallMessageHandler(&CountComplaints);
        EXPECT_TRUE(setFileStylesheet(name, &widget));
        // Makes Qt apply the style sheet now, while the counting handler is still in place to hear
        // complaints.
        widget.ensurePolished();
        qInstallMessageHandler(before);
        EXPECT_EQ(complaints, 0) << name;
    }
    QWidget widget;
    widget.setStyleSheet("color: red");
    EXPECT_FALSE(setFileStylesheet("missing.txt", &widget));
    // A failed load leaves the earlier style sheet as it was.
    EXPECT_EQ(widget.styleSheet(), "color: red");
}
