/*
 * Fills the global colorScheme with colour texts from one section of the settings and switches
 * between themes. setColorScheme picks the section, stores its name in COLOR_SCHEME and then reads
 * each entry of one table, where absent keys are replaced by related ones or by fixed colours. The
 * theme manager saves the chosen id, runs this again and tells listeners. Since Read relies on
 * COLOR_SCHEME, the section has to be chosen before any colour is read.
 */
#include "foundation/widgets/xColorScheme.h"

#include <QSet>
#include <QStringList>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"

// Null until the first setColorScheme; later calls refill the same object, so a pointer to it
// keeps its meaning after a switch.
TColorScheme* colorScheme = nullptr;
// Name of the section that Read looks in; setColorScheme replaces this starting value.
QString COLOR_SCHEME = "ColorSchemeLight";

namespace {

/// `fallback` lists what holds when the key is absent, separated by "|": "?Key" is the text stored
/// under another key, "@Member" the text of another member, anything else a colour.
struct Entry {
    QString TColorScheme::*member;
    const char* key;
    // Name that stands for the colour in style sheets, or null if it has none there.
    const char* placeholder;
    // Tried from left to right. A "?" choice is passed over if its key is not stored; the other
    // two kinds end the search.
    const char* fallback;
};

using S = TColorScheme;
// A new colour needs a row here, or it is neither loaded nor offered to style sheets. A name after
// "@" must be a key of this table, and such references must not form a circle, because Read
// follows them by calling itself. The order of rows is free: Read goes back to the settings and
// not to members filled earlier.
const Entry kEntries[] = {
    {&S::TextColor, "TextColor", "text_color", "255, 255, 255"},
    {&S::AltTextColor, "AltTextColor", "alt_text_color", "@TextColor"},
    {&S::SelectedItem, "SelectedItem", "selected_item", "41, 110, 179"},
    {&S::NotSelectedItem, "NotSelectedItem", "not_selected_item", "18, 33, 52"},
    {&S::InactiveTabs, "InactiveTabs", "inactive_tabs", "29, 58, 90"},
    {&S::DisabledColor, "DisabledColor", "disabled_color", "26, 81, 136"},
    {&S::BlackColor, "BlackColor", "black_color", "0, 0, 0"},
    {&S::BottomBorderColor, "BottomBorderColor", "bottom_border", "@TextColor"},
    {&S::ProgressBar, "ProgressBar", "progress_back", "41, 110, 179"},
    {&S::ProgressBand, "ProgressBand", "progress_chunk", "255, 255, 255"},
    {&S::ToolbarTextColor, "ToolbarTextColor", "toolbar_txt_color", "@TextColor"},
    {&S::ToolbarBackground, "ToolbarBackground", "toolbar_bg_color", "?ToolbarBackground |@BlackColor"},
    {&S::ToolbarIconColor, "ToolbarIconColor", "toolbar_icon_color", "?IconMainColor|205, 229, 255"},
    {&S::ToolbarHoverColor, "ToolbarHoverColor", "toolbar_hover_color",
     "?ToolbarIconColor|?IconHoverColor|205, 229, 255"},
    {&S::ToolbarToggleColor, "ToolbarToggleColor", "toolbar_toggle_color", "0, 255, 0"},
    {&S::ViewerTextColor, "ViewerTextColor", "viewer_text_color", "@TextColor"},
    {&S::ViewerButtonTextColor, "ViewerButtonTextColor", "viewer_button_text_color", "@ViewerTextColor"},
    {&S::ViewerInactiveTabs, "ViewerInactiveTabs", "viewer_inact_tabs", "@InactiveTabs"},
    {&S::ViewerCardBackground, "ViewerCardBackground", "viewer_card_background", ""},
    {&S::ViewerCardHoverBackground, "ViewerCardHoverBackground", "viewer_card_hover_background", "29, 58, 90"},
    {&S::ViewerCardSelectedBackground, "ViewerCardSelectedBackground", "viewer_card_selected_background",
     "205, 229, 255"},
    {&S::ViewerIconColor, "ViewerIconColor", "viewer_icon_color", "0, 0, 0"},
    {&S::ViewerIconHoverColor, "ViewerIconHoverColor", "viewer_icon_hover_color", "250, 250, 250"},
    {&S::ViewerIconSelectedColor, "ViewerIconSelectedColor", "viewer_icon_selected_color", "250, 250, 250"},
    {&S::ViewerIconBackground, "ViewerIconBackground", "viewer_icon_background", ""},
    {&S::ViewerIconHoverBackground, "ViewerIconHoverBackground", "viewer_icon_hover_background", "29, 58, 90"},
    {&S::ViewerIconSelectedBackground, "ViewerIconSelectedBackground", "viewer_icon_selected_background", "29, 58, 90"},
    {&S::SelectedWizardBackground, "SelectedWizardBackground", "selected_wizard_background", "@ViewerSelectedWizard"},
    {&S::SelectedWizardIconColor, "SelectedWizardIconColor", "selected_wizard_icon_color", "?IconForeColor|@TextColor"},
    {&S::InactiveWizardIconColor, "InactiveWizardIconColor", "inactive_wizard_icon_color",
     "?IconMainColor|255, 255, 255"},
    {&S::InactiveWizardHoverIconColor, "InactiveWizardHoverIconColor", "inactive_wizard_hover_icon_color",
     "?SelectedWizardIconColor|?IconForeColor|?IconHoverColor|205, 229, 255"},
    {&S::OpenerSelectedItem, "OpenerSelectedItem", nullptr, "@SelectedItem"},
    {&S::OpenerNotSelectedItem, "OpenerNotSelectedItem", nullptr, "@NotSelectedItem"},
    {&S::OpenerInactiveTabs, "OpenerInactiveTabs", nullptr, "@InactiveTabs"},
    {&S::ViewerSelectedWizard, "ViewerSelectedWizard", "viewer_selected_wizard", "@SelectedItem"},
    {&S::OpenerScrollbarColor, "OpenerScrollbarColor", nullptr, "60, 60, 60"},
    {&S::OpenerThirdTextColor, "OpenerThirdTextColor", nullptr, "@TextColor"},
    {&S::OpenerInactiveTabsText, "OpenerInactiveTabsText", nullptr, "@AltTextColor"},
    {&S::SelectedPatientIconColor, "SelectedPatientIconColor", "selected_patient_icon_color", "@TextColor"},
    {&S::SelectedPatientIconHoverColor, "SelectedPatientIconHoverColor", "selected_patient_icon_hover_color",
     "@SelectedPatientIconColor"},
    {&S::SelectedPatientIconBackground, "SelectedPatientIconBackground", "selected_patient_icon_background",
     "@NotSelectedItem"},
    {&S::SelectedPatientIconHoverBackground, "SelectedPatientIconHoverBackground",
     "selected_patient_icon_hover_background", "@NotSelectedItem"},
    {&S::OpenerActionIconColor, "OpenerActionIconColor", "opener_action_icon_color", "@AltTextColor"},
    {&S::OpenerActionIconHoverColor, "OpenerActionIconHoverColor", "opener_action_icon_hover_color",
     "@OpenerActionIconColor"},
    {&S::OpenerActionIconBackground, "OpenerActionIconBackground", "opener_action_icon_background", "0, 0, 0"},
    {&S::OpenerActionIconHoverBackground, "OpenerActionIconHoverBackground", "opener_action_icon_hover_background",
     "@SelectedItem"},
    {&S::BadgeBackgroundColor, "BadgeBackgroundColor", "badge_background_color", "@OpenerNotSelectedItem"},
    {&S::BadgeBorderColor, "BadgeBorderColor", "badge_border_color", "255, 255, 255"},
    {&S::BadgeTextColor, "BadgeTextColor", "badge_text_color", "255, 255, 255"},
};

QString Read(const char* key) {
    // Presence decides, not content: a key stored with empty text gives an empty colour and no
    // fallback.
    if (ExistsSetting(COLOR_SCHEME, key)) return ReadStringSetting(COLOR_SCHEME, key, {});
    // The result is used unchecked, so the key must be in the table.
    const auto entry = std::find_if(std::begin(kEntries), std::end(kEntries),
                                    [&](const Entry& e) { return std::strcmp(e.key, key) == 0; });
    for (const QString& choice : QString(entry->fallback).split('|')) {
        // Follows the other colour with all its own fallbacks: ViewerButtonTextColor leads to
        // ViewerTextColor, then to TextColor, and at last to "255, 255, 255". The temporary byte
        // array lives until the nested call returns.
        if (choice.startsWith('@')) return Read(choice.mid(1).toLatin1());
        // An empty fallback also ends here, as splitting it gives one empty choice; the colour is
        // then empty.
        if (!choice.startsWith('?')) return choice;
        // Only stored text counts here. If ToolbarIconColor is absent, ToolbarHoverColor goes on
        // to IconHoverColor and does not take the fallback of ToolbarIconColor.
        if (ExistsSetting(COLOR_SCHEME, choice.mid(1))) return ReadStringSetting(COLOR_SCHEME, choice.mid(1), {});
    }
    return {};
}

// Turns the saved theme into the name of a section. An explicit "default" wins even over a
// ColorScheme section, whereas "light" and "dark" hold only if their sections exist.
QString ChosenSection() {
    const bool hasCustom = ExistsSection("ColorScheme");
    // "custom" matches none of the ids below and so reaches the last line, as does any unknown id.
    const QString id = ReadStringSetting("MainSettings", "ActiveTheme", hasCustom ? "custom" : "default");
    if (id == "default") return "ColorSchemeDefault";
    if (id == "light" && ExistsSection("ColorSchemeLight")) return "ColorSchemeLight";
    if (id == "dark" && ExistsSection("ColorSchemeDark")) return "ColorSchemeDark";
    return hasCustom ? "ColorScheme" : "ColorSchemeDefault";
}

}  // namespace

