/*
 * Copies colours of the active scheme into a property map, once at construction and again whenever
 * the theme manager reports a change. QML binds to the map's keys, so it follows the theme without
 * being loaded anew.
 */
#include "VexelOpen/browser/list/xPatientListThemeModel.h"

#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/xColorScheme.h"

xPatientListThemeModel::xPatientListThemeModel(QObject* parent) : QQmlPropertyMap(parent) {
    UpdateFromScheme();
    // With this object as context the connection ends when it is destroyed.
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, [this] { UpdateFromScheme(); });
}

void xPatientListThemeModel::UpdateFromScheme() {
    // Pairs each key used in QML with the scheme's member; a new colour needs only a line here.
    static constexpr std::pair<const char*, QString TColorScheme::*> colours[] = {
        {"text_color", &TColorScheme::TextColor},
        {"alt_text_color", &TColorScheme::AltTextColor},
        {"selected_item", &TColorScheme::OpenerSelectedItem},
        {"not_selected_item", &TColorScheme::OpenerNotSelectedItem},
        {"inactive_tabs", &TColorScheme::OpenerInactiveTabs},
        {"disabled_color", &TColorScheme::DisabledColor},
        {"black_color", &TColorScheme::BlackColor},
        {"bottom_border", &TColorScheme::BottomBorderColor},
        {"scrollbar_color", &TColorScheme::OpenerScrollbarColor},
        {"icon_fore_color", &TColorScheme::ToolbarToggleColor},
        {"opener_action_icon_color", &TColorScheme::OpenerActionIconColor},
        {"badge_background_color", &TColorScheme::BadgeBackgroundColor},
        {"badge_border_color", &TColorScheme::BadgeBorderColor},
        {"badge_text_color", &TColorScheme::BadgeTextColor},
    };
    for (const auto& [name, member] : colours) {
        const QVariant colour = SchemeColor(member);
        // Unchanged colours are skipped, so only bindings to changed ones are evaluated again.
        if (value(name) != colour) insert(name, colour);
    }
}
