#pragma once

#include <QColor>
#include <QObject>
#include <QString>
#include <map>

/// The colours of the active theme, each a text "r, g, b". An empty text means no colour.
struct TColorScheme {
    TColorScheme() { fillSubstitutes(); }
    /// Names the members that style sheets may use in place of a colour.
    void fillSubstitutes();

    QString TextColor, AltTextColor, SelectedItem, NotSelectedItem, InactiveTabs, DisabledColor, BlackColor;
    QString BottomBorderColor, ProgressBar, ProgressBand;
    QString ToolbarTextColor, ToolbarBackground, ToolbarIconColor, ToolbarHoverColor, ToolbarToggleColor;
    QString ViewerTextColor, ViewerButtonTextColor, ViewerInactiveTabs;
    QString ViewerCardBackground, ViewerCardHoverBackground, ViewerCardSelectedBackground;
    QString ViewerIconColor, ViewerIconHoverColor, ViewerIconSelectedColor;
    QString ViewerIconBackground, ViewerIconHoverBackground, ViewerIconSelectedBackground;
    QString SelectedWizardBackground, SelectedWizardIconColor, InactiveWizardIconColor, InactiveWizardHoverIconColor;
    QString OpenerSelectedItem, OpenerNotSelectedItem, OpenerInactiveTabs;
    QString ViewerSelectedWizard;
    QString OpenerScrollbarColor, OpenerThirdTextColor, OpenerInactiveTabsText;
    QString SelectedPatientIconColor, SelectedPatientIconHoverColor;
    QString SelectedPatientIconBackground, SelectedPatientIconHoverBackground;
    QString OpenerActionIconColor, OpenerActionIconHoverColor;
    QString OpenerActionIconBackground, OpenerActionIconHoverBackground;
    QString BadgeBackgroundColor, BadgeBorderColor, BadgeTextColor;

    std::map<QString, QString TColorScheme::*> substitutes;
};

/// The active scheme: null until the first setColorScheme, then one object for the whole run.
extern TColorScheme* colorScheme;
/// The settings section that the scheme was read from.
extern QString COLOR_SCHEME;

/// Chooses the section after MainSettings/ActiveTheme and reads the scheme from it.
void setColorScheme();

/// A colour of the active scheme, which is read now if it wasn't yet.
QColor SchemeColor(QString TColorScheme::*member);

/// Whether the look of a partner edition replaces parts of the chosen theme.
bool IsHalvornThemeOverrideEnabled();
/// The style flag of the partner edition that inverts toggled icons, 0 or 1.
int PartnerStyle();

/// Switches themes and tells the windows, which then read `colorScheme` again.
class xThemeManager : public QObject {
    Q_OBJECT
public:
    explicit xThemeManager(QObject* parent = nullptr) : QObject(parent) {}
    static xThemeManager* Instance();

    void InitializeFromSettings();
    /// `id` is "default", "custom", "light" or "dark". It is remembered in the settings.
    void ApplyThemeId(const QString& id);
    QString CurrentThemeKey() const;

signals:
    void ThemeChanged(const QString& themeKey);

private:
    QString currentKey;
};
