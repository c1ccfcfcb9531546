/*
 * Extends a tool button with theme-dependent icons, an extra icon, a colour swatch, hints and
 * hover signals. Tint stores a recolouring step that each theme change runs again. Mouse movement
 * gives wizard buttons their hover icon and leaving restores the standard one, so those two
 * handlers belong together.
 */
#include "foundation/widgets/TButton.h"

#include <QColorDialog>
#include <QCursor>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/xColorScheme.h"

TButton::TButton(QString iconFile, QString secondIconFile, QWidget* parent) : TButton(parent) {
    setIcons(iconFile, secondIconFile, {}, {}, {});
}

TButton::TButton(QWidget* parent) : QToolButton(parent) {
    // Without tracking, mouseMoveEvent would come only while a mouse button is held, and the hover
    // icon would not appear.
    setMouseTracking(true);
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, [this] {
        if (tint) tint();
        if (aiIconAdded) addAIIcon();
    });
}

void TButton::Tint(std::function<void()> how) {
    // The function is called at once as well as later, so it must not be empty, and what it
    // captures must outlive the button.
    tint = std::move(how);
    tint();
}

void TButton::paintEvent(QPaintEvent* event) {
    QToolButton::paintEvent(event);
    if (!aiIconAdded) return;
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    // Leaves one icon width free on the right: at a width of 100 with an icon of 16, it covers 68
    // to 84.
    painter.drawPixmap(width() - 2 * aiIconSize.width(), (height() - aiIconSize.height()) / 2,
                       aiIcon.pixmap(aiIconSize, getIconModeFromButtonState(), getIconStateFromButtonState()));
}

void TButton::setColorToButton(QColor color) {
    swatchColor = color;
    // Measured from the present size, so a later resize doesn't adapt the swatch.
    QPixmap swatch(qRound(0.66 * width()), qRound(0.66 * height()));
    swatch.fill(color);
    QToolButton::setIcon(swatch);
}

void TButton::showColorDialogue() {
    // Opens with the last colour; a cancel changes nothing.
    QColorDialog dialog(swatchColor);
    if (dialog.exec() == QDialog::Accepted) setColorToButton(dialog.selectedColor());
}

void TButton::setHintText(QString hint) {
    setToolTip(shortcutText.isEmpty() ? hint : hint + ' ' + shortcutText);
}

void TButton::refreshTooltipIfHovered() {
    // Qt doesn't update a tooltip that is already showing, so a changed text has to be shown
    // again.
    if (!toolTip().isEmpty() && isVisible() && isUnderMouse())
        QToolTip::showText(QCursor::pos(), toolTip(), this, rect());
}

void TButton::setTextAlign(QString text, Qt::ToolButtonStyle style) {
    setText(text);
    setToolButtonStyle(style);
}

void TButton::enableText(bool on) {
    setToolButtonStyle(on ? Qt::ToolButtonTextUnderIcon : Qt::ToolButtonIconOnly);
    update();
}

void TButton::enableBorder(QString width, QString radius, QString color) {
    // Appended, so that the newest border wins over earlier ones; the sheet grows with each call.
    setStyleSheet(styleSheet() + "TButton {border-style: outset;border-width: " + width +
                  "px; border-radius: " + radius + "px; border-color: " + color + ";}");
}

void TButton::setPopup(QMenu* menu) {
    if (!menu) return;
    popupMenu = menu;
    setMenu(menu);
    // The menu opens on the press. Qt doesn't take ownership of it, so the caller must keep it
    // alive.
    setPopupMode(InstantPopup);
}

bool TButton::isMouseOn(double* point) {
    // The point holds x and y in the parent's coordinates, unlike isUnderMouse, which asks for the
    // cursor itself.
    return frameGeometry().contains(qRound(point[0]), qRound(point[1]));
}
bool TButton::isUnderMouse() const {
    return rect().contains(mapFromGlobal(QCursor::pos()));
}

void TButton::enterEvent(QEvent* event) {
    // Sent before hovered changes, so a slot still finds the old state.
    emit buttonEnterSignal();
    hovered = true;
    QToolButton::enterEvent(event);
    update();
}

void TButton::leaveEvent(QEvent* event) {
    emit buttonLeftSignal();
    hovered = false;
    if (Has("wizardButton")) setIconStandard();
    QToolButton::leaveEvent(event);
}

void TButton::mouseMoveEvent(QMouseEvent* event) {
    // A checked button keeps its icon, so hovering can't hide the selection.
    if (underMouse() && Has("wizardButton") && !isChecked()) {
        const bool viewer = Has("viewerIconButton");
        makeIconCustom(
            SchemeColor(viewer ? &TColorScheme::ViewerIconHoverColor : &TColorScheme::InactiveWizardHoverIconColor),
            viewer ? SchemeColor(&TColorScheme::ViewerIconSelectedColor) : ReadWizardSelectedIconColor("205, 229, 255"),
            {}, false, false);
    }
    QToolButton::mouseMoveEvent(event);
}

void TButton::mousePressEvent(QMouseEvent* event) {
    // Returning without ignore() leaves the event accepted, so the parent doesn't get these
    // presses either.
    if (event->button() == Qt::RightButton || event->button() == Qt::MiddleButton) return;
    // Sent before the base class handles the press, and so before an instant popup menu opens.
    if (emitClickedOnPress) emit clickedSignal();
    QToolButton::mousePressEvent(event);
}
