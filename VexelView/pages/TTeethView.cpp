/*
 * Lays out sixteen teeth as a jaw chart and colours them by status. Build gives each tooth a faint
 * background picture that keeps its look, an empty picture over it and a number; Paint later
 * recolours just the last two. Positions come from two tables at the chart's design size and are
 * scaled to the screen. The numbers are placed in a second pass, because each one depends on the
 * neighbouring teeth.
 */
#include "VexelView/pages/TTeethView.h"

#include <QGraphicsPixmapItem>
#include <cmath>

#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/TeethLook.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

// An icon's name and the top left corner at which it is drawn, before scaling.
struct Spot {
    const char* Picture;
    QPointF Tooth;
};

// From the patient's right to the left.
const Spot kMaxilla[] = {
    {"18_m", {7, 176}},  {"17_m", {12, 146}},  {"16_m", {18, 113}},  {"15_m", {31, 90}},
    {"14_m", {42, 69}},  {"13_m", {57, 46}},   {"12_m", {74, 32}},   {"11_m", {95, 24}},
    {"21_m", {124, 24}}, {"22_m", {149, 32}},  {"23_m", {160, 46}},  {"24_m", {171, 69}},
    {"25_m", {181, 90}}, {"26_m", {185, 113}}, {"27_m", {195, 146}}, {"28_m", {206, 176}},
};
// Both tables need the same length: otherwise the conditional in Build would decay to a pointer,
// which can't be looped over. Their order has to be that of the tooth names, which are taken by
// index.
const Spot kMandible[] = {
    {"48_m", {10, 13}},   {"47_m", {17, 43}},   {"46_m", {25, 74}},   {"45_m", {43, 108}},
    {"44_m", {54, 130}},  {"43_m", {70, 152}},  {"42_m", {86, 164}},  {"41_m", {105, 170}},
    {"31_m", {124, 170}}, {"32_m", {141, 164}}, {"33_m", {152, 152}}, {"34_m", {164, 130}},
    {"35_m", {175, 108}}, {"36_m", {184, 74}},  {"37_m", {197, 43}},  {"38_m", {204, 13}},
};

/// The middle of a number, beside its tooth on the outer side of the arch. Those of back teeth are level with them.
QPointF NumberPlace(const std::vector<QRectF>& teeth, std::size_t tooth, QSizeF number, bool upper) {
    // The arch's direction at a tooth runs from one neighbour's centre to the other's; at either
    // end the tooth itself stands in for the neighbour it lacks. An empty list would make `last`
    // wrap around.
    const std::size_t last = teeth.size() - 1;
    const QPointF along = teeth[std::min(tooth + 1, last)].center() - teeth[tooth > 0 ? tooth - 1 : 0].center();
    const QRectF& own = teeth[tooth];
    // Where the arch is steep, the number goes straight to the side: left for indices 0 to 7,
    // right for 8 to 15.
    if (std::abs(along.y()) > std::abs(along.x()))
        return own.center() + QPointF((own.width() + number.width()) / 2 * (tooth <= last / 2 ? -1 : 1), 0);
    const double up = upper ? -1 : 1, reach = (own.height() + number.height()) / 2;
    // This offset is perpendicular to the arch: for a direction of (40, -20) it is (0.5, 1) times
    // the reach, turned upwards in the upper jaw.
    return own.center() + QPointF(-along.y() / along.x(), 1) * (up * reach);
}

}  // namespace

TTeethView::TTeethView(JawboneType jaw, QObject* parent) : JawChart(parent) {
    // Set in this body, where virtual calls already reach Build and Paint; from the base's
    // constructor they wouldn't.
    setJawboneType(jaw);
}

std::vector<JawChart::Place> TTeethView::Build(JawboneType jaw) {
    const bool upper = jaw == JawboneType::Maxilla;
    const QStringList names = upper ? TTeethUtil::getMaxillaTeethNames() : TTeethUtil::getMandibleTeethNames();
    std::vector<Place> places;
    std::vector<QRectF> teeth;
    for (const Spot& spot : upper ? kMaxilla : kMandible) {
        // The tooth itself, which stays when its place is free.
        QGraphicsItem* const tooth = addPixmap(IsPageLight() ? blendImageWithColor(spot.Picture, {70, 85, 102}, 110)
                                                             : blendImageWithColor(spot.Picture, {200, 212, 224}, 70));
        tooth->setPos(adjustQPointF(spot.Tooth));
        // Measured on the background picture, since the one for the status has no size yet.
        teeth.push_back(tooth->sceneBoundingRect());
        Place place;
        place.Name = names[int(places.size())];
        place.Picture = spot.Picture;
        // A free tooth's picture is too faint to be hit by its shape.
        QGraphicsPixmapItem* const picture = addPixmap({});
        picture->setShapeMode(QGraphicsPixmapItem::BoundingRectShape);
        place.Body = picture;
        place.Body->setPos(adjustQPointF(spot.Tooth));
        place.Label = AddLabel(place.Name, {});
        places.push_back(place);
    }
    for (std::size_t i = 0; i < places.size(); ++i) {
        const QRectF number = places[i].Label->boundingRect();
        // setPos moves the label's origin, so its own middle is subtracted to centre it on the
        // place.
        places[i].Label->setPos(NumberPlace(teeth, i, number.size(), upper) - number.center());
    }
    return places;
}

void TTeethView::Paint(const Place& place, ItemStatus look) {
    const ToothStyle style = getStyleForStatus(look);
    // The cast relies on Build, which stores a pixmap item as the body.
    static_cast<QGraphicsPixmapItem*>(place.Body)
        ->setPixmap(blendImageWithColor(place.Picture, style.colour, style.alpha));
    if (look == ItemStatus::Free || look == ItemStatus::FreeMarked) {
        place.Label->setDefaultTextColor(SchemeColor(&TColorScheme::TextColor));
        return;
    }
    // Colours near the page's own can't be read on it.
    QColor text = style.colour.lightness() < 110 ? style.colour.lighter(170) : style.colour;
    // Keeps hue and saturation but fixes the lightness at 80 of 255, so that pure yellow turns
    // into a dark (160, 160, 0).
    if (IsPageLight()) text.setHsl(style.colour.hslHue(), style.colour.hslSaturation(), 80);
    place.Label->setDefaultTextColor(text);
}
