/*
 * Draws the picture of a design from two icons laid over each other and builds large buttons
 * around it. The colours are read while it is drawn, so a finished pixmap doesn't follow a later
 * change of palette or scheme.
 */
#include "VexelView/cad/workflows/DesignPicture.h"

#include <QApplication>
#include <QPainter>
#include <QPalette>
#include <QToolButton>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xColorScheme.h"

QPixmap DesignPicture(const QString& name, QSize size) {
    // Both layers go by the name chosen here. A design without an icon of its own thus borrows the
    // base and its "_made" part together.
    const QString own = "design_" + name, drawing = IconSize(own).isValid() ? own : "design_CrownBridge";
    const QPalette palette = qApp->palette();
    QColor quiet = palette.color(QPalette::WindowText);
    quiet.setAlphaF(0.5);
    QPixmap picture = IconPixmap(drawing, size, quiet);
    // The painter is a temporary and ends with this statement, before the picture is returned.
    QPainter(&picture).drawPixmap(0, 0,
                                  IconPixmap(drawing + "_made", size, SchemeColor(&TColorScheme::ToolbarToggleColor)));
    return picture;
}

QToolButton* MakeDesignButton(const QString& name, const QString& text, const QString& picture, QSize size,
                              Qt::ToolButtonStyle style) {
    auto* const button = new QToolButton;
    button->setObjectName(name);
    button->setProperty("designButton", true);
    // A single & would mark a shortcut key: "A & B" has to be set as "A && B" to be read as meant.
    // The accessible name takes the plain text.
    button->setText(QString(text).replace('&', "&&"));
    button->setAccessibleName(text);
    button->setToolButtonStyle(style);
    button->setIcon(DesignPicture(picture, size));
    button->setIconSize(size);
    button->setFocusPolicy(Qt::StrongFocus);
    return button;
}
