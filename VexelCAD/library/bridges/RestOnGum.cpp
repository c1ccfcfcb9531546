#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/ml/parallel.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr float Step = 0.15f;

/// Heights of the gum under a pontic, on an even grid.
struct relief {
    float x0, y0, floor;
    int columns, rows;
    std::vector<float> height;

    float At(int x, int y) const {
        return height[std::clamp(y, 0, rows - 1) * columns + std::clamp(x, 0, columns - 1)];
    }
    /// As a ball of that radius would roll over it, or below it when that is negative.
    relief Offset(float distance) const {
        relief moved = *this;
        const int reach = static_cast<int>(std::abs(distance) / Step);
        const float sign = distance < 0 ? -1.f : 1.f;
        ml::alg::parallel_for(static_cast<long>(height.size()), [&](long i) {
            float best = sign * height[i] + std::abs(distance);
            for (int dy = -reach; dy <= reach; ++dy)
                for (int dx = -reach; dx <= reach; ++dx) {
                    const float rest = distance * distance - static_cast<float>(dx * dx + dy * dy) * Step * Step;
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
                    body.points.emplace_back(x0 + static_cast<float>(x) * Step, y0 + static_cast<float>(y) * Step,
                                             top ? At(x, y) : floor);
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

Result<xPolyDataPtr> RestOnGum(xPolyData* pontic, xPolyData* jaw, const vec3f& up, float distance, Job& job) {
    if (!pontic || !pontic->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no pontic.");
    if (!jaw || !jaw->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan of the jaw is empty.");
    const crowns::upright frame(up, vec3d(pontic->GetPointsCenter()));
    ml::box3f box;
    for (const vec3f& p : pontic->Points()) box.add(frame.In(p));
    constexpr float Beside = 0.5f;
    relief gum{box.min.x - Beside, box.min.y - Beside, box.min.z - 8, 0, 0, {}};
    gum.columns = static_cast<int>((box.max.x - box.min.x + 2 * Beside) / Step) + 2;
    gum.rows = static_cast<int>((box.max.y - box.min.y + 2 * Beside) / Step) + 2;
    gum.height.resize(static_cast<std::size_t>(gum.columns) * gum.rows);
    const auto tree = jaw->polygon_tree();
    const vec3d down = -ml::normalized(vec3d(up));
    const float top = box.max.z, lowest = gum.floor + 1;
    ml::alg::parallel_for(static_cast<long>(gum.height.size()), [&](long i) {
        const vec3f above(gum.x0 + static_cast<float>(i % gum.columns) * Step,
                          gum.y0 + static_cast<float>(i / gum.columns) * Step, top);
        const auto hit = tree->first_hit({vec3d(frame.Out(above)), down}, 0, top - lowest);
        gum.height[i] = hit ? top - static_cast<float>(hit.t) : lowest;
    });
    crowns::sheet below = gum.Offset(distance).Solid();
    frame.Out(below.points);
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(pontic);
    return SolidChain(std::move(copy), 2, job).Subtract("Gum", below.ToMesh().get()).KeepLargest("Pontic").Take();
}

}  // namespace bridges
