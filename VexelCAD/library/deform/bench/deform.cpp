/*
 * Times smoothing, surface distances, deformation and dragging on one ball, and sets all but the
 * dragging against VTK or CGAL. Each benchmark also reports counters: how far the result is from
 * the known ball, from the great-circle distance or from the old edge lengths, or for dragging how
 * many points took part. Ball() is built once and shared, so smoothing works on copies of it.
 * Point ids are the same in the CGAL mesh, which lets both sides use one seed and the same error
 * functions.
 */
#include <CGAL/Heat_method_3/Surface_mesh_geodesic_distances_3.h>
#include <CGAL/Simple_cartesian.h>
#include <CGAL/Surface_mesh.h>
#include <CGAL/Surface_mesh_deformation.h>
#include <benchmark/benchmark.h>
#include <vtkSmoothPolyDataFilter.h>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/xLaplacianDeformation.h"
#include "VexelCAD/library/deform/xLocalizedMeshDeformation.h"
#include "VexelCAD/library/tests/shapes.h"
#include "testing/bench/Threads.h"

/// Each on a ball of radius 10 with 100,000 points.
namespace {

constexpr int Rings = 224;
constexpr float Radius = 10;
constexpr int Rounds = 20;  // of smoothing

using Kernel = CGAL::Simple_cartesian<double>;
using Mesh = CGAL::Surface_mesh<Kernel::Point_3>;

const xPolyDataPtr& Ball() {
    static const xPolyDataPtr ball = MakeBall(Rings, Radius);
    return ball;
}

// Vertices are added in the order of our points, so that CGAL's indices are ours; the faces and
// the seed rely on it.
Mesh ToCgal(xPolyData& from) {
    Mesh mesh;
    for (const vec3f& p : from.Points()) mesh.add_vertex({p.x, p.y, p.z});
    for (const auto& t : from.Triangles())
        mesh.add_face(Mesh::Vertex_index(t[0]), Mesh::Vertex_index(t[1]), Mesh::Vertex_index(t[2]));
    return mesh;
}

xPolyDataPtr NoisyBall() {
    xPolyDataPtr ball = MakePolyData();
    ball->DeepCopy(Ball().get());
    const std::vector<vec3f> noise = RandomPoints(static_cast<int>(ball->Points().size()), 0.03f);
    // Moves the point along its radius, so that the noise shows in full as a change of distance
    // from the centre. Only x of each random point is used.
    for (std::size_t i = 0; i < noise.size(); ++i) ball->Points()[i] += normalized(ball->Points()[i]) * noise[i].x;
    ball->PointsModified();
    return ball;
}

/// How far the surface is from the ball that it was, in micrometres.
double Roughness(std::span<const vec3f> points) {
    double sum = 0;
    // On a perfect ball each point's length is the radius, so a length of 10.02 counts as 0.02, or
    // 20 micrometres with millimetres as the unit.
    for (const vec3f& p : points) sum += std::abs(length(p) - Radius);
    return 1000 * sum / static_cast<double>(points.size());
}

void SmoothOurs(benchmark::State& state) {
    const Threads threads(state);
    const xPolyDataPtr noisy = NoisyBall(), ball = MakePolyData();
    for (auto _ : state) {
        state.PauseTiming();
        // Smoothing works in place, so each pass starts from a fresh noisy copy whose making isn't
        // timed. The last result stays in `ball` for the error.
        ball->DeepCopy(noisy.get());
        state.ResumeTiming();
        xMeshLibrary::SmoothMesh(ball.get(), true, false, false, Rounds, 1);
    }
    state.counters["error um"] = Roughness(ball->Points());
}
BENCHMARK(SmoothOurs)->Name("smoothing/ours")->Apply(AtOneAndEight);

void SmoothVtk(benchmark::State& state) {
    const Threads threads(state);
    const xPolyDataPtr noisy = NoisyBall();
    vtkNew<vtkSmoothPolyDataFilter> filter;
    filter->SetInputData(noisy.get());
    filter->SetNumberOfIterations(Rounds);
    filter->SetRelaxationFactor(1);
    // A limit of 0 keeps the filter from stopping once points move little, so that it does as many
    // rounds as ours.
    filter->SetConvergence(0);
    for (auto _ : state) {
        // Without this the pipeline would find its output up to date, and Update would do nothing
        // from the second pass on.
        filter->Modified();
        filter->Update();
    }
    state.counters["error um"] = Roughness(ml::vtk::range::points(filter->GetOutput()));
}
BENCHMARK(SmoothVtk)->Name("smoothing/vtkSmoothPolyDataFilter")->Apply(AtOneAndEight);

template <class Distance>
void ReportErrors(benchmark::State& state, int seed, Distance&& distance) {
    const auto points = Ball()->Points();
    double sum = 0, worst = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // The angle between both points times the radius is the way along the great circle. A
        // quarter turn gives atan2(100, 0) = 1.571 and thus 15.71.
        const double truth = Radius * std::atan2(length(cross(points[seed], points[i])), dot(points[seed], points[i]));
        // So near the seed, a small slip would make a huge relative error.
        if (truth < 1) continue;
        const double error = std::abs(distance(i) - truth) / truth;
        sum += error;
        worst = std::max(worst, error);
    }
    state.counters["error %"] = 100 * sum / static_cast<double>(points.size());
    state.counters["worst %"] = 100 * worst;
}

