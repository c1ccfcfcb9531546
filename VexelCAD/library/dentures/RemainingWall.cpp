/*
 * Measures how thick a plate still is after a cut, starting from the triangles of the uncut plate
 * that lie near the jaw. From each of them a ray goes into the material, through both meshes, and
 * only places where the cut one ends sooner count. The loop runs in parallel with one slot per
 * triangle, and the least slot is the answer.
 */
#include "VexelCAD/library/dentures/RemainingWall.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

std::optional<dentures::Wall> dentures::RemainingWall(xPolyData* before, xPolyData* cut, xPolyData* jaw, float gap) {
    constexpr float Near = 0.2f, Gone = 0.05f, Same = 0.05f, Thickest = 50;
    const auto whole = before->polygon_tree(), rest = cut->polygon_tree(), ground = jaw->polygon_tree();
    const auto points = before->Points();
    const auto triangles = before->Triangles();
    std::vector<float> walls(triangles.size(), Thickest);
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        const auto& [a, b, c] = triangles[i];
        const vec3f middle = (points[a] + points[b] + points[c]) / 3.f;
        const vec3d inwards = -vec3d(cross(points[b] - points[a], points[c] - points[a]));
        if (!(length(inwards) > 0) || !ground->closest(middle, (gap + Near) * (gap + Near))) return;
        // No surface left here means that the cut went through the side on the jaw.
        if (!rest->closest(middle, Gone * Gone)) return void(walls[i] = 0);
        const vec3d way = normalized(inwards), start = vec3d(middle) + way * double(Gone);
        const auto was = whole->first_hit({start, way}, 0, Thickest), is = rest->first_hit({start, way}, 0, Thickest);
        // Both rays start 0.05 mm inside, which is added again: a wall of 2 mm cut down to 0.8
        // gives hits at 1.95 and 0.75, so 0.8.
        if (was && is && is.t < was.t - Same) walls[i] = static_cast<float>(is.t) + Gone;
    });
    const auto thinnest = std::ranges::min_element(walls);
    if (thinnest == walls.end() || *thinnest >= Thickest) return std::nullopt;
    return Wall{*thinnest, points[triangles[thinnest - walls.begin()][0]]};
}
