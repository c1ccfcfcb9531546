/*
 * Joins two closed curves, or the borders of two meshes, by a band of triangles. The curves are
 * brought into line, each point of the longer one gets a partner on the shorter, and strips of
 * triangles fill the space between neighbouring rungs. Triangles are first written with their own
 * corners and then merged, which relies on equal rungs giving exactly equal points. Stitching
 * meshes adds the choice of borders before this and the merging of the parts after it.
 */
#include "VexelCAD/library/deform/xGammaStitching.h"

#include <vtkPoints.h>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/remesh/poly_edit.h"

namespace {

using Points = std::vector<ml::vec3f>;
using Triangles = std::vector<ml::triangle_ids>;

/// For each point of a closed curve the nearest one of another that runs alongside; never back.
std::vector<int> Partners(const Points& curve, const Points& other) {
    // Limits the search to the points just ahead, so that a partner can't leap to a far stretch of
    // the curve that happens to come near. From partner 10 it looks at 10 to 59.
    constexpr int LookAhead = 50;
    // The first points are partners unconditionally, so the curves have to start side by side.
    std::vector<int> partners{0};
    for (std::size_t i = 1; i < curve.size(); ++i) {
        int best = partners.back();
        const int end = std::min(best + LookAhead, static_cast<int>(other.size()));
        for (int k = best; k < end; ++k)
            if (ml::distance2(curve[i], other[k]) < ml::distance2(curve[i], other[best])) best = k;
        partners.push_back(best);
    }
    return partners;
}

// Repeats the first point at the end unless it is there already, so that the last segment closes
// the curve. The curve must not be empty.
Points Closed(vtkPoints* curve) {
    const auto points = ml::vtk::range::points(curve);
    Points closed(points.begin(), points.end());
    if (closed.front() != closed.back()) closed.push_back(closed.front());
    return closed;
}

}  // namespace

xGammaStitching::xGammaStitching(const float* axis, float gamma, int steps)
    : m_axis(axis), m_gamma(gamma), m_steps(std::max(steps, 1)) {}

// Goes evenly along the axis, but by the power gamma across it. Halfway with gamma 2, a point has
// covered half of the way along and a quarter of the way across; gamma 1 gives a straight line.
ml::vec3f xGammaStitching::Rung(const ml::vec3f& from, const ml::vec3f& to, int step) const {
    // The ends are returned as they are, since rounding would keep them from matching the points
    // of the curves.
    if (step == 0) return from;
    if (step == m_steps) return to;
    const float t = static_cast<float>(step) / static_cast<float>(m_steps), size = ml::length2(m_axis);
    // With an axis of length zero the whole way counts as across.
    const ml::vec3f way = to - from, along = size > 0 ? m_axis * (ml::dot(way, m_axis) / size) : ml::vec3f();
    return from + along * t + (way - along) * std::pow(t, m_gamma);
}

