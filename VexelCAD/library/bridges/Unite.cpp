/*
 * Joins crowns and connectors into one closed bridge, measures its sections and rounds the seams.
 * SectionEdges cuts a mesh with a plane, and SectionArea sums the pieces into an area, which
 * RoundSeams uses to turn down a rounding that thins a connector. Unite has to come first, since
 * RoundSeams works on its result and looks for the seams between the separate crowns and
 * connectors again.
 */
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/SectionEdges.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

std::vector<std::array<vec3d, 2>> SectionEdges(xPolyData* body, const vec3d& point, const vec3d& normal) {
    const vec3d up = ml::normalized(normal);
    std::vector<std::array<vec3d, 2>> edges;
    const auto points = body->Points();
    for (const auto& corners : body->Triangles()) {
        std::array<vec3d, 3> p;
        std::array<double, 3> height;
        for (int i = 0; i < 3; ++i) {
            p[i] = vec3d(points[corners[i]]) - point;
            height[i] = dot(p[i], up);
        }
        // Where the triangle's border goes down through the plane, and where it comes up again.
        vec3d down, rise;
        int crossings = 0;
        for (int i = 0; i < 3; ++i) {
            const int k = (i + 1) % 3;
            // A corner exactly on the plane counts as above it, so a triangle has either no
            // crossings or two. Differing sides also keep the divisor below from being 0: heights
            // 1 and -3 cross at 1 / 4 of the way.
            if ((height[i] < 0) == (height[k] < 0)) continue;
            (height[i] < 0 ? rise : down) = p[i] + (p[k] - p[i]) * (height[i] / (height[i] - height[k]));
            ++crossings;
        }
        if (crossings == 2) edges.push_back({down, rise});
    }
    return edges;
}

double SectionArea(xPolyData* body, const vec3d& point, const vec3d& normal) {
    const vec3d up = ml::normalized(normal);
    double area = 0;
    // Each piece adds the signed triangle it spans with the point, so the pieces needn't be in
    // order. A square of side 2 around the point gives 4 times 1. This holds only for closed
    // outlines, hence for closed bodies.
    for (const auto& [from, to] : SectionEdges(body, point, normal)) area += dot(up, cross(from, to)) / 2;
    return std::abs(area);
}

Result<double> CommonSection(xPolyData* first, xPolyData* second, const vec3f& along, Job& job) {
    if (first->polygon_tree()->close_pairs(*second->polygon_tree(), 0).empty()) return 0;
    xPolyDataPtr common = MakePolyData();
    const auto [done, why] = xMeshLibrary::Boolean(first, second, common.get(), nullptr, BooleanIntersection, false, {},
                                                   false, false, nullptr, false, 0, job);
    // Asked before `done`, so that a stopped job is reported as cancelled and not as a failure.
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    if (!common->HasPointsPolys()) return 0;
    const auto points = common->Points();
    double area = 0;  // each place is seen from both sides
    // `along` has to have length 1, as it isn't normalized here. A unit cube seen along z has four
    // triangles in its top and bottom that add 1 / 4 each, and its sides add nothing.
    for (const auto& [a, b, c] : common->Triangles())
        area += std::abs(dot(vec3d(along), cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])))) / 4;
    return area;
}

Result<xPolyDataPtr> Unite(const std::vector<xPolyData*>& crowns, const std::vector<xPolyData*>& connectors, Job& job) {
    std::vector<xPolyData*> all = crowns;
    all.insert(all.end(), connectors.begin(), connectors.end());
    Result<xPolyDataPtr> united = UniteAll(all, job);
    if (!united) return united;
    // Where a connector covers a groove it may leave a small hollow, and where surfaces nearly meet a crumb.
    constexpr double Hollow = 0.5, Crumb = 0.01;  // mm3
    xPolyDataPtr solid = MakePolyData();
    xMeshLibrary::ExtractBiggestMesh(united->get(), solid.get(), nullptr, false);
    // Dropping a hollow raises the volume, dropping a crumb lowers it. A hollow of 0.3 is filled;
    // a second crown that stands apart changes far more than either limit, so it stays and is
    // found by the count of regions below.
    if (const double filled = solid->ComputeVolume() - (*united)->ComputeVolume(); filled > -Crumb && filled < Hollow)
        *united = std::move(solid);
    xPolyData* const body = united->get();
    if (!body->HasPointsPolys() || !xMeshLibrary::IsMeshClosed(body))
        return Fail(Failure::Kind::NoResult, "The bridge doesn't become a closed body.");
    if (body->GetNumberOfRegions() != 1)
        return Fail(Failure::Kind::NoResult, "The bridge would fall into several pieces.");
    return united;
}

Status RoundSeams(xPolyDataPtr& bridge, const std::vector<xPolyData*>& crowns, const std::vector<Link>& links,
                  xPolyData* keep, Job& job) {
    constexpr float Roundness = 0.2f;
    for (const auto& [connector, body] : links) {
        std::vector<xPolyDataPtr> seams;
        for (xPolyData* const crown : crowns) {
            if (crown->polygon_tree()->close_pairs(*body->polygon_tree(), 0).empty()) continue;
            xPolyDataPtr seam = MakePolyData();
            if (xMeshLibrary::IntersectionCurve(body, crown, seam.get()) && seam->HasLines())
                seams.push_back(std::move(seam));
        }
        // Work on a copy: a rounding that fails a check is dropped, the bridge stays as it was for
        // this link, and the next link is tried. The caller gets no error for that.
        xPolyDataPtr rounded = MakePolyData();
        rounded->ShallowCopy(bridge.get());
        const Status done = xMeshLibrary::RoundMeshAlongCurves(rounded.get(), seams, Roundness, keep, nullptr, job);
        if (job.IsCancelled()) return Cancelled();
        // Compares with the bridge before this link's rounding, so it must run before `bridge` is
        // replaced.
        const auto isThinner = [&](double shift) {
            const vec3d along(connector->along), at = vec3d(connector->points[1]) + along * shift;
            return SectionArea(rounded.get(), at, along) < SectionArea(bridge.get(), at, along) - 0.02;
        };
        if (done && xMeshLibrary::IsMeshClosed(rounded.get()) && rounded->GetNumberOfRegions() == 1 &&
            std::ranges::none_of(std::array{-0.5, -0.25, 0., 0.25, 0.5}, isThinner) &&
            !xMeshLibrary::IsSelfIntersecting(rounded.get(), job))
            bridge = std::move(rounded);
        // The check for self-intersection may have been stopped too. Roundings taken over so far
        // stay in `bridge`.
        if (job.IsCancelled()) return Cancelled();
    }
    return {};
}

}  // namespace bridges
