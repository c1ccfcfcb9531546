/*
 * Measures how far a crown's points are from the other jaw along one direction, and moves them by
 * those distances. Without a magnet just the points inside the other jaw are pushed back to its
 * surface. With one, nearby points are drawn onto it too, the points around them follow smoothly,
 * and the distances are then measured anew for a last push.
 */
#include "VexelCAD/library/teeth/AdaptToBite.h"

#include <algorithm>

#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/ml/parallel.h"

namespace teeth {

using ml::vec3d;
using ml::vec3f;

std::vector<float> WaysToBite(std::span<const vec3f> points, const vec3d& up, std::span<xPolyData* const> otherJaw,
                              double deepest) {
    // With a length of 1 the ray's parameter is a distance in mm.
    const vec3d way = ml::normalized(up);
    std::vector<float> ways(points.size(), FarFromBite);
    for (xPolyData* const body : otherJaw) {
        const auto tree = body->polygon_tree();
        ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
            // The ray starts `deepest` below the point, so a surface already passed is found as
            // well: with 4, a hit at 3.5 gives -0.5. It ends at the nearest hit so far, which
            // keeps the closest of several bodies.
            if (const auto hit = tree->first_hit({vec3d(points[i]) - way * deepest, way}, 0, deepest + ways[i]))
                ways[i] = std::min(ways[i], static_cast<float>(hit.t - deepest));
        });
    }
    return ways;
}

namespace {

void Push(std::span<vec3f> points, std::span<const float> ways, const vec3d& up, float below) {
    for (std::size_t i = 0; i < points.size(); ++i)
        if (ways[i] < below) points[i] = vec3f(vec3d(points[i]) + up * ways[i]);
}

/// Points between those that are moved and those far away from the bite follow their surroundings.
void Draw(xPolyData& crown, std::span<const float> ways, const vec3d& up, float magnet) {
    constexpr float stays = 1.9f;
    std::vector<unsigned char> fixed(ways.size());
    Eigen::MatrixXd moves = Eigen::MatrixXd::Zero(static_cast<long>(ways.size()), 3);
    for (std::size_t i = 0; i < ways.size(); ++i) {
        // Two kinds of points are fixed: those that go onto the other jaw and those further than
        // 1.9 mm from it, whose move stays zero. The ones between are solved for.
        fixed[i] = ways[i] < magnet || ways[i] > stays;
        if (ways[i] < magnet) moves.row(static_cast<long>(i)) << up.x * ways[i], up.y * ways[i], up.z * ways[i];
    }
    // If that can't be solved the crown isn't drawn, but the caller still pushes it out of the
    // other jaw.
    if (!ml::sparse::fill_in(xMeshLibrary::BuildCotangentPointConnectivity(&crown), {}, fixed, 1, moves)) return;
    const auto points = crown.Points();
    for (std::size_t i = 0; i < ways.size(); ++i) {
        const auto move = moves.row(static_cast<long>(i));
        points[i] = vec3f(vec3d(points[i]) + vec3d(move.x(), move.y(), move.z()));
    }
}

}  // namespace

bool AdaptToBite(xPolyData& crown, const vec3d& up, std::span<xPolyData* const> otherJaw, std::optional<float> magnet,
                 double deepest) {
    const vec3d way = ml::normalized(up);
    const auto ways = WaysToBite(crown.Points(), way, otherJaw, deepest);
    const float below = magnet.value_or(0);
    constexpr float touch = 1e-3f;  // mm
    // Contacts within a micrometre count as done, so that a crown already adapted isn't changed
    // again and again.
    if (std::ranges::none_of(ways, [=](float own) { return own < below - touch; })) return false;
    if (magnet) Draw(crown, ways, way, *magnet);
    // Smoothing may lead into the other jaw again.
    Push(crown.Points(), magnet ? WaysToBite(crown.Points(), way, otherJaw, deepest) : ways, way, 0);
    crown.PointsModified();
    crown.ComputeNormals(false);
    return true;
}

}  // namespace teeth
