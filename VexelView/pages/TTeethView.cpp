#include "VexelView/pages/TTeethView.h"

#include <QGraphicsPixmapItem>

#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/TeethLook.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

struct Spot {
    const char* Picture;
    QPointF Tooth, Label;
};

// From the patient's right to the left.
const Spot kMaxilla[] = {
    {"18_m", {7, 176}, {-23, 179}},   {"17_m", {12, 146}, {-18, 146}},  {"16_m", {18, 113}, {-10, 112}},
    {"15_m", {31, 90}, {1, 78}},      {"14_m", {42, 69}, {17, 56}},     {"13_m", {57, 46}, {35, 33}},
    {"12_m", {74, 32}, {61, 13}},     {"11_m", {95, 24}, {96, 0}},      {"21_m", {124, 24}, {129, 0}},
    {"22_m", {149, 32}, {160, 10}},   {"23_m", {160, 46}, {187, 30}},   {"24_m", {171, 69}, {208, 58}},
    {"25_m", {181, 90}, {220, 80}},   {"26_m", {185, 113}, {232, 107}}, {"27_m", {195, 146}, {242, 141}},
    {"28_m", {206, 176}, {246, 174}},
};
const Spot kMandible[] = {
    {"48_m", {10, 13}, {-16, 21}},    {"47_m", {17, 43}, {-11, 56}},    {"46_m", {25, 74}, {0, 97}},
    {"45_m", {43, 108}, {16, 129}},   {"44_m", {54, 130}, {33, 152}},   {"43_m", {70, 152}, {52, 176}},
    {"42_m", {86, 164}, {76, 190}},   {"41_m", {105, 170}, {101, 194}}, {"31_m", {124, 170}, {126, 194}},
    {"32_m", {141, 164}, {152, 189}}, {"33_m", {152, 152}, {174, 176}}, {"34_m", {164, 130}, {193, 153}},
    {"35_m", {175, 108}, {206, 129}}, {"36_m", {184, 74}, {222, 102}},  {"37_m", {197, 43}, {234, 59}},
    {"38_m", {204, 13}, {242, 22}},
};

}  // namespace

TTeethView::TTeethView(JawboneType jaw, QObject* parent) : JawChart(parent) {
    setJawboneType(jaw);
}

std::vector<JawChart::Place> TTeethView::Build(JawboneType jaw) {
    const bool upper = jaw == JawboneType::Maxilla;
    const QStringList names = upper ? TTeethUtil::getMaxillaTeethNames() : TTeethUtil::getMandibleTeethNames();
    std::vector<Place> places;
    for (const Spot& spot : upper ? kMaxilla : kMandible) {
        // The tooth itself, which stays when its place is free.
        addPixmap(IsPageLight() ? blendImageWithColor(spot.Picture, {70, 85, 102}, 110)
                                : blendImageWithColor(spot.Picture, {200, 212, 224}, 70))
            ->setPos(adjustQPointF(spot.Tooth));
        Place place;
        place.Name = names[int(places.size())];
        place.Picture = spot.Picture;
        // A free tooth's picture is too faint to be hit by its shape.
        QGraphicsPixmapItem* const picture = addPixmap({});
        picture->setShapeMode(QGraphicsPixmapItem::BoundingRectShape);
        place.Body = picture;
        place.Body->setPos(adjustQPointF(spot.Tooth));
        place.Label = AddLabel(place.Name, adjustQPointF(spot.Label));
        places.push_back(place);
    }
    return places;
}

void TTeethView::Paint(const Place& place, ItemStatus look) {
    const ToothStyle style = getStyleForStatus(look);
    static_cast<QGraphicsPixmapItem*>(place.Body)
        ->setPixmap(blendImageWithColor(place.Picture, style.colour, style.alpha));
    if (look == ItemStatus::Free || look == ItemStatus::FreeMarked) {
        place.Label->setDefaultTextColor(SchemeColor(&TColorScheme::TextColor));
        return;
    }
    // Colours near the page's own can't be read on it.
    QColor text = style.colour.lightness() < 110 ? style.colour.lighter(170) : style.colour;
    if (IsPageLight()) text.setHsl(style.colour.hslHue(), style.colour.hslSaturation(), 80);
    place.Label->setDefaultTextColor(text);
}
