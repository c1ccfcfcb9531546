/*
 * Makes the icon of a tool button by tinting one source picture for its modes and states. The ways
 * to set a look hand Tint a closure that starts from the untinted source and ends in
 * QToolButton::setIcon; calling the class's own setIcon there would hand Tint another closure. The
 * vanilla icon, the icon last given and the icon size are the shared state, and Base picks the
 * source from it. A size change goes through setIcon, so special tints have to be asked for after
 * the size.
 */
#include "foundation/widgets/TButton.h"

#include <QCoreApplication>
#include <QResizeEvent>

#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

// How a tool button makes its icon; what it does with the mouse is in TButton.cpp.

namespace {

void AddDisabled(QIcon& icon, const QPixmap& base) {
    const QPixmap disabled = colorify(base, SchemeColor("DisabledColor", "26, 81, 136"));
    icon.addPixmap(disabled, QIcon::Disabled, QIcon::On);
    icon.addPixmap(disabled, QIcon::Disabled, QIcon::Off);
}

/// What the builders of whole buttons add to their icon; `base` is the white picture.
void AddSchemePixmaps(QIcon& icon, const QPixmap& base) {
    // An icon without a picture gives a null pixmap, and there is nothing to tint.
    if (base.isNull()) return;
    AddDisabled(icon, base);
    if (!IsHalvornThemeOverrideEnabled()) return;
    const QPixmap front = colorify(base, SchemeColor("AltTextColor", "255, 255, 255"));
    const QPixmap onBack = colorifyBack(front, SchemeColor("NotSelectedItem", "29, 58, 90"));
    // Checked and selected show the bare picture, hover the one with a filled back, whether
    // checked or not.
    icon.addPixmap(front, QIcon::Selected, QIcon::On);
    icon.addPixmap(front, QIcon::Normal, QIcon::On);
    icon.addPixmap(onBack, QIcon::Active, QIcon::On);
    icon.addPixmap(onBack, QIcon::Active, QIcon::Off);
}

QColor ToggledColour() {
    // Style 1 takes white whatever the scheme holds.
    return PartnerStyle() == 1 ? QColor(Qt::white) : SchemeColor("IconForeColor", "205, 229, 255");
}

}  // namespace

QIcon TButton::Coloured(const QIcon& icon, QSize size, QColor mainColor, QColor toggledColor, QColor backColor,
                        bool hoverUsesMainColor, bool noBackground) const {
    // The roles are read from the properties at each call, so the next tinting after a change of
    // role uses the new one.
    return colorifyIcn(icon, size, mainColor, toggledColor, backColor, hoverUsesMainColor, Has("mainToolbarButton"),
                       Has("wizardButton"), noBackground, Has("viewerIconButton"));
}

void TButton::setIcons(QString first, QString, QString hover, QString toggledHover, QString disabled) {
    iconPath = first;
    normalIcon = hoverIcon = Icon(first);
    // A start size for pictures that have no valid size of their own. The size must be final
    // before the loop below, which hands iconSize() to addFile.
    setIconSize({42, 42});
    if (!first.isEmpty()) {
        if (const QSize natural = IconSize(first); natural.isValid()) setIconSize(natural);
        QIcon icon = Icon(first);
        const std::pair<QString, QIcon::State> active[] = {{toggledHover, QIcon::On}, {hover, QIcon::Off}};
        for (const auto& [file, state] : active) {
            if (!file.isEmpty()) icon.addFile(file, iconSize(), QIcon::Active, state);
            // The loop runs once for On and once for Off, so the disabled file serves both.
            if (!disabled.isEmpty()) icon.addFile(disabled, iconSize(), QIcon::Disabled, state);
        }
        // Kept untinted, so that a later change of size starts from the picture and not from a
        // tinted result.
        vanillaIcon = icon;
        setIcon(icon);
    }
    setMouseTracking(true);
    setPopupMode(InstantPopup);
    setAutoRaise(true);
    popupMenu = nullptr;
}

void TButton::setIcon(const QIcon& icon) {
    givenIcon = icon;
    // The icon is captured by value, while the size is read when the closure runs. Until a size
    // was set, 42 by 42 is used.
    Tint([this, icon] { QToolButton::setIcon(Coloured(icon, iconSizeSet ? iconSize() : QSize(42, 42))); });
}

// A vanilla icon wins over one given to setIcon; the button's present icon is the last resort.
QIcon TButton::Base() const {
    if (!vanillaIcon.isNull()) return vanillaIcon;
    return givenIcon.isNull() ? icon() : givenIcon;
}

// Passing no colours returns to the scheme's choice and replaces a tint such as makeIconBlack.
void TButton::setIconStandard() {
    makeIconCustom({}, {}, {}, false, false);
}

void TButton::makeIconBlack() {
    // Base() is evaluated once, here. Tinting again after a theme change thus begins with the same
    // source.
    Tint([this, source = Base()] {
        QIcon icon = Coloured(source, iconSize(), Qt::black);
        const QPixmap base = source.pixmap(iconSize());
        if (IsHalvornThemeOverrideEnabled() && !base.isNull())
            icon.addPixmap(colorifyBack(colorify(base, Qt::white), SchemeColor("SelectedItem", "41, 110, 179")),
                           QIcon::Active, QIcon::Off);
        QToolButton::setIcon(icon);
    });
}

