/*
 * Draws a normal and a hover version of one source icon and swaps them as the pointer moves.
 * setIcon keeps the source and builds both versions, while the move and enter events go through
 * ShowIconAt, which picks one for the base class to show. A theme change or a new icon size runs
 * setIcon again on the kept source, so it is the one place where colours and pixmaps are made. The
 * role properties are read there too, so a property set afterwards shows with the next setIcon.
 */
#include "foundation/widgets/TPButton.h"

#include <QCursor>
#include <QMouseEvent>
#include <QStyleOptionButton>

#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/xColorScheme.h"

TPButton::TPButton(QWidget* parent)
    : QPushButton(parent), changeIconOnHover(IsHalvornThemeOverrideEnabled() || PartnerStyle() != 0) {
    setMouseTracking(true);
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, [this] {
        if (!sourceIcon.isNull()) setIcon(sourceIcon);
    });
}

// Not virtual in Qt: a call through a QPushButton pointer reaches the base class and leaves
// sourceIcon as it was.
void TPButton::setIcon(const QIcon& icon) {
    sourceIcon = icon;
    const QSize size = iconSize();
    const bool toolbar = property("mainToolbarButton").toBool();
    const auto coloured = [&](const QColor& colour) {
        return colorifyIcn(icon, size, colour, {}, {}, false, toolbar, property("wizardButton").toBool(), false,
                           property("viewerIconButton").toBool())
            .pixmap(size);
    };
    const QPixmap disabled = colorify(icon.pixmap(size), SchemeColor("DisabledColor", "26, 81, 136"));
    const auto built = [&](const QPixmap& pixmap, std::initializer_list<std::pair<QIcon::Mode, QIcon::State>> looks) {
        QIcon result;
        for (const auto& [mode, state] : looks) result.addPixmap(pixmap, mode, state);
        // Given for both states, so that Qt doesn't derive a greyed look of its own from the
        // normal pixmap.
        result.addPixmap(disabled, QIcon::Disabled, QIcon::On);
        result.addPixmap(disabled, QIcon::Disabled, QIcon::Off);
        return result;
    };
    normalIcon = built(coloured({}), {{QIcon::Normal, QIcon::Off}});
    hoverIcon = {};
    if (changeIconOnHover)
        hoverIcon = built(coloured(ReadIconHoverColor(toolbar)),
                          {{QIcon::Normal, QIcon::Off}, {QIcon::Active, QIcon::Off}, {QIcon::Active, QIcon::On}});
    ShowIcon(normalIcon);
}

void TPButton::setIconSize(const QSize& size, bool enhanceAlpha) {
    QPushButton::setIconSize(size);
    // Both icons are drawn anew first, so the enhancement below starts from fresh pixmaps and
    // doesn't add to an earlier one.
    if (!sourceIcon.isNull()) setIcon(sourceIcon);
    if (!enhanceAlpha) return;
    for (QIcon* icon : {&normalIcon, &hoverIcon}) EnhanceAlphaChannel(*icon, size);
    ShowIcon(normalIcon);
}

void TPButton::ShowIcon(const QIcon& icon) {
    // The base class is called by name because this class's setIcon would take the coloured icon
    // for a new source.
    QPushButton::setIcon(icon);
    update();
}

bool TPButton::IsInActiveArea(QPoint point) const {
    if (!property("okCancelButton").toBool()) return rect().contains(point);
    QStyleOptionButton option;
    option.initFrom(this);
    option.text = text();
    option.icon = icon();
    option.iconSize = iconSize();
    const QRect contents = style()->subElementRect(QStyle::SE_PushButtonContents, &option, this);
    // An answer button reacts over its contents, not its margins. The whole button counts when the
    // style gives no valid rectangle.
    return (contents.isValid() ? contents : rect()).contains(point);
}

void TPButton::ShowIconAt(QPoint point) {
    if (changeIconOnHover) ShowIcon(IsInActiveArea(point) ? hoverIcon : normalIcon);
}

void TPButton::mouseMoveEvent(QMouseEvent* event) {
    ShowIconAt(event->localPos().toPoint());
    QPushButton::mouseMoveEvent(event);
}

void TPButton::enterEvent(QEvent* event) {
    QPushButton::enterEvent(event);
    ShowIconAt(mapFromGlobal(QCursor::pos()));
}

void TPButton::leaveEvent(QEvent* event) {
    if (changeIconOnHover) ShowIcon(normalIcon);
    QPushButton::leaveEvent(event);
    update();
}
