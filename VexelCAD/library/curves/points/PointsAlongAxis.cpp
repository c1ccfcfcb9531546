/*
 * Splits points by the sign of their offset along the axis and sorts both lists by the size of
 * that offset.
 */
#include "VexelCAD/library/curves/points/PointsAlongAxis.h"

#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {

void OrderedIdsOfPointsAlongOriginAndAxis(const std::variant<double*, float*>& origin,
                                          const std::variant<double*, float*>& axis, vtkPoints* points,
                                          std::vector<std::pair<long long, float>>& behind,
                                          std::vector<std::pair<long long, float>>& ahead) {
    const auto all = ml::vtk::range::points(points);
    const auto read = [](const auto* p) { return ml::vec3d(p); };
    const ml::vec3d o = std::visit(read, origin), unit = normalized(std::visit(read, axis));
    for (std::size_t i = 0; i < all.size(); ++i) {
        // The axis has unit length here, so the offset is a true distance: with axis (0, 0, 2) and
        // an origin at z = 1, a point at z = 4 gets 3.
        const float offset = static_cast<float>(dot(ml::vec3d(all[i]) - o, unit));
        (offset > 0 ? ahead : behind).emplace_back(i, offset);
    }
    const auto nearer = [](const auto& a, const auto& b) {
        const float x = std::abs(a.second), y = std::abs(b.second);
        // Equal distances fall back on the id, because std::sort doesn't keep the order of equal
        // elements.
        return x != y ? x < y : a.first < b.first;
    };
    std::sort(ahead.begin(), ahead.end(), nearer);
    std::sort(behind.begin(), behind.end(), nearer);
}

}  // namespace xMeshLibrary