void TButton::makeIconGreenOnToggle() {
    makeIconCustom({}, SchemeColor("IconGreenColor", "157, 255, 2"), {}, false, false);
}

void TButton::makeIconCustom(QColor mainColor, QColor toggledColor, QColor backColor, bool hoverUsesMainColor,
                             bool noBackground) {
    Tint([=, this, source = Base()] {
        QToolButton::setIcon(
            Coloured(source, iconSize(), mainColor, toggledColor, backColor, hoverUsesMainColor, noBackground));
    });
}

void TButton::createColorSchemeIcons(const QString& file, QString hint, bool checkable, int width, int height,
                                     bool fixedSize) {
    setIcons(file, file, {}, {}, {});
    const QSize size = adjustSz({width, height});
    // The base class is called directly, because the class's own setIconSize would tint through
    // setIcon first; iconSizeSet must then be set by hand.
    QToolButton::setIconSize(size);
    iconSizeSet = true;
    Tint([this] { TintSchemeIcons(); });
    // The button gets exactly the size of its icon, with no margin.
    if (fixedSize) setFixedSize(size);
    setCheckable(checkable);
    setHintText(hint);
}

void TButton::TintSchemeIcons() {
    QIcon icon =
        Coloured(vanillaIcon, iconSize(), ReadIconMainColor(Has("mainToolbarButton")), ToggledColour(), {}, true);
    // Comes after Coloured, as it adds its pixmaps to the icon made there.
    AddSchemePixmaps(icon, vanillaIcon.pixmap(iconSize()));
    QToolButton::setIcon(icon);
}

void TButton::createColorSchemeBesideIcons(const QString& file, int width, int height) {
    setIcons(file, file, {}, {}, {});
    setIconSize(adjustSz({width, height}));
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    // The space keeps the text off the icon. It is put before the text the button has now, so the
    // text must be set earlier.
    setText(' ' + text());
    Tint([this] { TintBesideIcons(); });
}

void TButton::TintBesideIcons() {
    const bool toolbar = Has("mainToolbarButton");
    const QColor mainColor = ReadIconMainColor(toolbar);
    QIcon icon = Coloured(vanillaIcon, iconSize(), mainColor, ToggledColour());
    const QPixmap base = vanillaIcon.pixmap(iconSize());
    if (!base.isNull()) {
        AddDisabled(icon, base);
        // Outside the toolbar the main colour goes along as the default, written as text because
        // SchemeColor takes its defaults that way.
        const QColor hover =
            toolbar ? ReadIconHoverColor(true) : SchemeColor("AltTextColor", getStringFromRGB(mainColor).toLatin1());
        icon.addPixmap(colorify(base, hover), QIcon::Active, QIcon::Off);
        icon.addPixmap(colorify(base, hover), QIcon::Active, QIcon::On);
    }
    QToolButton::setIcon(icon);
}

void TButton::setIconSize(const QSize& size) {
    const QIcon base = Base();
    QToolButton::setIconSize(size);
    iconSizeSet = true;
    // Pixmaps are tinted for one size, so a new size needs a new tinting.
    setIcon(base);
}

void TButton::setResizeableOn(QSize size) {
    resizable = true;
    resizeBaseSize = size;
    setIconSize(size);
}

void TButton::resizeEvent(QResizeEvent* event) {
    QToolButton::resizeEvent(event);
    if (!resizable) return;
    const int lines = text().contains('\n') ? 2 : 1;
    // The width stays and the height gets what the text leaves. With a font height of 16, a button
    // 60 high gives 60 - 16 - 10 = 34 for one line and 60 - 32 - 10 = 18 for two.
    const int height = event->size().height() - QFontMetrics(QFont()).height() * lines - 10;
    setIconSize({resizeBaseSize.width(), height});
}

void TButton::resizeIconToMax() {
    if (vanillaIcon.isNull()) setIcon(Icon(iconPath));
    setIconSize(size());
    update();
}

void TButton::macUpdateIcon() {
    setIcon(isUnderMouse() ? hoverIcon : normalIcon);
}

QIcon::Mode TButton::getIconModeFromButtonState() const {
    // Disabled comes first; a button that is pressed or hovered counts as active.
    if (!isEnabled()) return QIcon::Disabled;
    return isDown() || hovered ? QIcon::Active : QIcon::Normal;
}

QIcon::State TButton::getIconStateFromButtonState() const {
    return isChecked() ? QIcon::On : QIcon::Off;
}

void TButton::addAIIcon() {
    // Must be set before setAIIcon, which renders the badge in this size.
    aiIconSize = adjustSz({16, 16});
    setAIIcon(QCoreApplication::applicationDirPath() + "/../Resources/icons/AIStars.png");
    aiIconAdded = true;
}

void TButton::setAIIcon(QString file) {
    // The same recipe as in TintSchemeIcons, so that the badge matches an icon made there.
    aiIcon = Coloured(Icon(file), aiIconSize, ReadIconMainColor(Has("mainToolbarButton")), ToggledColour(), {}, true);
    AddSchemePixmaps(aiIcon, Icon(file).pixmap(aiIconSize));
}