void xGammaStitching::StitchCurves(vtkPoints* a, vtkPoints* b, xPolyData* output, bool aligned) const {
    if (!a || !b || a->GetNumberOfPoints() < 3 || b->GetNumberOfPoints() < 3) return;
    // A repeated last point would count as one more point when the curves are compared and
    // aligned. It is taken off the caller's curves here and put back once they are copied.
    const bool closedA = xMeshLibrary::RemoveLastPointIfDuplicated(a),
               closedB = xMeshLibrary::RemoveLastPointIfDuplicated(b);
    // Rungs start from the curve with more points; at equal counts that is a.
    const bool swapped = a->GetNumberOfPoints() < b->GetNumberOfPoints();
    vtkPoints *const longer = swapped ? b : a, *const shorter = swapped ? a : b;
    if (!aligned)
        xMeshLibrary::CheckPointsOrientationAndTangentShift({longer, shorter}, nullptr, m_axis.data(), !swapped, true,
                                                            false, true);
    // Copied after the alignment, so that both run the same way from matching starts.
    const Points from = Closed(longer), to = Closed(shorter);
    if (closedA) xMeshLibrary::DuplicateFirstPoint(a);
    if (closedB) xMeshLibrary::DuplicateFirstPoint(b);

    const std::vector<int> partners = Partners(from, to);
    Points points;
    Triangles triangles;
    const auto add = [&](const ml::vec3f& p, const ml::vec3f& q, const ml::vec3f& r) {
        const auto first = static_cast<long long>(points.size());
        points.insert(points.end(), {p, q, r});
        triangles.push_back({first, first + 1, first + 2});
    };
    // Between two rungs that share one end, a row of triangles runs out into a single one there.
    const auto ribbon = [&](std::size_t i, std::size_t j, int p, int q) {
        for (int k = 1; k <= m_steps; ++k) {
            const ml::vec3f p0 = Rung(from[i], to[p], k - 1), p1 = Rung(from[i], to[p], k),
                            q0 = Rung(from[j], to[q], k - 1), q1 = Rung(from[j], to[q], k);
            // Where the rungs share their start, the first of these triangles would have no area;
            // where they share their end, the same holds for the last one below. Three steps
            // therefore give five triangles.
            if (i != j || k > 1) add(q1, q0, p0);
            if (p != q || k < m_steps) add(p0, p1, q1);
        }
    };
    for (std::size_t i = 1; i < from.size(); ++i) {
        // If the partner moves from 4 to 6, two strips fan out from the previous point, 4-5 and
        // 5-6, before the strip to the next point ends at 6.
        for (int k = partners[i - 1]; k < partners[i]; ++k) ribbon(i - 1, i - 1, k, k + 1);
        ribbon(i - 1, i, partners[i], partners[i]);
    }
    // Partners may stop short of the closing point; the rest fans out from the last point, or the
    // band would stay open.
    for (int k = partners.back(); k + 1 < static_cast<int>(to.size()); ++k)
        ribbon(from.size() - 1, from.size() - 1, k, k + 1);
    ml::csg::write(points, triangles, output);
    // Neighbouring strips compute their common rung from the same values, so merging only
    // identical points is enough to connect them.
    xMeshLibrary::CleanPolysWithoutTolerance(output, output, false);
    // Building from b to a turns the triangles over. Curves that weren't aligned beforehand had
    // the swap passed to the orientation check above.
    if (aligned && swapped) output->ReversePolys();
}

// Returns the mean distance between the two borders, or 0 with the output left alone when either
// mesh has none. Without `merge` the output is the band only.
float xGammaStitching::StitchMeshes(xPolyData* a, xPolyData* b, xPolyData* output, bool merge,
                                    const float* nearPoint) const {
    constexpr long long Samples = 10;
    const xPolyDataPtr borderA = MakePolyData(), borderB = MakePolyData(), band = MakePolyData();
    xMeshLibrary::BoundaryEdges(a, borderA.get());
    xMeshLibrary::BoundaryEdges(b, borderB.get());
    if (!borderA->HasPointsLines() || !borderB->HasPointsLines()) return 0;
    if (nearPoint) {
        xMeshLibrary::ExtractClosestCurve(borderA.get(), nearPoint, false);
        xMeshLibrary::ExtractClosestCurve(borderB.get(), nearPoint, false);
    } else {
        // Without a point to go by, the longest border of a decides, and b contributes the one
        // closest to it.
        xMeshLibrary::ExtractLongestCurve(borderA.get(), false);
        xMeshLibrary::ExtractClosestCurve(borderB.get(), borderA->GetPoints(), false, Samples);
    }
    const float apart = xMeshLibrary::MeanDistanceBetweenPoints(borderA->GetPoints(), borderB->GetPoints());
    StitchCurves(borderA->GetPoints(), borderB->GetPoints(), band.get(), false);
    Points points;
    Triangles triangles;
    for (xPolyData* part : {band.get(), merge ? a : nullptr, merge ? b : nullptr}) {
        if (!part) continue;
        // Corners count from the start of their own part: after a band of 100 points, point 5 of a
        // becomes 105.
        const auto first = static_cast<long long>(points.size());
        points.insert(points.end(), part->Points().begin(), part->Points().end());
        for (const auto& [p, q, r] : part->Triangles()) triangles.push_back({first + p, first + q, first + r});
    }
    // Everything has been copied by now, so the output may be a or b itself.
    ml::csg::write(points, triangles, output);
    // Joins the band to the borders of the meshes, which so far only lie at the same places.
    xMeshLibrary::CleanPolys(output, output, false);
    return apart;
}
