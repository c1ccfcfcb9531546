/*
 * Tells whether two jaw scans lie as in a bite, and moves one jaw there by way of a third scan.
 * IsBite weighs the mean direction and middle of each scan before it counts upper points near
 * lower ones. FindBite matches the third scan to both jaws and joins the two moves.
 */
#include "VexelCAD/library/matching/BiteMatch.h"

#include <vtkMatrix4x4.h>

#include <algorithm>

#include "VexelCAD/library/ml/rtree.h"

namespace ml::matching {

namespace {

struct Side {
    vec3d Facing;  ///< of length 1 for a flat surface
    vec3d Middle;

    explicit Side(const Scan& scan) {
        double area = 0;
        for (const triangle_ids& ids : scan.Triangles) {
            const vec3d a(scan.Points[ids[0]]), b(scan.Points[ids[1]]), c(scan.Points[ids[2]]);
            const vec3d part = cross(b - a, c - a);
            Facing += part;
            Middle += (a + b + c) * (length(part) / 3);
            area += length(part);
        }
        if (area > 0) Facing = Facing / area, Middle = Middle / area;
    }
};

}  // namespace

bool IsBite(const Scan& upper, const Scan& lower) {
    const Side above(upper), below(lower);
    if (length(above.Facing) < 0.1 || length(below.Facing) < 0.1) return false;  // closed models show no side
    // The upper scan has to face the lower one to within about 37 degrees (cosine -0.8).
    const vec3d up = normalized(below.Facing), way = above.Middle - below.Middle;
    constexpr double apart = 20, aside = 15;  // mm
    if (dot(up, normalized(above.Facing)) > -0.8 || dot(way, up) < 0 || dot(way, up) > apart ||
        length(way - up * dot(way, up)) > aside)
        return false;
    // Teeth come close to each other in more than one place.
    const rtree::points tree(lower.Points);
    constexpr std::size_t samples = 3000;
    const std::size_t each = std::max<std::size_t>(1, upper.Points.size() / samples);
    std::size_t close = 0, all = 0;
    for (std::size_t i = 0; i < upper.Points.size(); i += each, ++all)
        close += !tree.within(upper.Points[i], 3).empty();
    // More than one sample in thirty has to lie within 3 mm: of 3334 samples, that takes 112.
    return 30 * close > all;
}

std::optional<Matrix> FindBite(const Scan& moving, const Scan& still, const Scan& bite, Job& job) {
    const auto onStill = FindMatch(bite, still, job);
    const auto onMoving = onStill ? FindMatch(bite, moving, job) : std::nullopt;
    if (!onMoving) return std::nullopt;
    Matrix back, move;
    // The inverse leads from the moving jaw to the bite scan; the product applies it first, then
    // the move onto the still jaw.
    vtkMatrix4x4::Invert(onMoving->Move.data(), back.data());
    vtkMatrix4x4::Multiply4x4(onStill->Move.data(), back.data(), move.data());
    return move;
}

}  // namespace ml::matching