void TColorScheme::fillSubstitutes() {
    // Keeps pointers to members instead of texts, so the same table gives the new colours after a
    // theme switch.
    for (const Entry& entry : kEntries)
        if (entry.placeholder) substitutes.emplace(entry.placeholder, entry.member);
}

void setColorScheme() {
    // Must come first, since Read below takes its section from this variable.
    COLOR_SCHEME = ChosenSection();
    if (!colorScheme) colorScheme = new TColorScheme;
    for (const Entry& entry : kEntries) colorScheme->*entry.member = Read(entry.key);
}

// Loads the scheme at first use, so a caller need not have set it up.
QColor SchemeColor(QString TColorScheme::*member) {
    if (!colorScheme) setColorScheme();
    return getRGBFromString(colorScheme->*member);
}

// Read from the settings at each call, with 0 when nothing is stored.
int PartnerStyle() {
    return ReadIntegerSetting("MainSettings", "halvornStyle", 0);
}

// True only with a style other than 0 and a theme other than the default. Spaces and case are
// ignored here, so " Default " counts as the default, and so does a missing entry.
bool IsHalvornThemeOverrideEnabled() {
    return PartnerStyle() != 0 && ReadStringSetting("MainSettings", "ActiveTheme", "default")
                                          .trimmed()
                                          .compare("default", Qt::CaseInsensitive) != 0;
}

xThemeManager* xThemeManager::Instance() {
    static xThemeManager manager;
    return &manager;
}

// Loads what is stored without writing anything or emitting ThemeChanged.
void xThemeManager::InitializeFromSettings() {
    setColorScheme();
    currentKey = COLOR_SCHEME;
}

void xThemeManager::ApplyThemeId(const QString& id) {
    // Saved before the reload, because setColorScheme reads the theme back from the settings. An
    // empty id is stored as "default".
    WriteStringSetting("MainSettings", "ActiveTheme", id.isEmpty() ? "default" : id);
    setColorScheme();
    currentKey = COLOR_SCHEME;
    // Comes last, so that listeners find the new colours in colorScheme. They get the section
    // really used: "dark" without its own section is told as ColorScheme or ColorSchemeDefault.
    emit ThemeChanged(currentKey);
}

QString xThemeManager::CurrentThemeKey() const {
    // Before a theme has been loaded through the manager, the section name in the global variable
    // stands in.
    return currentKey.isEmpty() ? COLOR_SCHEME : currentKey;
}
