/*
 * Fills an outline row by row: it collects where the edges cross a row, sorts the crossings and
 * visits the columns between each pair.
 */
#pragma once

#include <QPolygonF>
#include <algorithm>
#include <cmath>
#include <vector>

/// Calls `visit` for every pixel inside the outline, by the odd-even rule.
template <class Visit>
void ForEachInside(const QPolygonF& outline, const Visit& visit) {
    const QRectF box = outline.boundingRect();
    std::vector<double> crossings;
    for (int row = int(std::ceil(box.top())); row <= box.bottom(); ++row) {
        crossings.clear();
        for (int i = 0; i < outline.size(); ++i) {
            const QPointF &a = outline[i], &b = outline[(i + 1) % outline.size()];
            // Counting an end on the row as above it skips level edges and counts a shared corner
            // once.
            if ((a.y() <= row) == (b.y() <= row)) continue;
            crossings.push_back(a.x() + (row - a.y()) / (b.y() - a.y()) * (b.x() - a.x()));
        }
        std::sort(crossings.begin(), crossings.end());
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
            // Crossings at 2 and 5 visit 2, 3 and 4.
            for (int column = int(std::ceil(crossings[i])); column < crossings[i + 1]; ++column) visit(column, row);
        }
    }
}
