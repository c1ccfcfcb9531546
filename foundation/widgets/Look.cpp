/*
 * Sets up fonts, style, palette and style sheet for the whole application, and installs two event
 * filters on it that adjust widgets as they are polished. InstallLook() does the fixed parts first
 * and then runs apply(), which reads the active scheme; the theme manager's signal runs the same
 * apply() again later. The filters sit on the application, so they also reach widgets created long
 * after this call.
 */
#include "foundation/widgets/Look.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QPalette>
#include <QScrollBar>
#include <QStyleFactory>

#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/EventFilters.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

/// Forms name fonts by their file's title; the system knows them by family.
void NameFonts() {
    // Qt consults these substitutes when a family isn't installed under the name asked for. Both
    // bold names lead to the plain family, so the name alone doesn't carry the weight.
    const std::pair<const char*, const char*> names[] = {{"Roboto Regular", "Roboto"},
                                                         {"Roboto Medium Regular", "Roboto Medium"},
                                                         {"Roboto Light Regular", "Roboto Light"},
                                                         {"Roboto Bold Regular", "Roboto"},
                                                         {"Roboto Bold", "Roboto"},
                                                         {"Helvetica 45 Light", "Roboto Light"}};
    for (const auto& [name, family] : names) QFont::insertSubstitution(name, family);
}

QPalette PaletteOf(const TColorScheme& scheme) {
    const auto colour = [](const QString& text) { return getRGBFromString(text); };
    QPalette palette;
    const std::pair<QPalette::ColorRole, QString> roles[] = {{QPalette::Window, scheme.BlackColor},
                                                             {QPalette::WindowText, scheme.TextColor},
                                                             {QPalette::Base, scheme.NotSelectedItem},
                                                             {QPalette::AlternateBase, scheme.BlackColor},
                                                             {QPalette::Text, scheme.TextColor},
                                                             {QPalette::Button, scheme.InactiveTabs},
                                                             {QPalette::ButtonText, scheme.TextColor},
                                                             {QPalette::BrightText, scheme.TextColor},
                                                             {QPalette::Highlight, scheme.SelectedItem},
                                                             {QPalette::HighlightedText, scheme.TextColor},
                                                             {QPalette::ToolTipBase, scheme.InactiveTabs},
                                                             {QPalette::ToolTipText, scheme.TextColor},
                                                             {QPalette::PlaceholderText, scheme.AltTextColor},
                                                             {QPalette::Link, scheme.ToolbarToggleColor},
                                                             {QPalette::Mid, scheme.BottomBorderColor},
                                                             {QPalette::Light, scheme.InactiveTabs}};
    // Without a colour group this sets the active, inactive and disabled colours alike, so the
    // disabled ones below have to come afterwards.
    for (const auto& [role, text] : roles) palette.setColor(role, colour(text));
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText})
        palette.setColor(QPalette::Disabled, role, colour(scheme.DisabledColor));
    return palette;
}

/// Style sheets give placeholders the colour of typed text, which makes empty fields look filled in.
class FaintPlaceholders : public QObject {
public:
    using QObject::QObject;

protected:
    // Returns false on every path, so the line edit still handles the event itself.
    bool eventFilter(QObject* watched, QEvent* event) override {
        // An application-wide filter sees a great many events, so the cheap test of the type comes
        // before the cast. PaletteChange is included because a palette set later can bring another
        // placeholder colour.
        if (event->type() != QEvent::Polish && event->type() != QEvent::PaletteChange) return false;
        auto* const line = qobject_cast<QLineEdit*>(watched);
        if (!line) return false;
        QPalette palette = line->palette();
        const QColor faint = SchemeColor(&TColorScheme::DisabledColor);
        // setPalette() below causes another PaletteChange, which comes back here. This test ends
        // that round, because the colour then matches.
        if (palette.color(QPalette::PlaceholderText) == faint) return false;
        palette.setColor(QPalette::PlaceholderText, faint);
        line->setPalette(palette);
        return false;
    }
};

/// The wheel scrolls the page under every field that holds a value, wherever a window puts one.
class SteadyFields : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() != QEvent::Polish || !HoldsValue(watched)) return false;
        // A widget can be polished more than once. Removing and installing again leaves a single
        // registration, placed ahead of filters installed earlier. All fields share the one filter
        // object.
        watched->removeEventFilter(&m_noWheel);
        watched->installEventFilter(&m_noWheel);
        return false;
    }

private:
    static bool HoldsValue(const QObject* widget) {
        // A scroll bar is a QAbstractSlider too, but it has to keep the wheel, or pages would no
        // longer scroll over it.
        return qobject_cast<const QAbstractSpinBox*>(widget) || qobject_cast<const QComboBox*>(widget) ||
               (qobject_cast<const QAbstractSlider*>(widget) && !qobject_cast<const QScrollBar*>(widget));
    }

    IgnoreScrollEventsEventFilter m_noWheel;
};

}  // namespace

void InstallLook(QApplication& application) {
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    NameFonts();
    // Fusion paints its controls from the palette instead of a native theme, so the colours of
    // PaletteOf() reach them.
    QApplication::setStyle(QStyleFactory::create("Fusion"));
    QFont font("Roboto");
    font.setPixelSize(13);
    QApplication::setFont(font);

    // Dereferences colorScheme on each run, so a theme change needs no other argument. The
    // captured reference stays valid because the connection below has the application as its
    // context and ends with it.
    const auto apply = [&application] {
        QApplication::setPalette(PaletteOf(*colorScheme));
        setFileStylesheet("settings_stylesheet.txt", &application);
    };
    xThemeManager* const themes = xThemeManager::Instance();
    // Comes before the first apply(), which needs the scheme.
    themes->InitializeFromSettings();
    // The application owns both filters. As statics they are created once, as is the connection
    // below, so a repeated call wouldn't stack them.
    static auto* const placeholders = new FaintPlaceholders(&application);
    application.installEventFilter(placeholders);
    static auto* const steady = new SteadyFields(&application);
    application.installEventFilter(steady);
    static const auto following = QObject::connect(themes, &xThemeManager::ThemeChanged, &application, apply);
    apply();
}
