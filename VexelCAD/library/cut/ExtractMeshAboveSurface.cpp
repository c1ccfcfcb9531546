/*
 * Gives each mesh point a signed distance to the surface and cuts the mesh at `offset`. The
 * nearest triangle gives the size, and a ray along `direction` gives the sign: an odd number of
 * crossings means under, hence negative. Over a flat surface at z = 0, seen along +z, points at z
 * = -2 and 3 get -2 and 3, so an offset of 1 keeps only the second and -3 keeps both.
 */
#include "VexelCAD/library/cut/ExtractMeshAboveSurface.h"

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

/// Whether the ray crosses the surface an odd number of times. A ray that hits an edge or a corner can't be counted, so
/// its neighbours are asked instead.
bool IsUnder(const ml::rtree::triangles& tree, const ml::vec3d& from, const ml::vec3d& direction) {
    const ml::vec3d d = normalized(direction);
    // Takes an axis well away from `d`, since the cross product of parallel vectors is zero. For d
    // = (1, 0, 0) that is the y axis.
    const ml::vec3d side = normalized(cross(d, std::abs(d.x) < 0.7 ? ml::vec3d(1, 0, 0) : ml::vec3d(0, 1, 0)));
    const ml::vec3d other = cross(d, side);
    std::size_t crossings = 0;
    for (int attempt = 0; attempt < 8; ++attempt) {
        // The first ray starts at the point itself, the later ones on a widening spiral around it,
        // at most 7e-5 away.
        const double shift = 1e-5 * attempt;
        const auto hits = tree.hits({from + shift * (std::cos(attempt) * side + std::sin(attempt) * other), d});
        crossings = hits.size();
        // A ray without hits passes as well and counts as zero crossings. If all eight rays touch
        // an edge or corner, the last count decides.
        if (std::all_of(hits.begin(), hits.end(),
                        [](const auto& hit) { return hit.where == ml::geom::feature::inside; }))
            break;
    }
    return crossings % 2 == 1;
}

}  // namespace

Status ExtractMeshAboveSurface(xPolyData* mesh, xPolyData* surface, xPolyData* output, const float* direction,
                               bool keepBelow, float offset) {
    for (xPolyData* input : {mesh, surface})
        if (Status usable = ml::cut::check(input); !usable) return usable;
    const auto tree = surface->polygon_tree();
    const auto points = mesh->Points();
    std::vector<float> heights(points.size());
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            const float distance = std::sqrt(tree->closest(points[i]).distance2);
            heights[i] = IsUnder(*tree, ml::vec3d(points[i]), ml::vec3d(direction)) ? -distance : distance;
        },
        64);
    using ml::csg::classification;
    return ml::cut::cut(mesh, std::span<const float>(heights), offset,
                        keepBelow ? classification::below : classification::above, output, nullptr, true);
}

}  // namespace xMeshLibrary
