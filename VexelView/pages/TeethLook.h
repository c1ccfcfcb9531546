#pragma once

#include <QColor>
#include <QPixmap>
#include <QPointF>

/// What a place of a jaw chart holds, and with it its look.
enum class ItemStatus : int {
    Free = 0,
    Used = 1,
    UsedSelected = 2,
    Collision = 3,
    CollisionSelected = 4,
    Pending = 5,
    FreeMarked = 6,
    Marked = 7,
    Highlighted = 8,
    HighlightedSelected = 9,
    ToothColourLight = 10,
    ToothColour = 11,
    SleeveChanged = 12,
    SleeveChangedSelected = 13,
    Pontic = 14,
    PonticSelected = 15,
    Inlay = 16,
    Abutment = 17,
    CrownOnBase = 18,      ///< that was scanned, and holds it by a screw
    CrownOnScanBody = 19,  ///< as the scan bodies tell the implants below
};

struct ToothStyle {
    QColor colour;
    int alpha = 255;
};

ToothStyle getStyleForStatus(ItemStatus status);
/// What a place shows while the mouse is over it.
ItemStatus HoverLook(ItemStatus status);

/// A picture of the charts in one colour; `alpha` tells how strong.
QPixmap blendImageWithColor(const QString& picture, const QColor& colour, int alpha);

/// Whether the theme puts dark text on light pages.
bool IsPageLight();

/// From the size for which the charts are drawn to this screen.
QPointF adjustQPointF(QPointF point);
