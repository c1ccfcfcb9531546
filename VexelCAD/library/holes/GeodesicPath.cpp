/*
 * Draws curves over a mesh and measures from them. Each pair of successive points gets its own
 * way, traced in parallel, resampled, smoothed and put back onto the surface; the second function
 * joins these ways into one closed curve. The third finds a mesh point at a wanted distance from a
 * curve.
 */
#include "VexelCAD/library/holes/GeodesicPath.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

using ml::vec3f;

void GeodesicPath(xPolyData* mesh, const std::vector<long long>& ids,
                  std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>>& segments, int window, int passes) {
    if (!mesh || !mesh->HasPointsPolys() || ids.size() < 2) return;
    const auto direct = mesh->point_point_connectivity();
    const auto tree = mesh->polygon_tree();
    const auto points = mesh->Points();
    const std::vector<float> weights(points.size(), 0);
    // The caller's list may already hold segments, so new ones go behind them. All are added
    // before the parallel part: the list no longer grows there, and each task fills only its own
    // segment.
    const std::size_t first = segments.size();
    for (std::size_t i = 1; i < ids.size(); ++i) segments.emplace_back(vtkPoints::New());
    ml::alg::parallel_for(
        static_cast<long>(ids.size()) - 1,
        [&](long i) {
            vtkPoints* const segment = segments[first + i].get();
            xGeodesicPathWithMap search;
            if (!search.TracePath(*direct, points, ids.begin() + i, ids.begin() + i + 2, weights)) return;
            vtkNew<vtkPoints> way;
            for (const int p : search.GetPath()) way->InsertNextPoint(points[p].x, points[p].y, points[p].z);
            // Asks for half as many points again, rounded: 10 become 15, and 3 become 5.
            SamplePolyLine(way, static_cast<int>(std::lround(1.5 * double(way->GetNumberOfPoints()))), segment, false);
            for (int pass = 0; pass < passes && segment->GetNumberOfPoints() > 2; ++pass) {
                SmoothPoints(segment, window, 1, true);
                const auto own = ml::vtk::range::points(segment);
                // Smoothing can lift points off the surface, so each pass puts the inner ones
                // back. The two ends are left out here.
                for (std::size_t k = 1; k + 1 < own.size(); ++k) own[k] = tree->closest(own[k]).point;
            }
        },
        1);
}

void GeodesicPath(xPolyData* mesh, const std::vector<long long>& ids, vtkPoints* points) {
    if (!points) return;
    std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>> segments;
    GeodesicPath(mesh, ids, segments, 1, 10);
    vtkNew<vtkPoints> all;
    for (const auto& segment : segments) {
        // Nothing has been written to `points` yet, so it keeps its old curve.
        if (segment->GetNumberOfPoints() == 0) return;
        // The last point of a way is left out because the next way starts there. At the very end
        // the repeated first point takes its place, which suits ids that end as they begin, such
        // as 5, 9, 7, 5.
        for (long long i = 0; i + 1 < segment->GetNumberOfPoints(); ++i) all->InsertNextPoint(segment->GetPoint(i));
    }
    if (all->GetNumberOfPoints() == 0) return;
    DuplicateFirstPoint(all);
    CopyPoints(all, points);
}

void GetFirstPointAtDistanceFromCurve(xPolyData* mesh, vtkPoints* curve, float distance,
                                      const std::variant<double*, float*>& result) {
    if (!curve || curve->GetNumberOfPoints() == 0 || !mesh || !mesh->HasPointsPolys()) return;
    std::vector<long long> seeds;
    PointOnMeshIds(mesh, curve, seeds);
    std::vector<float> away;
    ComputeDistanceFieldFromPoints(mesh, seeds, away, MaxMeshEdgeLength(mesh) + 0.5f + distance);
    if (away.empty()) return;
    // For a wanted 4, distances of 3.8, 4.1 and 5 give the second point. On a tie the lower index
    // wins.
    const auto nearest = std::ranges::min_element(away, {}, [&](float w) { return std::abs(w - distance); });
    const vec3f p = mesh->Points()[nearest - away.begin()];
    std::visit([&](auto* out) { std::copy(p.data(), p.data() + 3, out); }, result);
}

}  // namespace xMeshLibrary
