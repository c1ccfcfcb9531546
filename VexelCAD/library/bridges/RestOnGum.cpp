/*
 * Cuts the underside of a pontic to the shape of the gum. Rays cast down onto the jaw fill an even
 * grid of heights, a ball rolled over the grid raises or lowers it, and the result is closed into
 * a solid that reaches below the pontic. RestOnGum subtracts that solid from a copy of the pontic
 * and keeps the largest piece. The grid lives in a local frame of its own, and its corners are
 * turned back to the jaw's coordinates only when the solid is built.
 */
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/relief.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

/// Heights of a surface under a body, on an even grid.
struct relief {
    float step, x0, y0, floor;
    int columns, rows;
    std::vector<float> height;

    // Places beyond the border take the height of the nearest one on it, so Offset may look past
    // the edge.
    float At(int x, int y) const {
        return height[std::clamp(y, 0, rows - 1) * columns + std::clamp(x, 0, columns - 1)];
    }
    /// As a ball of that radius would roll over it, or below it when that is negative.
    relief Offset(float distance) const {
        relief moved = *this;
        const int reach = static_cast<int>(std::abs(distance) / step);
        // Lowering is raising upside down: the heights change sign, the maximum is taken, and the
        // sign is turned back.
        const float sign = distance < 0 ? -1.f : 1.f;
        // Each place reads the old heights and writes only its own new one, so the order of the
        // threads doesn't matter.
        ml::alg::parallel_for(static_cast<long>(height.size()), [&](long i) {
            float best = sign * height[i] + std::abs(distance);
            for (int dy = -reach; dy <= reach; ++dy)
                for (int dx = -reach; dx <= reach; ++dx) {
                    // Square of the ball's height at that offset. With distance 0.3 and step 0.15
                    // a direct neighbour leaves 0.09 - 0.0225 = 0.0675, so this place rises to at
                    // least that neighbour's height plus 0.26.
                    const float rest = distance * distance - static_cast<float>(dx * dx + dy * dy) * step * step;
                    const int x = static_cast<int>(i) % columns + dx, y = static_cast<int>(i) / columns + dy;
                    if (rest >= 0) best = std::max(best, sign * At(x, y) + std::sqrt(rest));
                }
            moved.height[i] = sign * best;
        });
        return moved;
    }
    /// All that lies below.
    crowns::sheet Solid() const {
        crowns::sheet body;
        for (const bool top : {true, false})
            for (int y = 0; y < rows; ++y)
                for (int x = 0; x < columns; ++x)
                    body.points.emplace_back(x0 + static_cast<float>(x) * step, y0 + static_cast<float>(y) * step,
                                             top ? At(x, y) : floor);
        // The floor's points follow the upper ones in the same order, so `below + i` lies straight
        // under `i`. The quads below rely on this, and turn so that all of them face outwards.
        const int below = rows * columns;
        const auto quad = [&](int a, int b, int c, int d) {
            body.triangles.push_back({a, b, c});
            body.triangles.push_back({a, c, d});
        };
        for (int y = 0; y + 1 < rows; ++y)
            for (int x = 0; x + 1 < columns; ++x) {
                const int i = y * columns + x;
                quad(i, i + 1, i + columns + 1, i + columns);
                quad(below + i, below + i + columns, below + i + columns + 1, below + i + 1);
            }
        for (int x = 0; x + 1 < columns; ++x) {
            const int last = (rows - 1) * columns + x;
            quad(x + 1, x, below + x, below + x + 1);
            quad(last, last + 1, below + last + 1, below + last);
        }
        for (int y = 0; y + 1 < rows; ++y) {
            const int i = y * columns, last = i + columns - 1;
            quad(i, i + columns, below + i + columns, below + i);
            quad(last + columns, last, below + last, below + last + columns);
        }
        return body;
    }
};

}  // namespace

xPolyDataPtr MakeGround(xPolyData* body, xPolyData* surface, const Ground& how) {
    const crowns::upright frame(how.up, vec3d(body->GetPointsCenter()));
    ml::box3f box;
    for (const vec3f& p : body->Points()) box.add(frame.In(p));
    constexpr float Beside = 0.5f, Above = 10, Below = 8, Spared = 0.15f;
    relief ground{how.step, box.min.x - Beside, box.min.y - Beside, box.min.z - Below, 0, 0, {}};
    // One more for the part cut off by the cast and one for the far end: 9.2 across at a step of
    // 0.15 gives 61 + 2 columns, the last at 9.3.
    ground.columns = static_cast<int>((box.max.x - box.min.x + 2 * Beside) / how.step) + 2;
    ground.rows = static_cast<int>((box.max.y - box.min.y + 2 * Beside) / how.step) + 2;
    ground.height.resize(static_cast<std::size_t>(ground.columns) * ground.rows);
    const auto tree = surface->polygon_tree();
    const vec3d down = -ml::normalized(vec3d(how.up));
    // Where a ray finds nothing the ground stays 1 above the floor, so lowering it by less than
    // that keeps the solid from turning inside out.
    const float top = box.max.z + Above, lowest = ground.floor + 1;
    const auto place = [&](long i) {
        return vec3f(ground.x0 + static_cast<float>(i % ground.columns) * how.step,
                     ground.y0 + static_cast<float>(i / ground.columns) * how.step, top);
    };
    ml::alg::parallel_for(static_cast<long>(ground.height.size()), [&](long i) {
        const auto hit = tree->first_hit({vec3d(frame.Out(place(i))), down}, 0, top - lowest);
        ground.height[i] = hit ? top - static_cast<float>(hit.t) : lowest;
    });
    relief moved = ground.Offset(how.distance);
    if (!how.spared.empty()) {
        std::vector<vec3f> curve(how.spared.begin(), how.spared.end());
        frame.In(curve);
        // This comes after Offset, or the ball would carry heights across the edge of the spared
        // area.
        ml::alg::parallel_for(static_cast<long>(moved.height.size()), [&](long i) {
            if (ml::geom::room_inside(curve, place(i)) > -Spared) moved.height[i] = lowest;
        });
    }
    crowns::sheet behind = moved.Solid();
    frame.Out(behind.points);
    return behind.ToMesh();
}

Result<xPolyDataPtr> RestOnGum(xPolyData* pontic, xPolyData* jaw, const vec3f& up, float distance, Job& job) {
    if (!pontic || !pontic->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no pontic.");
    if (!jaw || !jaw->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan of the jaw is empty.");
    const xPolyDataPtr gum = MakeGround(pontic, jaw, {.up = up, .distance = distance});
    // The chain takes over the mesh it works on, so it gets a copy and the caller keeps the
    // pontic.
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(pontic);
    return SolidChain(std::move(copy), 2, job).Subtract("Gum", gum.get()).KeepLargest("Pontic").Take();
}

}  // namespace bridges
