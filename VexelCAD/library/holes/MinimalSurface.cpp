/*
 * Spans loops with smooth surfaces. The main MinimalSurface turns a mesh or a polyline into an
 * even, smoothed patch by remeshing a working copy; the one for loose points wraps them in a
 * closed line first. The two merging functions use cover to fill each contour with a starting
 * patch, improve it and join it to the mesh. FitSurfaceOnPoints goes another way: it solves for
 * heights over a flat disc that is wider than the mesh.
 */
#include "VexelCAD/library/holes/MinimalSurface.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/holes/fill_rings.h"
#include "VexelCAD/library/holes/patch.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/remesh/remesh.h"

namespace xMeshLibrary {
namespace {

using namespace ml::holes;
using ml::vec3d;
using ml::vec3f;

/// Leaves the patch empty for a loop that encloses nothing.
Status cover(vtkPoints* contour, xPolyData* mesh, unsigned rings, unsigned smoothing, xPolyData* patch, Job& job) {
    // An empty patch counts as success, so callers have to look for triangles themselves.
    if (!contour || contour->GetNumberOfPoints() < 3) return {};
    const float length = LoopLength(contour, true);
    if (!(length >= 1.1920929e-7f)) return {};
    CheckPointsOrientation(mesh, contour, true);
    ContourTriangulateByCenter(contour, patch, rings);
    // The contour's mean spacing, but at least 0.15: a length of 60 with 100 points gives 0.6, and
    // with 1000 points 0.15 instead of 0.06.
    const double edge = std::max(0.15f, length / static_cast<float>(contour->GetNumberOfPoints()));
    // The border is kept, because the later merge unites only points that practically coincide.
    // The patch can be both input and output, as the work is done on a copy.
    return MinimalSurface(patch, edge, static_cast<int>(smoothing), patch, true, job);
}

/// All points are on the border so far, and remeshing leaves edges between fixed points whole.
void add_points(xPolyData* surface, double edgeLength, Job& job) {
    std::vector<vec3d> points;
    for (const vec3f& p : surface->Points()) points.emplace_back(p);
    std::vector<patch::triangle> triangles;
    for (const auto& [a, b, c] : surface->Triangles())
        triangles.push_back({static_cast<int>(a), static_cast<int>(b), static_cast<int>(c)});
    patch p(points, triangles, static_cast<int>(points.size()));
    // Each border point asks for the same edge length, so the inside is filled evenly.
    p.set_scale(std::vector<double>(points.size(), edgeLength), edgeLength);
    p.relax(job);
    p.refine(1, 200000, job);
    // Points and triangles are both read back, since the refined triangles also refer to points
    // that the surface doesn't have yet.
    vtkNew<vtkPoints> all;
    for (const vec3d& q : p.points()) all->InsertNextPoint(q.data());
    triangles.clear();
    for (int t = 0; t < p.triangle_count(); ++t) triangles.push_back(p.corners(t));
    surface->SetPoints(all);
    surface->SetPolys(make_polys(triangles));
}

}  // namespace

Status MinimalSurface(xPolyData* input, double edgeLength, int smoothing, xPolyData* output, bool keepBorder,
                      Job& job) {
    // Nothing to work on is no failure, and the output stays as it was.
    if (!input || !output || !input->HasPoints()) return {};
    const xPolyDataPtr patch = MakePolyData();
    if (input->HasPolys()) {
        CopyMesh(input, patch.get(), false, false);
    } else {
        ContourTriangulateByPlane(input, patch.get());
        // Twice the length, to suit the first and coarser of the two rounds below.
        if (patch->HasPolys()) add_points(patch.get(), 2 * edgeLength, job);
    }
    if (!patch->HasPolys()) return Fail(Failure::Kind::NoResult, "The loop encloses no surface");

    using ml::csg::remesh_operation_t;
    const remesh_operation_t even[] = {remesh_operation_t::split_long_edges_repeated,
                                       remesh_operation_t::collapse_short_edges_repeated,
                                       remesh_operation_t::flip_edges, remesh_operation_t::smooth_laplacian};
    const remesh_operation_t smooth[] = {remesh_operation_t::smooth_laplacian};
    TProtection border;
    // Without keepBorder the protection stays empty, and the remeshing is told of no points to
    // hold.
    if (keepBorder) FillBorderProtection(patch.get(), border);
    // For an edge length of 0.5 the patch is first evened out at 1 and then at 0.5. With fewer
    // points, smoothing reaches across the patch in fewer passes, and the fine round starts from
    // that shape.
    for (const double length : {2 * edgeLength, edgeLength}) {
        const auto size = static_cast<float>(length);
        if (const Status done =
                ml::vtk::poly::remesh(patch.get(), patch.get(), border, even, {5, size, 10, 0.2f, 7}, false, job);
            !done)
            return done;
        // This skips only the extra smoothing; the operations above include a smoothing of their
        // own.
        if (smoothing <= 0) continue;
        if (const Status done = ml::vtk::poly::remesh(patch.get(), patch.get(), border, smooth,
                                                      {1, size, smoothing, 0.5f, 7}, false, job);
            !done)
            return done;
    }
    // The output is written only after both rounds have succeeded, so a failed or cancelled run
    // leaves it alone.
    CopyMesh(patch.get(), output, false, false);
    return {};
}

Status MinimalSurface(vtkPoints* loop, double edgeLength, int smoothing, xPolyData* output, bool keepBorder, Job& job) {
    if (!loop || loop->GetNumberOfPoints() < 3) return {};
    const xPolyDataPtr line = MakePolyData();
    line->SetPoints(loop);
    // The line has no triangles, which sends it through the polyline branch of the function above.
    AssignLines(line.get(), true);
    return MinimalSurface(line.get(), edgeLength, smoothing, output, keepBorder, job);
}

Status TriangulateContourByMinimalSurfaceAndMerge(vtkPoints* contour, xPolyData* mesh, unsigned rings,
                                                  unsigned smoothing, Job& job) {
    const xPolyDataPtr patch = MakePolyData();
    if (const Status done = cover(contour, mesh, rings, smoothing, patch.get(), job); !done) return done;
    // Cleaning stays on, as uniting the patch's border points with those of the hole is what sews
    // them together.
    if (patch->HasPolys()) MergePolys({mesh, patch.get()}, mesh, false, false);
    return {};
}

Status TriangulateContoursByMinimalSurfaceAndMerge(xPolyData* contours, xPolyData* mesh, unsigned rings,
                                                   unsigned smoothing, Job& job) {
    if (!contours || !contours->HasLines()) return {};
    // The parts are bare pointers; the patches have to be kept here until the merge is done.
    std::vector<xPolyDataPtr> curves, patches;
    ExtractCurves(contours, curves);
    std::vector<xPolyData*> parts{mesh};
    for (const xPolyDataPtr& curve : curves) {
        patches.push_back(MakePolyData());
        // A failure at one curve returns before anything is merged, including the patches that are
        // already finished.
        if (const Status done = cover(curve->GetPoints(), mesh, rings, smoothing, patches.back().get(), job); !done)
            return done;
        parts.push_back(patches.back().get());
    }
    // Patches left empty by cover drop out in the merge.
    MergePolys(parts, mesh, false, false);
    return {};
}

Status FitSurfaceOnPoints(xPolyData* mesh, xPolyData* output, vtkPoints* curve, const float* axis) {
    if (!mesh || !output || !mesh->HasPointsPolys() || !curve || curve->GetNumberOfPoints() < 3) return {};
    constexpr double Step = 0.4, RingStep = 1;
    vtkNew<vtkPoints> samples;
    // A curve of length 10 gets 25 samples, 0.4 apart. One of length 1 would get only 2, too few
    // for a loop, so its own points are taken.
    if (const int count = static_cast<int>(LoopLength(curve, false) / Step); count >= 3)
        SamplePolyLine(curve, count, samples, true);
    else
        CopyPoints(curve, samples);
    vec3d middle;
    PointsCenter(samples, middle.data());
    // From here on a point is a pair of coordinates in the plane across the axis and a height
    // above it. The plane runs through the middle of the samples.
    const flat_frame frame(vec3d(vec3f(axis)), middle);
    double radius = 0;
    // This is all that the mesh is used for: the disc reaches a fifth further than its farthest
    // point.
    for (const vec3f& p : mesh->Points()) {
        const auto q = frame.flatten(vec3d(p));
        radius = std::max(radius, 1.2 * std::hypot(q[0], q[1]));
    }

    // The curve, a ring with the heights of the curve's nearest points, and an even grid between them.
    std::vector<ml::plane::point> flat;
    std::vector<double> heights;
    for (const vec3f& p : ml::vtk::range::points(samples)) {
        flat.push_back(frame.flatten(vec3d(p)));
        heights.push_back(dot(vec3d(p) - middle, frame.z));
    }
    // A farthest point at 10 gives a radius of 12 and 75 points on the ring; a small disc still
    // gets 12.
    const int onCurve = static_cast<int>(flat.size()),
              onRing = std::max(12, static_cast<int>(2 * M_PI * radius / RingStep));
    std::vector<float> ring(3 * onRing, 0);
    for (int i = 0; i < onRing; ++i) {
        const double angle = 2 * M_PI * i / onRing;
        const ml::plane::point p{radius * std::cos(angle), radius * std::sin(angle)};
        // Only the curve's samples are searched, not the ring points added so far. The position
        // has to be used before the push below, which may move the list's storage.
        const auto nearest = std::ranges::min_element(flat.begin(), flat.begin() + onCurve, {}, [&](const auto& q) {
            return std::hypot(p[0] - q[0], p[1] - q[1]);
        });
        ring[3 * i] = static_cast<float>(heights[nearest - flat.begin()]);
        flat.push_back(p);
    }
    // The nearest sample can jump from one ring point to the next, and the heights with it. They
    // are smoothed as z values of points that differ in nothing else.
    vtkNew<vtkPoints> ringHeights;
    for (int i = 0; i < onRing; ++i) ringHeights->InsertNextPoint(0, 0, ring[3 * i]);
    const float up[3] = {0, 0, 1};
    SmoothPointsAlongAxis(ringHeights, up, 6, 15);
    for (int i = 0; i < onRing; ++i) heights.push_back(ringHeights->GetPoint(i)[2]);
    // The order matters: samples first, then the ring, then everything whose height is still to be
    // found. The mask of fixed points relies on it.
    const int fixedCount = static_cast<int>(flat.size());
    std::vector<ml::plane::segment> sides;
    add_ring(sides, 0, onCurve);
    add_ring(sides, onCurve, fixedCount);
    // Rows at this distance, with every other one shifted by half a step, give equilateral
    // triangles. The remainder is -1 for odd negative rows, which counts as true as well.
    const double row = RingStep * std::sqrt(0.75);
    for (int j = static_cast<int>(-radius / row); j * row < radius; ++j)
        for (double x = -radius + (j % 2 ? RingStep / 2 : 0); x < radius; x += RingStep)
            if (std::hypot(x, j * row) < radius - RingStep / 2) flat.push_back({x, j * row});
    heights.resize(flat.size(), 0);

    ml::plane::triangulation t;
    if (t.run(flat, sides, {.split_crossings = true}) != ml::plane::outcome::ok)
        return Fail(Failure::Kind::NoResult, "The curve encloses no surface");
    // Where the curve crosses itself in the plane, the triangulation adds points. They go to the
    // end, where its triangles expect them, and their heights are solved for like those of the
    // grid.
    flat.insert(flat.end(), t.added().begin(), t.added().end());
    heights.resize(flat.size(), 0);
    const xPolyDataPtr surface = MakePolyData();
    vtkNew<vtkPoints> points;
    for (const auto& p : flat) points->InsertNextPoint(p[0], p[1], 0);
    surface->SetPoints(points);
    surface->SetPolys(make_polys(t.triangles()));

    const auto weights = BuildCotangentPointConnectivity(surface.get());
    // Each corner gets a third of its triangle's area. The cross product has twice the area as its
    // length, hence the 6: legs of 1 and 1 give each corner a sixth.
    std::vector<double> masses(flat.size(), 0);
    for (const auto& [a, b, c] : surface->Triangles())
        for (const long long p : {a, b, c})
            masses[p] += length(cross(surface->Points()[b] - surface->Points()[a],
                                      surface->Points()[c] - surface->Points()[a])) /
                         6;
    std::vector<unsigned char> fixed(flat.size(), 0);
    std::fill(fixed.begin(), fixed.begin() + fixedCount, 1);
    // The heights of the curve and the ring go in as given values; the zeros of the other points
    // are only placeholders for the solution.
    Eigen::MatrixXd values = Eigen::Map<Eigen::VectorXd>(heights.data(), static_cast<long>(heights.size()));
    if (!ml::sparse::fill_in(weights, masses, fixed, 2, values))
        return Fail(Failure::Kind::NoResult, "No surface runs through the curve");
    const auto placed = surface->Points();
    // Undoes the flattening: the place in the plane plus the solved height along the same axis.
    // The surface covers the whole disc and isn't trimmed to the curve.
    for (std::size_t i = 0; i < placed.size(); ++i)
        placed[i] = vec3f(frame.place(flat[i]) + frame.z * values(static_cast<long>(i), 0));
    surface->PointsModified();
    CopyMesh(surface.get(), output, false, false);
    return {};
}

}  // namespace xMeshLibrary