constexpr int Seed = 40000;

void DistanceOurs(benchmark::State& state, bool prepared) {
    const Threads threads(state);
    std::vector<float> distances;
    for (auto _ : state) {
        // Marks the triangles as changed, so that the search can't reuse what the mesh kept from
        // an earlier one.
        if (!prepared) Ball()->PolysModified();
        xMeshLibrary::ComputeDistanceFieldFromPoints(Ball().get(), std::vector<long long>{Seed}, distances, 1000);
    }
    ReportErrors(state, Seed, [&](std::size_t i) { return distances[i]; });
}
BENCHMARK_CAPTURE(DistanceOurs, first, false)->Name("surface distance/ours")->Apply(AtOneAndEight);
BENCHMARK_CAPTURE(DistanceOurs, again, true)->Name("surface distance again/ours")->Apply(AtOneAndEight);

/// With `prepared` the mesh has served such a search before.
void DistanceCgal(benchmark::State& state, bool prepared) {
    const Threads threads(state);
    using Heat = CGAL::Heat_method_3::Surface_mesh_geodesic_distances_3<Mesh>;
    const Mesh mesh = ToCgal(*Ball());
    std::vector<double> values(mesh.number_of_vertices());
    const auto distances = CGAL::make_property_map(values);
    auto heat = std::make_unique<Heat>(mesh);
    const auto search = [&] {
        // The same object serves many searches, and its sources would pile up otherwise.
        heat->clear_sources();
        heat->add_source(Mesh::Vertex_index(Seed));
        heat->estimate_geodesic_distances(distances);
    };
    // One untimed search comes first, so that with `prepared` no first-time work falls into the
    // loop.
    search();
    for (auto _ : state) {
        if (!prepared) heat = std::make_unique<Heat>(mesh);
        search();
    }
    ReportErrors(state, Seed, [&](std::size_t i) { return values[i]; });
}
BENCHMARK_CAPTURE(DistanceCgal, first, false)->Name("surface distance/CGAL heat method")->Apply(AtOneAndEight);
BENCHMARK_CAPTURE(DistanceCgal, again, true)->Name("surface distance again/CGAL heat method")->Apply(AtOneAndEight);

constexpr int Steps = 5;  // of deformation, from rest

/// Points around the pole are dragged, those around the other one are held.
bool Dragged(const vec3f& p) {
    return p.z > 9;
}
bool Held(const vec3f& p) {
    return p.z < -9;
}

/// By how much edges change their length, as the root of the mean square.
template <class Place>
void ReportStretch(benchmark::State& state, Place&& place) {
    const auto points = Ball()->Points();
    double sum = 0;
    for (const auto& t : Ball()->Triangles())
        for (int k = 0; k < 3; ++k) {
            const long long a = t[k], b = t[(k + 1) % 3];
            // An edge of 0.1 that becomes 0.11 counts as 0.1. On the closed ball an edge comes up
            // once for each of its two triangles, which leaves the mean as it is.
            const double change = distance(place(a), place(b)) / distance(points[a], points[b]) - 1;
            sum += change * change;
        }
    state.counters["error %"] = 100 * std::sqrt(sum / (3. * static_cast<double>(Ball()->Triangles().size())));
}

