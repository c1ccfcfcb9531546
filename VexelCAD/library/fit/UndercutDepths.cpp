/*
 * Finds the points that can't leave the surface along their way out, and measures how far each is
 * from the rim of its area. A ray from each point tells whether it is hidden, and neighbours of
 * the same kind are joined into areas. Upright lines through the rim of each hidden area then go
 * into a search tree, and the distance to the nearest is the depth. After a cancel during the rays
 * all depths are 0.
 */
#include "VexelCAD/library/fit/UndercutDepths.h"

#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3d;
using ml::vec3f;

std::vector<float> xMeshLibrary::UndercutDepths(xPolyData* mesh, const vec3d& out,
                                                std::span<const unsigned char> inside, float lift, Job& job) {
    constexpr std::size_t LeastBorder = 16;  // smaller areas are roughness
    const auto points = mesh->Points();
    const auto tree = mesh->polygon_tree();
    const auto count = static_cast<long>(points.size());
    const bool hasInside = inside.size() == points.size();
    const auto hits = [&](const vec3f& p, const vec3d& way) {
        return bool(tree->first_hit({vec3d(p) + way * static_cast<double>(lift), way}));
    };
    // Bytes rather than bool, since threads write neighbouring entries at once and
    // std::vector<bool> packs those into shared bytes.
    std::vector<unsigned char> hidden(points.size());
    ml::alg::parallel_for(count, [&](long i) {
        if (!job.IsCancelled()) hidden[i] = hits(points[i], hasInside && inside[i] ? -out : out);
    });
    std::vector<float> depths(points.size());
    if (job.IsCancelled()) return depths;

    const auto next = mesh->point_point_connectivity();
    std::vector<int> areas(points.size());
    const int most = ml::graph::find_connected_components(std::span(areas), [&](int id, auto&& push) {
        for (const int other : (*next)[id])
            if (hidden[other] == hidden[id]) push(other);
    });
    // An area ends where the way out is free. What lies behind an upright there is as deep as it is far from that.
    const ml::frame frame = ml::frame::upright({}, out);
    // Heights are measured along `out`; the range starts from 0, so it may be longer than the mesh
    // but never shorter.
    double low = 0, high = 0;
    for (const vec3f& p : points) low = std::min(low, frame.In(p).z), high = std::max(high, frame.In(p).z);
    struct uprights {
        std::vector<vec3f> points;
        std::vector<std::array<int, 2>> ends;
        ml::rtree::segments tree;
    };
    std::vector<uprights> borders(most);
    for (long i = 0; i < count; ++i) {
        const auto around = (*next)[static_cast<int>(i)];
        if (!hidden[i] || std::ranges::all_of(around, [&](int other) { return hidden[other] != 0; })) continue;
        uprights& border = borders[areas[i]];
        const vec3d p = frame.In(points[i]);
        // If the opposite way is free too, the upright runs over the whole height; otherwise only
        // from the rim point towards its way out. On a ball of radius 10 the uprights stand around
        // the equator, and a point at (6, 0, -8) is 4 deep.
        const bool upwards = !(hasInside && inside[i]), through = !hits(points[i], upwards ? -out : out);
        const int first = static_cast<int>(border.points.size());
        border.points.emplace_back(vec3d(p.x, p.y, through || !upwards ? low : p.z));
        border.points.emplace_back(vec3d(p.x, p.y, through || upwards ? high : p.z));
        border.ends.push_back({first, first + 1});
    }
    // Areas with a shorter rim, or with none at all, keep an empty tree and so a depth of 0.
    for (uprights& border : borders)
        if (border.ends.size() >= LeastBorder) border.tree = {border.points, border.ends};
    ml::alg::parallel_for(count, [&](long i) {
        const ml::rtree::segments& border = borders[areas[i]].tree;
        if (hidden[i] && !border.empty()) depths[i] = std::sqrt(border.closest(vec3f(frame.In(points[i]))).distance2);
    });
    return depths;
}
