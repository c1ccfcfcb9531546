/*
 * Times decimation and isotropic remeshing of the project against VTK and CGAL on one shared scan,
 * and measures the quality of what each produces. Scan builds the input once and CgalScan converts
 * it once; each benchmark loops over its algorithm and then passes its last result to Judge
 * outside the timed loop. CGAL results are first turned back into an xPolyData, so that all are
 * measured by the same code.
 */
#include <CGAL/Polygon_mesh_processing/remesh.h>
#include <CGAL/Simple_cartesian.h>
#include <CGAL/Surface_mesh.h>
#include <CGAL/Surface_mesh_simplification/Policies/Edge_collapse/Count_ratio_stop_predicate.h>
#include <CGAL/Surface_mesh_simplification/Policies/Edge_collapse/GarlandHeckbert_policies.h>
#include <CGAL/Surface_mesh_simplification/edge_collapse.h>
#include <benchmark/benchmark.h>
#include <vtkQuadricDecimation.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"
#include "testing/bench/Threads.h"
#include "testing/phantom/head.h"

/// On the scan of a jaw with 400,000 triangles. The argument is the number of threads. Beside the time stand the
/// largest and the mean distance between the result and the scan, in micrometres, and the angle that one corner in a
/// hundred is below.
namespace {

using ml::vec3d, ml::vec3f;
using kernel = CGAL::Simple_cartesian<double>;
using cgal_mesh = CGAL::Surface_mesh<kernel::Point_3>;

// Built on the first call and kept until the program ends. The benchmarks call it ahead of their
// loops, so that making the scan isn't timed.
xPolyData& Scan() {
    static const xPolyDataPtr scan = [] {
        const phantom::Mesh made = phantom::Head().Scan({.triangles = 400000});
        std::vector<ml::triangle_ids> triangles;
        for (const auto& [a, b, c] : made.triangles) triangles.push_back({a, b, c});
        xPolyDataPtr mesh = MakePolyData();
        vtkNew<vtkPoints> points;
        for (const auto& p : made.points) points->InsertNextPoint(p[0], p[1], p[2]);
        mesh->SetPoints(points);
        mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
        return mesh;
    }();
    return *scan;
}

/// From the points and the triangles' centres of `a` to `b`: the largest distance and the root of the mean square.
std::pair<double, double> Deviation(xPolyData& a, xPolyData& b) {
    const auto tree = b.polygon_tree();
    double most = 0, sum = 0;
    const auto look = [&](const vec3f& p) {
        // Squared distances are gathered, and the roots are taken once at the end.
        const double d = tree->closest(p).distance2;
        most = std::max(most, d);
        sum += d;
    };
    for (const vec3f& p : a.Points()) look(p);
    for (const auto& t : a.Triangles()) look((a.Points()[t[0]] + a.Points()[t[1]] + a.Points()[t[2]]) / 3.f);
    // The divisor matches the calls of look: one for each point and one for each triangle's
    // centre.
    return {std::sqrt(most), std::sqrt(sum / static_cast<double>(a.GetNumberOfPoints() + a.GetNumberOfPolys()))};
}

void Judge(benchmark::State& state, xPolyData& mesh) {
    std::vector<double> angles;
    for (const auto& t : mesh.Triangles())
        for (int k = 0; k < 3; ++k) {
            const vec3d a(mesh.Points()[t[k]]), u = vec3d(mesh.Points()[t[(k + 1) % 3]]) - a,
                                                v = vec3d(mesh.Points()[t[(k + 2) % 3]]) - a;
            // The arc tangent of sine and cosine parts stays exact near 0 and 180 degrees, where
            // an arc cosine loses digits, and needs no unit vectors. Sides (1,0,0) and (0,2,0)
            // give atan2(2, 0), which is 90 degrees.
            angles.push_back(std::atan2(length(cross(u, v)), dot(u, v)) * 180 / M_PI);
        }
    std::sort(angles.begin(), angles.end());
    state.counters["triangles"] = static_cast<double>(mesh.GetNumberOfPolys());
    const auto [most, mean] = Deviation(mesh, Scan());
    const auto [mostBack, meanBack] = Deviation(Scan(), mesh);
    // The worse of the two directions counts. Coordinates are in millimetres, so 0.02 becomes 20.
    state.counters["largest um"] = 1000 * std::max(most, mostBack);
    state.counters["error um"] = 1000 * std::max(mean, meanBack);
    // The angles are in ascending order, three a triangle: 40,000 triangles give 120,000 angles,
    // and entry 1200 is taken. The mesh must have at least one triangle.
    state.counters["angle1%"] = angles[angles.size() / 100];
    state.counters["least"] = angles[0];
}

const cgal_mesh& CgalScan() {
    static const cgal_mesh scan = [] {
        cgal_mesh mesh;
        // Vertices are numbered in the order they are added, so point i becomes vertex i and the
        // triangles' ids can be used unchanged below.
        for (const vec3f& p : Scan().Points()) mesh.add_vertex({p.x, p.y, p.z});
        const auto vertex = [](long long i) { return cgal_mesh::Vertex_index(static_cast<unsigned>(i)); };
        for (const auto& [a, b, c] : Scan().Triangles()) mesh.add_face(vertex(a), vertex(b), vertex(c));
        return mesh;
    }();
    return scan;
}
// Takes its own copy, because collect_garbage renumbers the mesh. Collapsed elements are only
// marked as removed until then; afterwards the vertices are numbered without gaps, in the order in
// which they are written out, and their indices serve as point ids.
void Judge(benchmark::State& state, cgal_mesh mesh) {
    mesh.collect_garbage();
    const xPolyDataPtr result = MakePolyData();
    vtkNew<vtkPoints> points;
    for (const auto v : mesh.vertices())
        points->InsertNextPoint(mesh.point(v).x(), mesh.point(v).y(), mesh.point(v).z());
    std::vector<ml::triangle_ids> triangles;
    for (const auto f : mesh.faces()) {
        // The halfedge's two ends and the end of the next one are the three corners, in the face's
        // own direction.
        const auto h = mesh.halfedge(f);
        triangles.push_back({mesh.source(h), mesh.target(h), mesh.target(mesh.next(h))});
    }
    result->SetPoints(points);
    result->SetPolys(ml::vtk::memory::make_polys(triangles));
    Judge(state, *result);
}

void Decimate(benchmark::State& state) {
    const Threads threads(state);
    Scan();
    const xPolyDataPtr out = MakePolyData();
    for (auto _ : state)
        if (!xMeshLibrary::Decimate(&Scan(), out.get(), 0.9f, 1, false)) state.SkipWithError("failed");
    Judge(state, *out);
}
void DecimateVtk(benchmark::State& state) {
    vtkNew<vtkQuadricDecimation> filter;
    filter->SetInputData(&Scan());
    // A reduction of 0.9 leaves a tenth: about 40,000 of 400,000 triangles.
    filter->SetTargetReduction(0.9);
    for (auto _ : state) {
        // A filter whose input and settings are unchanged doesn't run again on Update. Without
        // this only the first round would do any work.
        filter->Modified();
        filter->Update();
    }
    const xPolyDataPtr out = MakePolyData();
    out->DeepCopy(filter->GetOutput());
    Judge(state, *out);
}
void DecimateCgal(benchmark::State& state) {
    namespace SMS = CGAL::Surface_mesh_simplification;
    cgal_mesh mesh;
    for (auto _ : state) {
        // The collapse changes the mesh in place, so each round needs a fresh copy, made while the
        // clock stands still.
        state.PauseTiming();
        mesh = CgalScan();
        state.ResumeTiming();
        // Made anew for each round, since the quadrics belong to this copy of the mesh. Their cost
        // is part of the time.
        const SMS::GarlandHeckbert_plane_policies<cgal_mesh, kernel> policies(mesh);
        // This ratio counts the edges that remain, not those removed. In a closed mesh there are
        // three edges to two triangles, so a tenth of the edges means about a tenth of the
        // triangles.
        SMS::edge_collapse(mesh, SMS::Count_ratio_stop_predicate<cgal_mesh>(0.1),
                           CGAL::parameters::get_cost(policies.get_cost()).get_placement(policies.get_placement()));
    }
    Judge(state, mesh);
}

// Both remeshers get the same edge length and number of rounds, or their times couldn't be
// compared.
constexpr double Length = 0.2;
constexpr int Rounds = 3;

void Remesh(benchmark::State& state) {
    const Threads threads(state);
    Scan();
    const xPolyDataPtr out = MakePolyData();
    std::vector<unsigned char> none;
    for (auto _ : state) {
        Scan().PointsModified();  // no search tree is left from the last time
        if (!xOpenMeshLibrary::IsotropicRemesher(&Scan(), Length, none, out.get(), false, true, Rounds, false))
            state.SkipWithError("failed");
    }
    Judge(state, *out);
}
void RemeshCgal(benchmark::State& state) {
    namespace PMP = CGAL::Polygon_mesh_processing;
    cgal_mesh mesh;
    for (auto _ : state) {
        // As in decimation, remeshing works in place, and copying the scan isn't to be timed.
        state.PauseTiming();
        mesh = CgalScan();
        state.ResumeTiming();
        PMP::isotropic_remeshing(mesh.faces(), Length, mesh, PMP::parameters::number_of_iterations(Rounds));
    }
    Judge(state, mesh);
}

BENCHMARK(Decimate)->Name("decimation/ours")->Apply(AtOneAndEight);
BENCHMARK(DecimateVtk)->Name("decimation/vtkQuadricDecimation")->Apply(Once);
BENCHMARK(DecimateCgal)->Name("decimation/CGAL")->Apply(Once);
BENCHMARK(Remesh)->Name("isotropic remeshing/ours")->Apply(AtOneAndEight);
BENCHMARK(RemeshCgal)->Name("isotropic remeshing/CGAL")->Apply(Once);

}  // namespace
