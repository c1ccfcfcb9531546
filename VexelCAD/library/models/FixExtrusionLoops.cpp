/*
 * Trims the rough rim of an open mesh. One way in cuts along a smoothed line at a set distance
 * from the border; the other looks along an axis, finds border stretches that fold away from the
 * outline, and cuts along a loop that bypasses them. Both hand their loop of points to the same
 * cut, which writes the larger part back into the mesh. The search for folds repeats on a working
 * copy, so the caller's mesh changes once the rounds are over and not on an error or a cancelled
 * job.
 */
#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkPoints.h>

#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/cut/vtkSelectPolyData2.h"
#include "VexelCAD/library/cut/xBoundaryCurveGeodesicClipper.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/models/xModelBuilder.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// The points of the longest border in their order, without repeating the first.
std::vector<int> LongestBorder(xPolyData* mesh) {
    const auto paths = ml::topology::compute_boundary_paths(mesh->Triangles(), *mesh->point_poly_connectivity());
    const auto points = mesh->Points();
    std::vector<int> longest;
    double most = 0;
    for (int i = 0; i < paths.size(); ++i) {
        double length = 0;
        for (std::size_t k = 1; k < paths[i].size(); ++k)
            length += distance(points[paths[i][k - 1]], points[paths[i][k]]);
        // Starting from zero, this leaves the result empty for a mesh without a border. Of two
        // equally long paths the first one wins.
        if (length <= most) continue;
        most = length;
        longest.assign(paths[i].begin(), paths[i].end());
    }
    // A closed path names its first point again at the end. BypassFolds walks round with a modulo,
    // where the repeat would be an edge of length zero.
    if (longest.size() > 1 && longest.front() == longest.back()) longest.pop_back();
    return longest;
}

