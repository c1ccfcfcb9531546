/*
 * Recolours icons pixel by pixel and builds from one white picture the looks that a button needs.
 * colorifyIcn takes its default colours from ColoursFor, lets valid arguments override most of
 * them, and composes each look with colorify and, where a background applies, colorifyBack. The
 * colours come from the active scheme section, often through a chain of keys in which the first
 * stored one counts. An invalid QColor means "not given" throughout, so it selects a default or
 * leaves the background out.
 */
#include "foundation/widgets/IconColouring.h"

#include <QCoreApplication>
#include <QFile>
#include <QImage>
#include <QPainter>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

// The full set of four modes and two states, so that loops over it miss no pixmap of an icon.
constexpr std::pair<QIcon::Mode, QIcon::State> kLooks[] = {
    {QIcon::Selected, QIcon::On}, {QIcon::Active, QIcon::On},    {QIcon::Normal, QIcon::On},
    {QIcon::Disabled, QIcon::On}, {QIcon::Selected, QIcon::Off}, {QIcon::Active, QIcon::Off},
    {QIcon::Normal, QIcon::Off},  {QIcon::Disabled, QIcon::Off}};

/// The text under the first of the keys that is stored, else `fallback`.
QString FirstStored(std::initializer_list<const char*> keys, const QString& fallback) {
    // A key that exists ends the search even if its text is blank, so a scheme can switch a
    // background off instead of inheriting the next key's.
    for (const char* key : keys)
        if (ExistsSetting(COLOR_SCHEME, key)) return ReadStringSetting(COLOR_SCHEME, key, {});
    return fallback;
}

/// No colour when the text is blank.
QColor Optional(const QString& text) {
    return text.trimmed().isEmpty() ? QColor() : getRGBFromString(text);
}

// Works on a copy in plain ARGB32, where colours aren't multiplied by alpha. A half transparent
// white pixel therefore still reads as ffffff, which the comparison in colorify relies on.
template <class Change>
QPixmap ChangePixels(const QPixmap& pixmap, Change change) {
    QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        QRgb* const line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) line[x] = change(line[x]);
    }
    return QPixmap::fromImage(image);
}

/// The colours that one role gives to its icons.
struct RoleColours {
    QColor normal, hover, toggled, disabledOn, disabledOff;
};

// The viewer role wins over the wizard role, and both win over the toolbar flag. These two have no
// disabled colours of their own: a disabled icon keeps the selected colour when on and the normal
// one when off.
RoleColours ColoursFor(bool mainToolbarButton, bool wizardButton, bool viewerIconButton) {
    if (viewerIconButton) {
        const QColor normal = SchemeColor(&TColorScheme::ViewerIconColor);
        const QColor selected = SchemeColor(&TColorScheme::ViewerIconSelectedColor);
        return {normal, SchemeColor(&TColorScheme::ViewerIconHoverColor), selected, selected, normal};
    }
    if (wizardButton) {
        const QColor normal = SchemeColor(&TColorScheme::InactiveWizardIconColor);
        const QColor selected = ReadWizardSelectedIconColor("205, 229, 255");
        return {normal, SchemeColor(&TColorScheme::InactiveWizardHoverIconColor), selected, selected, normal};
    }
    const QColor disabled = SchemeColor("IconDisabledColor", "114, 114, 133");
    const QColor toggled = mainToolbarButton ? SchemeColor(&TColorScheme::ToolbarToggleColor)
                                             : SchemeColor("IconForeColor", "205, 229, 255");
    return {ReadIconMainColor(mainToolbarButton), ReadIconHoverColor(mainToolbarButton), toggled, disabled, disabled};
}

QPixmap On(const QPixmap& pixmap, const QColor& background) {
    return background.isValid() ? colorifyBack(pixmap, background) : pixmap;
}

}  // namespace

QPixmap colorify(QPixmap pixmap, QColor colour, QColor redColor) {
    const auto with = [](const QColor& c, QRgb pixel) { return qRgba(c.red(), c.green(), c.blue(), qAlpha(pixel)); };
    return ChangePixels(pixmap, [&](QRgb pixel) {
        const QRgb rgb = pixel & 0xffffff;
        // With the colour 205, 229, 255 the pixel 80ffffff becomes 80cde5ff. Soft edges are
        // coloured only if they are white with a lower alpha; grey pixels stay grey.
        if (rgb == 0xffffff) return with(colour, pixel);
        return rgb == 0xff0000 && redColor.isValid() ? with(redColor, pixel) : pixel;
    });
}

QPixmap colorifyBack(QPixmap pixmap, QColor colour) {
    QImage image(pixmap.size(), QImage::Format_ARGB32_Premultiplied);
    // The painter works in logical units, so the image needs the pixmap's ratio. Without it a
    // pixmap of ratio 2 would cover only half the width and height.
    image.setDevicePixelRatio(pixmap.devicePixelRatio());
    image.fill(colour);
    QPainter(&image).drawPixmap(0, 0, pixmap);
    return QPixmap::fromImage(image);
}

