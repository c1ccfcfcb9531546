/*
 * Finds where the prepared surface would catch the inside on its way off. The inside is lifted
 * along `way` in small steps, its signed distances are measured at each, and the deepest point
 * with some of that surface above it is kept. A cancelled job returns the worst found so far.
 */
#include <vtkMatrix4x4.h>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

Obstacle FindObstacle(xPolyData* inside, xPolyData* prepared, const vec3f& way, Job& job) {
    constexpr float Step = 0.3f, Edge = 0.5f, Reach = 1;
    const auto points = inside->Points();
    // At the margin itself the two lie on each other.
    std::vector<std::pair<int, int>> rim;
    xMeshLibrary::BoundaryEdges(prepared, rim);
    const auto stump = prepared->Points();
    std::vector<vec3f> margin;
    for (const auto& [a, b] : rim) margin.push_back(stump[a]);
    // Bytes, as threads write neighbouring entries at once, which the packed bits of a
    // vector<bool> don't allow.
    std::vector<unsigned char> counts(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        counts[i] =
            std::ranges::none_of(margin, [&](const vec3f& p) { return ml::length2(p - points[i]) < Edge * Edge; });
    });
    // If no point counts, high stays below low and nothing is lifted.
    float low = 1e9f, high = -1e9f;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (counts[i]) low = std::min(low, dot(points[i], way)), high = std::max(high, dot(points[i], way));

    // Beyond the margin nearest places don't tell before from behind. What the tooth holds has some of it above.
    const auto tree = prepared->polygon_tree();
    const double above = 2 * prepared->GetLength();
    const auto isHeld = [&](const vec3f& p) { return bool(tree->first_hit({vec3d(p), vec3d(way)}, 0, above)); };
    const xMeshLibrary::xMeshContacts contacts(prepared);
    const vtkNew<vtkMatrix4x4> place;
    Obstacle worst;
    // `way` needs length 1 for lifts to be true distances. A height of 1 is tried at 0.3, 0.6 and
    // 0.9.
    for (float lift = Step; lift < high - low && !job.IsCancelled(); lift += Step) {
        for (int i = 0; i < 3; ++i) place->SetElement(i, 3, way[i] * lift);
        const std::vector<float> distances = contacts.Measure(inside, place, Reach, true);
        // The costlier ray comes last, for new worst points only; the place kept is the unlifted
        // one.
        for (std::size_t i = 0; i < distances.size(); ++i)
            if (counts[i] && -distances[i] > worst.depth && isHeld(points[i] + way * lift))
                worst = {-distances[i], points[i]};
    }
    return worst;
}

}  // namespace crowns
