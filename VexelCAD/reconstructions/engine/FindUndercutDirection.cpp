/*
 * Picks, from the axes of the points' oriented bounding box, the one nearest to upright, and bends
 * it back to 30 degrees if it leans further.
 */
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"

#include <vtkOBBTree.h>

#include <cmath>
#include <numbers>

using ml::vec3d;

vec3d FindUndercutDirection(xPolyData& mesh, bool upper) {
    constexpr double most = std::numbers::pi / 6;
    const vec3d up(0, 0, upper ? -1 : 1);
    if (!mesh.GetPoints() || mesh.GetNumberOfPoints() < 3) return up;
    vec3d corner, longest, middle, shortest, sizes;
    vtkNew<vtkOBBTree> box;
    box->ComputeOBB(mesh.GetPoints(), corner.data(), longest.data(), middle.data(), shortest.data(), sizes.data());
    vec3d best;
    for (const vec3d& side : {shortest, middle, longest}) {
        if (length(side) == 0) continue;
        // An axis has no sign of its own, so each is first flipped to point off the jaw.
        const vec3d axis = normalized(side) * (dot(side, up) < 0 ? -1. : 1.);
        if (dot(axis, up) > dot(best, up)) best = axis;
    }
    if (dot(best, up) >= std::cos(most)) return best;
    const vec3d aside = best - up * dot(best, up);
    // Keeps the direction of the lean: 50 degrees become 30, as 0.87 `up` plus 0.5 sideways.
    return length(aside) == 0 ? up : up * std::cos(most) + normalized(aside) * std::sin(most);
}