/// For each point of the border whether it lies on the outline that the border has, seen along the axis.
std::vector<bool> OnOutline(std::span<const vec3f> points, const std::vector<int>& border, const vec3d& axis) {
    constexpr double Scale = 1e6;
    constexpr float Near = 1e-3f;
    // The helper direction is chosen so that it can't be parallel to the axis, where the cross
    // product would vanish. The axis must have unit length, since y takes its length and would
    // stretch the view.
    const vec3d x = normalized(cross(axis, std::abs(axis.x) < 0.5 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
    const vec3d y = cross(axis, x), centre(points[border[0]]);
    ClipperLib::Path seen;
    for (const int id : border) {
        const vec3d p = vec3d(points[id]) - centre;
        // Clipper works on integers, so an offset of 1.5 becomes 1500000. Measuring from the first
        // border point keeps the numbers small.
        seen.emplace_back(std::llround(dot(p, x) * Scale), std::llround(dot(p, y) * Scale));
    }
    ClipperLib::Clipper clipper;
    clipper.StrictlySimple(true);
    // Points on straight runs have to stay in the result, as the test below measures to corners
    // and not to edges. Otherwise a border point in the middle of such a run would count as
    // folded.
    clipper.PreserveCollinear(true);
    clipper.AddPath(seen, ClipperLib::ptSubject, true);
    ClipperLib::Paths simple;
    clipper.Execute(ClipperLib::ctUnion, simple, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    std::vector<bool> on(border.size(), false);
    // The union can fall into several paths. The one with the most points is taken, not the one
    // with the largest area.
    const auto outline = std::ranges::max_element(simple, {}, [](const auto& path) { return path.size(); });
    if (outline == simple.end()) return on;
    const auto flat = [](const ClipperLib::IntPoint& p) {
        return vec3f(vec3d(static_cast<double>(p.X) / Scale, static_cast<double>(p.Y) / Scale, 0));
    };
    std::vector<vec3f> corners;
    for (const auto& p : *outline) corners.push_back(flat(p));
    const ml::rtree::points tree(corners);
    for (std::size_t i = 0; i < border.size(); ++i) on[i] = bool(tree.closest(flat(seen[i]), Near * Near));
    return on;
}

/// The border with the folded stretches replaced by the shortest ways over the surface. Empty when there are none.
std::vector<int> BypassFolds(xPolyData* mesh, const vec3d& axis) {
    const std::vector<int> border = LongestBorder(mesh);
    const int n = static_cast<int>(border.size());
    if (n < 3) return {};
    const auto points = mesh->Points();
    const std::vector<bool> on = OnOutline(points, border, axis);
    // Starts on the outline, so that no folded stretch is split over the start of the walk.
    int start = 0;
    while (start < n && !(on[start] && on[(start + 1) % n])) ++start;
    // Without such a pair or without a folded point there is nothing to bypass. An empty outline
    // ends here too, as its flags are all false.
    if (start == n || std::ranges::find(on, false) == on.end()) return {};

    const auto around = mesh->point_point_connectivity();
    xGeodesicPath way(points.size());
    const std::vector<float> weights(points.size(), 0);
    std::vector<int> bypass;
    // In each pass the point at k is on the outline. With flags 1 1 0 0 1 1 and start 0, the pass
    // at k = 1 finds next = 4, puts a path between points 1 and 4, and goes on at 4.
    for (int k = 0; k < n;) {
        const int at = (start + k) % n;
        bypass.push_back(border[at]);
        int next = k + 1;
        while (next < n && !on[(start + next) % n]) ++next;
        if (next > k + 1) {
            // When next reaches n, the modulo gives the starting point, which closes the ring.
            const std::array<int, 2> ends{border[at], border[(start + next) % n]};
            // The path's ends are left out because the walk adds them itself. Without a path, or
            // with one of two points, the ends simply follow each other in the loop.
            if (way.TracePath(*around, points, ends.begin(), ends.end(), weights) && way.GetPath().size() > 2)
                bypass.insert(bypass.end(), way.GetPath().begin() + 1, way.GetPath().end() - 1);
        }
        k = next;
    }
    return bypass;
}

/// Keeps the larger side of a closed curve on the mesh.
Status CutAlong(xPolyData* mesh, vtkPoints* loop) {
    const auto failed = Fail(Failure::Kind::NoResult, "The scan's rim can't be trimmed.");
    vtkNew<vtkSelectPolyData2> select;
    select->SetInputData(mesh);
    select->SetLoop(loop);
    select->SetWeightedDijkstraApproach(true);
    select->SetSelectionMode(vtkSelectPolyData2::InsideLargestRegion);
    select->GenerateSelectionScalarsOn();
    select->Update();
    // The cast gives null for missing scalars or another number type, and that ends in the failure
    // above.
    auto* const distances = vtkFloatArray::SafeDownCast(select->GetOutput()->GetPointData()->GetScalars());
    if (!distances) return failed;
    // The span looks into the array of the selector's output. The values below are changed in
    // place, and the selector has to outlive the cut.
    const std::span<float> values(distances->GetPointer(0), distances->GetNumberOfValues());
    // Where the line nearly meets a point it goes through it. Else the rim gets edges so short that walls on them
    // cross.
    const float near = 0.2f * xMeshLibrary::MeanEdgeLength(mesh, false);
    // With a mean edge of 0.25, a point 0.04 from the loop gets 0 and so lies on the cut itself.
    for (float& value : values)
        if (std::abs(value) < near) value = 0;
    ml::vtk::poly::scalar_cutter cutter;
    if (const Status done = cutter.build(mesh, std::span<const float>(values), 0); !done) return done;
    const xPolyDataPtr kept = MakePolyData();
    kept->ShallowCopy(cutter.take(ml::csg::classification::below, false).mesh);
    if (!kept->HasPolys()) return failed;
    // The mesh is written here for the first time, so the failures above leave it as it was.
    xMeshLibrary::ExtractBiggestMesh(kept.get(), mesh, nullptr, false);
    return {};
}

}  // namespace

Status xModelBuilder::TrimRim(xPolyData* mesh) {
    constexpr int HalfWindow = 5, Smoothing = 10;
    const float width = 2 * xMeshLibrary::MeanEdgeLength(mesh, false);
    xMeshLibrary::xBoundaryCurveGeodesicClipper clipper;
    const xPolyDataPtr curve = MakePolyData(), line = MakePolyData();
    if (!clipper.Initialize(mesh, 2 * width) || !clipper.Compute(width, curve.get(), line.get(), 0, 0, 1)) return {};
    xMeshLibrary::ExtractLongestCurve(line.get(), false);
    vtkPoints* const loop = line->GetPoints();
    xMeshLibrary::RemoveLastPointIfDuplicated(loop);
    xMeshLibrary::SmoothPoints(*mesh->polygon_tree(), mesh, nullptr, loop, HalfWindow, Smoothing, false);
    return CutAlong(mesh, loop);
}

// Returns whether at least one cut was made. Each round looks for folds in the result of the one
// before and the search ends when none are found, or after four rounds.
Result<bool> xModelBuilder::FixExtrusionLoops(xPolyData* mesh, const vec3d& axis, Job& job) {
    // Where the border is ragged, a cut can leave new folds nearby.
    constexpr int Rounds = 4, HalfWindow = 5, Smoothing = 50;
    const xPolyDataPtr work = MakePolyData();
    work->ShallowCopy(mesh);
    bool cut = false;
    for (int round = 0; round < Rounds; ++round) {
        if (job.IsCancelled()) return Cancelled();
        const std::vector<int> bypass = BypassFolds(work.get(), axis);
        if (bypass.empty()) break;
        vtkNew<vtkPoints> loop;
        // The ids count within this round's mesh, so the loop takes positions before the cut
        // replaces it.
        for (const int id : bypass) loop->InsertNextPoint(work->Points()[id].data());
        xMeshLibrary::SmoothPoints(*work->polygon_tree(), work.get(), nullptr, loop, HalfWindow, Smoothing, false);
        if (const Status done = CutAlong(work.get(), loop); !done) return tl::unexpected(done.error());
        cut = true;
    }
    if (cut) mesh->ShallowCopy(work.get());
    return cut;
}
