/*
 * Pushes overlapping panels apart in repeated rounds. In each round a panel is brought inside the
 * view, separated from the panels after it in the list, and then moved off the anchors, its own
 * included. The rounds end when nothing moves noticeably or after the limit, and a last pass puts
 * the view's edges above the other aims.
 */
#include "foundation/widgets/PanelPlaces.h"

#include <QRectF>
#include <algorithm>
#include <cmath>

static constexpr double Spacing = 20, Clearance = 20, Margin = 5;
static constexpr int Rounds = 20;

QRectF PanelPlace::Area() const {
    return {Anchor + Offset, Size};
}

/// The shortest way along the line from `from` to `centre` that takes a box of this size off `from`.
static QPointF Away(QPointF centre, QPointF from, double width, double height) {
    const QPointF way = centre - from;
    // These are the overlaps on each axis; with none on either one, the boxes are already apart.
    const double x = width - std::abs(way.x()), y = height - std::abs(way.y());
    if (x <= 0 || y <= 0) return {};
    const double length = std::hypot(way.x(), way.y());
    // With both centres in the same place there is no direction, so down is chosen.
    const QPointF along = length > 1e-6 ? way / length : QPointF(0, 1);
    const auto steps = [](double missing, double part) { return part != 0 ? missing / std::abs(part) : HUGE_VAL; };
    // Clearing one axis is enough, so the shorter step wins. For a way of (30, 40) and a box of
    // 100 x 60, 70 and 20 are missing; the steps are 116.7 and 25, which gives (15, 20) and a
    // vertical distance of 60.
    return along * std::min(steps(x, along.x()), steps(y, along.y()));
}

void SpreadPanels(std::vector<PanelPlace>& panels, QSizeF view) {
    bool moved = true;
    const auto move = [&](PanelPlace& panel, QPointF by) {
        // Tiny shifts don't count as movement, or rounding could keep the rounds going.
        if (panel.Fixed || by.manhattanLength() < 0.01) return;
        panel.Offset += by;
        moved = true;
    };
    const auto inside = [&](const PanelPlace& panel) {
        const auto missing = [](double low, double size, double room) {
            // In a room of 300, a panel 100 wide at 250 goes back by 55 to 195. If it is too
            // large, Margin wins and its upper left part stays in view.
            return std::max(Margin, std::min(low, room - Margin - size)) - low;
        };
        const QRectF area = panel.Area();
        return QPointF(missing(area.x(), area.width(), view.width()), missing(area.y(), area.height(), view.height()));
    };
    for (int round = 0; round < Rounds && std::exchange(moved, false); ++round) {
        for (std::size_t i = 0; i < panels.size(); ++i) {
            PanelPlace& a = panels[i];
            move(a, inside(a));
            for (std::size_t k = i + 1; k < panels.size(); ++k) {
                PanelPlace& b = panels[k];
                const QPointF apart =
                    Away(a.Area().center(), b.Area().center(), (a.Size.width() + b.Size.width()) / 2 + Spacing,
                         (a.Size.height() + b.Size.height()) / 2 + Spacing);
                // Two free panels share the way. Beside a fixed one, the free panel covers half of
                // what is missing and leaves the rest to later rounds.
                move(a, apart / 2);
                move(b, -apart / 2);
            }
            for (const PanelPlace& other : panels) {
                const QRectF here = a.Area();
                // Beside a corner there is room enough already.
                const double x = std::max({here.left() - other.Anchor.x(), other.Anchor.x() - here.right(), 0.});
                const double y = std::max({here.top() - other.Anchor.y(), other.Anchor.y() - here.bottom(), 0.});
                // An anchor 15 to the left and 15 above is 21.2 away and passes, though it is
                // within 20 on each axis.
                if (std::hypot(x, y) >= Clearance) continue;
                move(a, Away(here.center(), other.Anchor, here.width() / 2 + Clearance, here.height() / 2 + Clearance));
            }
        }
    }
    // Where there is too little room, they may cover something, but can be read.
    for (PanelPlace& panel : panels) panel.Offset += inside(panel);
}
