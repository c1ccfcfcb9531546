/*
 * Turns the cut of a surface into connected lines and paints them over a slice. Cut gets a signed
 * value for each point, finds the edges where the sign changes and links these crossings through
 * the triangles into open lines or rings. Paint places the stored lines with Pose and Scale at
 * each call, so moving the body along its own cut needs no new lines.
 */
#include "VexelView/items/ItemOutline.h"

#include <QPainter>
#include <unordered_map>

#include "VexelView/views/xViewWidgetBase.h"

using ml::vec3d;
using ml::vec3f;

void ItemOutline::Cut(std::span<const vec3f> corners, std::span<const ml::triangle_ids> triangles,
                      const std::vector<float>& side) {
    m_lines.clear();
    // Each edge that changes sides gives a point, and each triangle joins two of them.
    struct Crossing {
        vec3f At;
        int Next[2] = {-1, -1};
        bool Used = false;
    };
    std::vector<Crossing> crossings;
    std::unordered_map<long long, int> byEdge;
    for (const ml::triangle_ids& ids : triangles) {
        // Zero counts with the negative side, so each point has exactly one side. A triangle that
        // isn't skipped then has exactly two edges that cross, which fill both entries of `ends`.
        const bool a = side[ids[0]] > 0, b = side[ids[1]] > 0, c = side[ids[2]] > 0;
        if (a == b && b == c) continue;
        int ends[2], count = 0;
        for (int k = 0; k < 3; ++k) {
            const long long p = std::min(ids[k], ids[(k + 1) % 3]), q = std::max(ids[k], ids[(k + 1) % 3]);
            if ((side[p] > 0) == (side[q] > 0)) continue;
            // The smaller id goes in the upper 32 bits and the larger in the lower. Both triangles
            // at an edge thus find the same crossing, whichever way they run along it.
            const auto [found, fresh] = byEdge.try_emplace(p << 32 | q, int(crossings.size()));
            if (fresh) {
                // Linear between the two values: 1 at p and -3 at q put the point a quarter of the
                // way to q. The divisor can't be 0, as only one of the two is positive.
                crossings.push_back({corners[p] + (corners[q] - corners[p]) * (side[p] / (side[p] - side[q]))});
            }
            ends[count++] = found->second;
        }
        for (int k = 0; k < 2; ++k) {
            int(&next)[2] = crossings[ends[k]].Next;
            // The first link goes into slot 0 and the next into slot 1. A crossing with slot 1
            // still at -1 is therefore the end of a line.
            next[next[0] >= 0] = ends[1 - k];
        }
    }
    // Follows unused crossings until none is left. The returned pointer holds only until the next
    // trace, which may move the lines in memory.
    const auto trace = [&](Crossing* at) {
        std::vector<vec3d>& line = m_lines.emplace_back();
        while (at) {
            at->Used = true;
            line.emplace_back(at->At);
            Crossing* next = nullptr;
            for (const int id : at->Next) {
                if (id >= 0 && !crossings[id].Used) next = &crossings[id];
            }
            at = next;
        }
        return &line;
    };
    // A mesh with holes gives lines with ends, which are traced from there.
    for (Crossing& start : crossings) {
        if (!start.Used && start.Next[1] < 0) trace(&start);
    }
    // The open lines are used up by now, so what remains are rings. Repeating the first point
    // closes them.
    for (Crossing& start : crossings) {
        if (start.Used) continue;
        std::vector<vec3d>* const line = trace(&start);
        line->push_back(line->front());
    }
}

void ItemOutline::Paint(QPainter& painter, int height) const {
    if (!Visible || m_lines.empty()) return;
    // Slices are seen in parallel, so four points tell how all of them fall on the screen.
    const double step = 100;
    const auto on = [&](const VolumeVector& local) {
        const DisplayPoint p = m_view.SceneToDisplay(Pose.Position + Pose.ToVolume(local) * Scale);
        // The view counts y from the bottom and the painter from the top.
        return QPointF(p.v[0], height - p.v[1]);
    };
    const QPointF origin = on({}), x = (on({{step, 0, 0}}) - origin) / step, y = (on({{0, step, 0}}) - origin) / step,
                  z = (on({{0, 0, step}}) - origin) / step;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(Color, Width * xViewWidgetParams::sPixelRatio, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    QPolygonF shown;
    for (const std::vector<vec3d>& line : m_lines) {
        shown.clear();
        for (const vec3d& p : line) {
            const QPointF at = origin + x * p.x + y * p.y + z * p.z;
            const bool last = &p == &line.back();
            // Drops points within a pixel of the last one kept, not of their neighbour: at 0.4,
            // 0.8 and 1.2 pixels only the third stays. The last point is kept so that rings close.
            if (shown.isEmpty() || last || (at - shown.back()).manhattanLength() > 1) shown << at;
        }
        painter.drawPolyline(shown);
    }
}
