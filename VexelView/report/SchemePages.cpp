/*
 * Adds the planning scheme pages to m_pages as callbacks, so drawing happens when a page is given
 * its canvas. Each callback handles its own group of implants: it orders them by their place in
 * the occlusal picture, shares them out between a left and a right column, and draws a box with
 * the main data and an arrow for each. Places are fractions of the picture's width and height.
 */
#include "VexelView/report/TImplantReportAdvanced.h"

using namespace page;

/// The jaw seen from above, with up to four implants beside it and a line from each to its place.
void TImplantReportAdvanced::createPlanningSchemePages() {
    constexpr std::size_t onPage = 4;
    // Without the picture there is nothing for the arrows to point at, so no page is added.
    if (m_plan.views.Occlusal.isNull()) return;
    for (std::size_t first = 0; first < m_plan.implants.size(); first += onPage) {
        // The index is captured by value because the loop moves on before the page is drawn. The
        // plan is read through this at drawing time, so the report object must still exist then.
        m_pages.push_back([this, first](ReportCanvas& canvas) {
            canvas.Text({Left, Top, Width, 8}, tr("Planning scheme: Implants"),
                        {13, true, Ink, Qt::AlignLeft | Qt::AlignVCenter});
            // The returned rectangle is where the picture stands on the page; the fractions in
            // Places are scaled to it below.
            const QRectF scheme = canvas.Image({Left + 70, 38, Width - 140, Bottom - 38}, m_plan.views.Occlusal);
            // Boxes stand on the side of their implants, so that lines don't cross the picture.
            std::vector<std::size_t> sides[2];
            const std::size_t last = std::min(first + onPage, m_plan.implants.size());
            // Places is indexed like m_plan.implants, so both must have the same order and length.
            const auto& places = m_plan.views.Places;
            std::vector<std::size_t> order;
            for (std::size_t i = first; i < last; ++i) order.push_back(i);
            std::sort(order.begin(), order.end(), [&](auto a, auto b) { return places[a].x() < places[b].x(); });
            const int count = int(order.size());
            const auto onLeft = std::count_if(order.begin(), order.end(), [&](auto i) { return places[i].x() < 0.5; });
            // At most two boxes fit in a column, so implants may have to change sides. With four
            // that all lie on the left, onLeft is 4 and split becomes 2, which sends the two
            // rightmost over. With three on the right, split rises from 0 to 1.
            const int split = std::clamp(int(onLeft), std::max(0, count - 2), std::min(count, 2));
            for (int i = 0; i < count; ++i) sides[i < split ? 0 : 1].push_back(order[std::size_t(i)]);
            for (int side = 0; side < 2; ++side) {
                // Boxes follow the height of their implants, so that the arrows of a column don't
                // cross needlessly.
                std::sort(sides[side].begin(), sides[side].end(),
                          [&](auto a, auto b) { return places[a].y() < places[b].y(); });
                // A single box stands beside its implant.
                double y = 40;
                // The arrow leaves 4 below the box's top, so taking off 4 makes it level where the
                // limits allow. The limits keep a box 70 high between the title and the bottom.
                if (sides[side].size() == 1)
                    y = std::clamp(scheme.y() + places[sides[side][0]].y() * scheme.height() - 4, 40., Bottom - 70);
                for (const std::size_t i : sides[side]) {
                    const TImplantReportImplantData& implant = m_plan.implants[i];
                    const QRectF box(side == 0 ? Left : Left + Width - 64, y, 64, 70);
                    canvas.Fill(box, Shade);
                    canvas.Fill({box.x(), box.y(), box.width(), 8}, Accent);
                    canvas.Text({box.x() + 2.5, box.y(), box.width() - 5, 8},
                                implant.number + "  " + implant.otherNumber,
                                {11, true, Qt::white, Qt::AlignLeft | Qt::AlignVCenter});
                    const std::pair<QString, QString> rows[] = {{tr("Manufacturer: "), implant.manufacturer},
                                                                {tr("Model: "), implant.model},
                                                                {tr("Size: "), implant.size},
                                                                {tr("Abutment: "), implant.abutmentModel},
                                                                {tr("Sleeve: "), implant.sleeve}};
                    // Five rows 11.5 apart start at 11, so the last one begins at 57 and ends at
                    // 67, within the box's 70.
                    double line = box.y() + 11;
                    for (const auto& [label, value] : rows) {
                        canvas.Text({box.x() + 2.5, line, 22, 10}, label, {8, false, Quiet});
                        canvas.Text({box.x() + 24.5, line, box.width() - 27, 10}, value, {8.5, false, Ink});
                        line += 11.5;
                    }
                    const QPointF target(scheme.x() + places[i].x() * scheme.width(),
                                         scheme.y() + places[i].y() * scheme.height());
                    QPainterPath arrow;
                    arrow.moveTo(side == 0 ? box.right() : box.left(), box.y() + 4);
                    arrow.lineTo(target);
                    arrow.addEllipse(target, 1.6, 1.6);
                    canvas.Path(arrow, Accent, 0.35);
                    // The box's height of 70 and a gap of 8: the second box runs from 118 to 188.
                    y += 78;
                }
            }
        });
    }
}