QIcon resizeIcon(const QIcon& icon, const QSize& size) {
    QIcon resized;
    for (const auto& [mode, state] : kLooks) {
        const QPixmap pixmap = icon.pixmap(size, mode, state);
        if (pixmap.isNull()) continue;
        const qreal ratio = pixmap.devicePixelRatio();
        // pixmap() may return less than the size asked for, so the picture is scaled to real
        // pixels: 32 at ratio 2 gives 64. Setting the ratio afterwards makes it show as 32 again.
        QPixmap scaled = pixmap.scaled(size * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        scaled.setDevicePixelRatio(ratio);
        resized.addPixmap(scaled, mode, state);
    }
    return resized;
}

void EnhanceAlphaChannel(QIcon& icon, QSize size) {
    for (const auto& [mode, state] : kLooks) {
        const QPixmap pixmap = icon.pixmap(size, mode, state);
        if (pixmap.isNull()) continue;
        int most = 0;
        // This pass only measures the highest alpha; its pixels are unchanged and the result is
        // dropped.
        ChangePixels(pixmap, [&](QRgb pixel) {
            most = std::max(most, qAlpha(pixel));
            return pixel;
        });
        // A fully transparent picture has nothing to strengthen, and the division below would be
        // by zero.
        if (most == 0) continue;
        const QPixmap stronger = ChangePixels(pixmap, [&](QRgb pixel) {
            // The root lifts faint pixels more than strong ones. With a highest alpha of 64, 64
            // becomes 255 and 16 becomes 128, where a linear scale would give only 64.
            const int alpha = static_cast<int>(std::lround(255 * std::sqrt(qAlpha(pixel) / double(most))));
            return qRgba(qRed(pixel), qGreen(pixel), qBlue(pixel), alpha);
        });
        icon.addPixmap(stronger, mode, state);
    }
}

// The enabled looks are all made from the Normal, Off picture, whatever else the icon holds. Only
// the disabled looks start from the icon's own Disabled pixmaps.
QIcon colorifyIcn(const QIcon& icon, const QSize& size, QColor mainColor, QColor toggledColor, QColor backColor,
                  bool hoverUsesMainColor, bool mainToolbarButton, bool wizardButton, bool noBackground,
                  bool viewerIconButton) {
    QIcon result;
    const RoleColours role = ColoursFor(mainToolbarButton, wizardButton, viewerIconButton);
    const QColor iconBack = SchemeColor("IconBackColor", "29, 58, 90");
    const auto given = [](const QColor& colour, const QColor& otherwise) {
        return colour.isValid() ? colour : otherwise;
    };

    if (const QPixmap source = icon.pixmap(size, QIcon::Normal, QIcon::Off); !source.isNull()) {
        // Only viewer icons can have a background at rest, and only if the scheme stores one.
        QColor back = viewerIconButton ? Optional(FirstStored({"ViewerIconBackground"}, {})) : QColor();
        result.addPixmap(On(colorify(source, given(mainColor, role.normal)), back), QIcon::Normal, QIcon::Off);

        // The caller's main colour reaches the hover look only on request; otherwise the scheme's
        // hover colour applies.
        const QColor hover = hoverUsesMainColor ? given(mainColor, role.hover) : role.hover;
        if (viewerIconButton)
            back = Optional(FirstStored({"ViewerIconHoverBackground", "ViewerIconBackground"}, "29, 58, 90"));
        else
            back = noBackground ? QColor() : given(backColor, iconBack);
        result.addPixmap(On(colorify(source, hover), back), QIcon::Active, QIcon::Off);

        static constexpr auto kSelectedBack = {"ViewerIconSelectedBackground", "ViewerIconHoverBackground",
                                               "ViewerIconBackground"};
        const QColor toggled = given(toggledColor, role.toggled);
        if (viewerIconButton)
            back = given(backColor, Optional(FirstStored(kSelectedBack, {})));
        else
            back = noBackground ? QColor() : backColor;
        // A pressed-in button looks the same whether Qt asks for Selected or Normal, so both share
        // this pixmap.
        const QPixmap down = On(colorify(source, toggled), back);
        result.addPixmap(down, QIcon::Selected, QIcon::On);
        result.addPixmap(down, QIcon::Normal, QIcon::On);

        back = given(backColor, viewerIconButton ? Optional(FirstStored(kSelectedBack, "29, 58, 90")) : iconBack);
        // An icon in the colour of its background would vanish, so the main colour steps in if one
        // was given. The comparison must come before the next line, which may clear the
        // background.
        const QColor fore = toggled == back ? given(mainColor, toggled) : toggled;
        if (noBackground && !viewerIconButton) back = QColor();
        result.addPixmap(On(colorify(source, fore), back), QIcon::Active, QIcon::On);
    }
    for (const QIcon::State state : {QIcon::On, QIcon::Off})
        if (const QPixmap source = icon.pixmap(size, QIcon::Disabled, state); !source.isNull())
            result.addPixmap(colorify(source, state == QIcon::On ? role.disabledOn : role.disabledOff), QIcon::Disabled,
                             state);
    return result;
}

QIcon GetIcon(const QString& name) {
    const QString path = QCoreApplication::applicationDirPath() + "/Icons/" + name + ".png";
    return IconSize(path).isValid() ? Icon(path) : QIcon();
}

QColor SchemeColor(const char* key, const char* fallback) {
    return getRGBFromString(ReadStringSetting(COLOR_SCHEME, key, fallback));
}

QColor ReadIconMainColor(bool mainToolbarButton) {
    // A toolbar icon falls back to the general icon colour before the fixed default is used.
    return getRGBFromString(mainToolbarButton ? FirstStored({"ToolbarIconColor", "IconMainColor"}, "205, 229, 255")
                                              : FirstStored({"IconMainColor"}, "255, 255, 255"));
}

QColor ReadIconHoverColor(bool mainToolbarButton) {
    // Without a hover colour of its own, a toolbar icon keeps its resting colour before the
    // general hover colour is tried.
    return getRGBFromString(
        mainToolbarButton ? FirstStored({"ToolbarHoverColor", "ToolbarIconColor", "IconHoverColor"}, "205, 229, 255")
                          : FirstStored({"IconHoverColor"}, "0, 0, 0"));
}

QColor ReadWizardSelectedIconColor(const QString& fallback) {
    return getRGBFromString(FirstStored({"SelectedWizardIconColor", "IconForeColor"}, fallback));
}
