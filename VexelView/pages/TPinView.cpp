/*
 * Draws nine lettered pins on the picture of a jaw. Build() sets up the picture, circles and
 * letters for one jaw and returns them as places; Paint() then only recolours a place by its
 * status.
 */
#include "VexelView/pages/TPinView.h"

#include <QGraphicsEllipseItem>

#include "foundation/widgets/ScreenScale.h"

namespace {

struct Slot {
    char Letter;
    QPointF Upper, Lower;
};

// Unscaled corners of the circles, from left to right with A in the middle. The upper arch has A
// at the top (y 19), the lower one at the bottom (y 143).
const Slot kSlots[] = {
    {'I', {6, 101}, {13, 73}},    {'G', {20, 69}, {31, 99}},    {'E', {43, 44}, {52, 122}},
    {'C', {74, 25}, {81, 138}},   {'A', {112, 19}, {111, 143}}, {'B', {150, 25}, {142, 138}},
    {'D', {181, 43}, {171, 123}}, {'F', {204, 70}, {191, 100}}, {'H', {218, 101}, {209, 73}},
};

struct PinStyle {
    QColor Fill, Letter;
};
PinStyle getStyleForStatusPin(ItemStatus status) {
    const QColor blue(41, 110, 179);
    switch (status) {
        case ItemStatus::Free:
            return {Qt::white, blue};
        case ItemStatus::Used:
            return {{210, 255, 162}, blue};
        case ItemStatus::UsedSelected:
            return {{111, 215, 0}, Qt::white};
        case ItemStatus::Collision:
            return {{233, 200, 200}, blue};
        case ItemStatus::CollisionSelected:
            return {{199, 2, 2}, Qt::white};
        default:
            return {Qt::black, {}};
    }
}

}  // namespace

TPinView::TPinView(JawboneType jaw, QObject* parent) : JawChart(parent) {
    setJawboneType(jaw);
}

std::vector<JawChart::Place> TPinView::Build(JawboneType jaw) {
    const bool upper = jaw == JawboneType::Maxilla;
    addPixmap(blendImageWithColor(upper ? "maxilla" : "mandible", {200, 212, 224}, 110));
    std::vector<Place> places;
    const double size = adjustWidth(25);
    for (const Slot& slot : kSlots) {
        Place place;
        place.Name = QString("Pin ") + slot.Letter;
        // Drawn from its own origin, so that setPos() places the top left corner.
        place.Body = addEllipse(0, 0, size, size, Qt::NoPen);
        place.Body->setPos(adjustQPointF(upper ? slot.Upper : slot.Lower));
        place.Label = AddLabel(QChar(slot.Letter), {});
        // Puts centre on centre: a circle from 6 to 31 has its centre at 18.5, so a letter 15 wide
        // starts at 11.
        place.Label->setPos(place.Body->sceneBoundingRect().center() - place.Label->boundingRect().center());
        places.push_back(place);
    }
    return places;
}

void TPinView::Paint(const Place& place, ItemStatus look) {
    const PinStyle style = getStyleForStatusPin(look);
    // Holds because Build() makes each Body with addEllipse().
    static_cast<QGraphicsEllipseItem*>(place.Body)->setBrush(style.Fill);
    place.Label->setDefaultTextColor(style.Letter);
}
