/*
 * Makes circles and line meshes, and thins curves in two ways. Cleaning goes through Clipper's
 * whole-number paths and flattens the curve. The shape-preserving choice splits the curve at its
 * farthest point until each piece fits the tolerance, and starts again with a larger tolerance
 * while too many points remain.
 */
#include "VexelCAD/library/curves/shape/MakeCurves.h"

#include <limits>

#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/curves/shape/clipper_paths.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;

/// Appends the ends of the pieces from `first` to `last` that stay within the tolerance, without `first`.
void Divide(const std::vector<vec3d>& curve, long first, long last, double tolerance2, std::vector<long long>& ids) {
    // By hand instead of by recursion, which a long curve could take very deep.
    std::vector<std::pair<long, long>> pieces{{first, last}};
    while (!pieces.empty()) {
        const auto [from, to] = pieces.back();
        pieces.pop_back();
        const vec3d &a = curve[from], way = curve[to] - a;
        const double size2 = length2(way);
        // Starting at the tolerance means that only a point beyond it can become the farthest. If
        // none does, the piece is done.
        double most = tolerance2;
        long farthest = -1;
        for (long i = from + 1; i < to; ++i) {
            // The ends of a closed curve can coincide. The piece then has no direction, and the
            // distance to its start is used.
            const bool isPoint = size2 <= std::numeric_limits<double>::epsilon();
            const double t = isPoint ? 0 : std::clamp(dot(curve[i] - a, way) / size2, 0., 1.);
            const double d = distance2(curve[i], a + t * way);
            if (d <= most) continue;
            most = d;
            farthest = i;
        }
        if (farthest < 0) {
            ids.push_back(to);
        } else {
            // The later half is pushed first, so the earlier one is taken next and the ids come
            // out in rising order. Splitting 0 to 10 at 4 finishes everything up to 4 before going
            // on to 10.
            pieces.emplace_back(farthest, to);
            pieces.emplace_back(from, farthest);
        }
    }
}

}  // namespace

void Circle(vtkPoints* points, const float* center, float radius, bool addCenter, int resolution) {
    if (!points || resolution <= 0) return;
    const vec3f middle(center);
    std::vector<vec3f> all;
    if (addCenter) all.push_back(middle);
    for (int i = 0; i < resolution; ++i) {
        // `addCenter` counts as 1 and moves the circle on by one step. With 4 points the angles
        // are 0, 90, 180 and 270 degrees without the centre, and 90, 180, 270 and 360 with it.
        const double angle = 2 * M_PI * (i + addCenter) / resolution;
        all.push_back(middle + vec3f(vec3d(radius * std::cos(angle), radius * std::sin(angle), 0)));
    }
    ml::write_points(all, points);
}

void CurveFromPoints(vtkPoints* points, vtkPolyData* polyData, bool closed) {
    if (!points || points->GetNumberOfPoints() == 0) return;
    const vtkIdType count = points->GetNumberOfPoints();
    vtkNew<vtkCellArray> lines;
    lines->InsertNextCell(static_cast<int>(count) + closed);
    // The remainder leads a closed line back to its first point: three points give 0, 1, 2, 0.
    for (vtkIdType i = 0; i < count + closed; ++i) lines->InsertCellPoint(i % count);
    polyData->SetPoints(points);
    polyData->SetLines(lines);
}

void CleanCurve2D(vtkPoints* points, float scale, float distance) {
    if (!points || points->GetNumberOfPoints() == 0) return;
    ClipperLib::Path path = ml::clipper::to_path(ml::vtk::range::points(points), scale);
    // The path is in whole steps, so the distance is scaled as well: 0.001 at 10,000 steps per
    // unit is 10 steps.
    ClipperLib::CleanPolygon(path, static_cast<double>(scale) * distance);
    ml::write_points(ml::clipper::from_path(path, scale, 0), points);
}

std::vector<long long> ComputeShapePreservingCurveControlIds(vtkPoints* points, double tolerance, unsigned long most) {
    if (!points || most == 0 || points->GetNumberOfPoints() == 0) return {};
    std::vector<vec3d> curve(points->GetNumberOfPoints());
    for (std::size_t i = 0; i < curve.size(); ++i) points->GetPoint(static_cast<vtkIdType>(i), curve[i].data());
    if (most == 1 || curve.size() == 1) return {0};
    // Never zero, since growing by a factor would then lead nowhere.
    const double least = std::max(tolerance, std::numeric_limits<double>::epsilon());
    std::vector<long long> ids;
    for (double t = least;; t *= 1.5) {
        ids = {0};
        Divide(curve, 0, static_cast<long>(curve.size()) - 1, t * t, ids);
        // Checked after the try, so the last tolerance is the first to reach 100 times the least
        // one: 1.5 to the 12th power, about 130 times.
        if (ids.size() <= most || t >= 100 * least) return ids;
    }
}

}  // namespace xMeshLibrary