void DeformOurs(benchmark::State& state) {
    const Threads threads(state);
    const auto points = Ball()->Points();
    std::vector<unsigned char> moving, fixed;
    for (const vec3f& p : points) {
        moving.push_back(Dragged(p));
        fixed.push_back(Held(p));
    }
    xLocalizedMeshDeformation deformation;
    // Without what keeps moves local, which the other one doesn't know.
    deformation.Initialize(Ball().get(), moving, fixed, {.sparsityWeight = 0, .rho = 1e-6, .iterations = Steps});
    xLocalizedMeshDeformation::Points targets, out;
    // Targets follow the order of GetMovingIds, one for each moving point.
    for (const int id : deformation.GetMovingIds()) targets.emplace_back(points[id] + vec3f(1, 0, 1));
    for (auto _ : state) {
        deformation.ResetCurrentToRest();
        deformation.Deform(targets, out);
    }
    ReportStretch(state, [&](long long i) { return out[i]; });
}
BENCHMARK(DeformOurs)->Name("deformation/ours")->Apply(AtOneAndEight);

void DeformCgal(benchmark::State& state) {
    const Threads threads(state);
    Mesh mesh = ToCgal(*Ball());
    CGAL::Surface_mesh_deformation<Mesh> deformation(mesh);
    const auto points = Ball()->Points();
    for (const auto v : mesh.vertices()) {
        deformation.insert_roi_vertex(v);
        // Held points are controls that never get a target, so they stay where they are.
        if (Dragged(points[v]) || Held(points[v])) deformation.insert_control_vertex(v);
    }
    deformation.preprocess();
    for (auto _ : state) {
        deformation.reset();
        // Targets build on mesh.point, which reset has just put back to rest; otherwise the cap
        // would travel on with each pass.
        for (const auto v : mesh.vertices())
            if (Dragged(points[v])) deformation.set_target_position(v, mesh.point(v) + Kernel::Vector_3(1, 0, 1));
        // A tolerance of 0 switches off the early stop by energy, so that all steps run.
        deformation.deform(Steps, 0);
    }
    ReportStretch(state, [&](long long i) {
        const auto& p = mesh.point(Mesh::Vertex_index(static_cast<unsigned>(i)));
        return vec3f(ml::vec3d(p.x(), p.y(), p.z()));
    });
}
BENCHMARK(DeformCgal)->Name("deformation/CGAL")->Apply(AtOneAndEight);

/// The region around a point of the ball that is dragged by it, with what is held around the region.
void DragOurs(benchmark::State& state, bool prepared) {
    const Threads threads(state);
    constexpr int Dragged = 60000;
    const auto points = Ball()->Points();
    // The points with a weight and a target must lead: the dragged one, then the ring that is
    // held. The free ones are appended once weights and targets have their sizes.
    std::vector<int> region{Dragged}, free;
    for (int i = 0; i < static_cast<int>(points.size()); ++i) {
        const float d = distance(points[i], points[Dragged]);
        if (i != Dragged && d < 2) free.push_back(i);
        if (d >= 2 && d < 2.3f) region.push_back(i);
    }
    const std::vector<double> weights(region.size(), 0.5);
    std::vector<ml::vec3d> targets;
    // The dragged point goes out by 10% of the radius, which is 1; the ring keeps its place.
    for (const int id : region) targets.emplace_back(points[id] * (id == Dragged ? 1.1f : 1.f));
    region.insert(region.end(), free.begin(), free.end());
    xLaplacianDeformation deformation(Ball().get());
    deformation.InitializeDeformation(region, weights);
    for (auto _ : state) {
        if (!prepared) deformation.InitializeDeformation(region, weights);
        deformation.ExecuteDeformation(targets);
    }
    state.counters["points"] = static_cast<double>(region.size());
}
BENCHMARK_CAPTURE(DragOurs, first, false)->Name("drag/first")->Apply(AtOneAndEight);
BENCHMARK_CAPTURE(DragOurs, again, true)->Name("drag/again")->Apply(AtOneAndEight);

}  // namespace
