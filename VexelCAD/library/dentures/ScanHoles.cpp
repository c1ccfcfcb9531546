/*
 * Finds the holes of a jaw scan as closed lines of points and picks those that a border covers.
 * FindHoles takes the borders of the biggest connected mesh, drops the longest as the end of the
 * scan and then, by WidthOf, the narrow ones. HolesWithin tests such a list against a line on the
 * jaw, with both laid flat along one direction.
 */
#include "VexelCAD/library/dentures/ScanHoles.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/frame.h"

using ml::vec3d;
using ml::vec3f;

namespace dentures {

namespace {

double LengthOf(const Curve& loop) {
    double length = 0;
    for (std::size_t i = 0; i < loop.size(); ++i) length += distance(loop[i], loop[(i + 1) % loop.size()]);
    return length;
}

}  // namespace

double WidthOf(const Curve& hole) {
    if (hole.empty()) return 0;
    // Its rim is ragged, so that its length tells nothing.
    const auto farthest = [&](const vec3f& from) {
        return *std::ranges::max_element(hole, {}, [&](const vec3f& p) { return distance2(p, from); });
    };
    // The farthest point from the first one, then the farthest from that: two passes give about
    // the longest extent without comparing all pairs.
    const vec3f end = farthest(hole[0]);
    vec3d across;
    for (std::size_t i = 0; i < hole.size(); ++i)
        across += cross(vec3d(hole[i] - hole[0]), vec3d(hole[(i + 1) % hole.size()] - hole[0]));
    const double length = distance(end, farthest(end));
    // The cross products add up to twice the area, so this is 4 * area / (pi * length): 5 for a
    // circle 5 mm across, about 1.3 for a strip of 10 by 1. Points that all coincide give 0.
    return length > 0 ? 2 / std::numbers::pi * ml::length(across) / length : 0;
}

std::vector<Curve> FindHoles(xPolyData* scan, double narrowest) {
    if (!scan || !scan->HasPointsPolys()) return {};
    const xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::ExtractBiggestMesh(scan, whole.get(), nullptr, false);  // crumbs have borders, too
    std::vector<xPolyDataPtr> loops;
    xMeshLibrary::BoundaryEdges(whole.get(), loops);
    std::vector<Curve> holes;
    for (const xPolyDataPtr& loop : loops) holes.emplace_back(loop->Points().begin(), loop->Points().end());
    // A scan with a single border therefore has no holes.
    if (const auto end = std::ranges::max_element(holes, {}, LengthOf); end != holes.end()) holes.erase(end);
    std::erase_if(holes, [&](const Curve& hole) { return WidthOf(hole) < narrowest; });
    return holes;
}

std::vector<Curve> HolesWithin(const std::vector<Curve>& holes, const Curve& border, const vec3d& up) {
    const ml::frame level = ml::frame::upright({}, normalized(up));
    std::vector<vec3d> line;
    for (const vec3f& p : border) line.push_back(level.In(p));
    const auto isWithin = [&](const vec3f& place) {
        const vec3d p = level.In(place);
        bool within = false;
        // Counts the edges that a ray towards greater x crosses; an odd number means inside. An
        // edge with both ends at one height fails the first test, so the division never gets a
        // zero.
        for (std::size_t i = 0, j = line.size() - 1; i < line.size(); j = i++)
            if ((line[i].y > p.y) != (line[j].y > p.y) &&
                p.x < line[i].x + (line[j].x - line[i].x) * (p.y - line[i].y) / (line[j].y - line[i].y))
                within = !within;
        return within;
    };
    std::vector<Curve> covered;
    std::ranges::copy_if(holes, std::back_inserter(covered),
                         [&](const Curve& hole) { return std::ranges::any_of(hole, isWithin); });
    return covered;
}

}  // namespace dentures
