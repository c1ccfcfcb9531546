/*
 * Decides how the places of jaw charts look and produces their pictures. A status maps to a colour
 * and a strength, hovering swaps a status for its stronger twin, and blendImageWithColor turns
 * both into a tinted picture, which it keeps in Qt's pixmap cache. The other helpers tell light
 * pages from dark ones and scale positions to the screen.
 */
#include "VexelView/pages/TeethLook.h"

#include <QPixmapCache>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

ToothStyle getStyleForStatus(ItemStatus status) {
    switch (status) {
        case ItemStatus::Free:
            return {{255, 255, 255}, 1};
        case ItemStatus::Used:
            return {{210, 255, 162}, 200};
        case ItemStatus::UsedSelected:
            return {{111, 215, 0}, 200};
        case ItemStatus::Collision:
            return {{199, 2, 2}, 80};
        case ItemStatus::CollisionSelected:
            return {{199, 2, 2}, 200};
        case ItemStatus::Pending:
            return {{207, 18, 203}, 200};
        case ItemStatus::FreeMarked:
        case ItemStatus::Highlighted:
            return {{0, 128, 255}, 80};
        case ItemStatus::Marked:
        case ItemStatus::HighlightedSelected:
            return {{0, 128, 255}, 200};
        case ItemStatus::SleeveChanged:
            return {{255, 255, 0}, 120};
        case ItemStatus::SleeveChangedSelected:
            return {{255, 255, 0}, 200};
        case ItemStatus::Pontic:
            return {{151, 197, 231}, 200};
        case ItemStatus::PonticSelected:
            return {{151, 197, 231}, 255};
        case ItemStatus::Inlay:
            return {{140, 24, 95}, 240};
        case ItemStatus::Abutment:
            return {{238, 107, 59}, 240};
        case ItemStatus::CrownOnBase:
            return {{249, 212, 153}, 240};
        case ItemStatus::CrownOnScanBody:
            return {{4, 83, 92}, 240};
        default:
            // Statuses without a case, such as ToothColour, come out as opaque black.
            return {{0, 0, 0}, 255};
    }
}

// Applying it twice changes nothing more, as the stronger looks have no case of their own. Pending
// and Marked also stay as they are.
ItemStatus HoverLook(ItemStatus status) {
    switch (status) {
        case ItemStatus::Used:
            return ItemStatus::UsedSelected;
        case ItemStatus::Collision:
            return ItemStatus::CollisionSelected;
        case ItemStatus::Highlighted:
            return ItemStatus::HighlightedSelected;
        case ItemStatus::ToothColourLight:
            return ItemStatus::ToothColour;
        case ItemStatus::SleeveChanged:
            return ItemStatus::SleeveChangedSelected;
        case ItemStatus::Pontic:
            return ItemStatus::PonticSelected;
        default:
            return status;
    }
}

QPixmap blendImageWithColor(const QString& picture, const QColor& colour, int alpha) {
    // Charts are painted again with every step of a drag in the views.
    const QSize size = adjustSz(IconSize(picture));
    // Whatever changes the result has to be in the key: picture, colour, strength and the width
    // after scaling.
    const QString key = QString("%1 %2 %3 %4").arg(picture, colour.name()).arg(alpha).arg(size.width());
    QPixmap blended;
    if (QPixmapCache::find(key, &blended)) return blended;
    const QPixmap white = IconPixmap(picture, size);
    // This format stores red, green, blue and alpha as bytes in that order on any machine, which
    // the indices below rely on.
    QImage image = white.toImage().convertToFormat(QImage::Format_RGBA8888);
    for (int y = 0; y < image.height(); ++y) {
        uchar* pixel = image.scanLine(y);
        for (int x = 0; x < image.width(); ++x, pixel += 4) {
            // The weights add up to 32, so the shift by 5 keeps white at 255. Grey has to be read
            // before the colour overwrites it.
            const int grey = (11 * pixel[0] + 16 * pixel[1] + 5 * pixel[2]) >> 5;
            pixel[0] = uchar(colour.red()), pixel[1] = uchar(colour.green()), pixel[2] = uchar(colour.blue());
            // Brightness becomes opacity: an opaque grey of 128 at strength 200 gives 100. At
            // strength 1 only opaque white keeps any, which is 1.
            pixel[3] = uchar(grey * pixel[3] / 255 * alpha / 255);
        }
    }
    blended = QPixmap::fromImage(image);
    // Without the icon's pixel ratio the picture would be drawn too large on dense screens.
    blended.setDevicePixelRatio(white.devicePixelRatio());
    QPixmapCache::insert(key, blended);
    return blended;
}

bool IsPageLight() {
    return SchemeColor(&TColorScheme::TextColor).lightness() < 128;
}

QPointF adjustQPointF(QPointF point) {
    // Rounded first, since the scaling takes whole numbers.
    return {double(adjustWidth(qRound(point.x()))), double(adjustHeight(qRound(point.y())))};
}
