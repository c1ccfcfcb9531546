/*
 * Times the subtraction of meshes by this library and by CGAL's corefinement on the same inputs: a
 * wavy bowl minus six pins, one ball minus another, and an offset cast minus a ball. The inputs
 * are built once, on first use and before the timed loop, and are shared by both sides. Each
 * iteration copies them with the clock stopped and then cuts with one tool after another, each cut
 * starting from the result of the last.
 */
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "testing/bench/Cast.h"
#include "testing/bench/Threads.h"

namespace {

using cgal_mesh = CGAL::Surface_mesh<CGAL::Exact_predicates_inexact_constructions_kernel::Point_3>;
namespace processing = CGAL::Polygon_mesh_processing;

/// A bowl with a wavy wall, as thick as a surgical guide, of 250,000 triangles.
const xPolyDataPtr& Guide() {
    // The upper half of a ball becomes the outside of the bowl, and the lower half is folded up
    // behind it as the inside. They stay joined at the equator, where both reach 1.7 * pi / 2 =
    // 2.67 radians from the top.
    static const xPolyDataPtr guide = [] {
        xPolyDataPtr mesh = MakeBall(250, 1);
        for (vec3f& p : mesh->Points()) {
            // Rounding can take z slightly past 1, where acos would give NaN.
            const double polar = std::acos(std::clamp(p.z, -1.f, 1.f)), azimuth = std::atan2(p.y, p.x);
            const bool outer = polar < M_PI / 2;
            const double down = 1.7 * (outer ? polar : M_PI - polar);
            // Both sides have the same wave, so the wall is 30 - 27.5 = 2.5 thick along every ray.
            const double r = (outer ? 30 : 27.5) + .4 * std::sin(9 * down) * std::sin(11 * azimuth);
            p = vec3f(ml::vec3d(r * std::sin(down) * std::cos(azimuth), r * std::sin(down) * std::sin(azimuth),
                                r * std::cos(down)));
        }
        return mesh;
    }();
    return guide;
}

/// Six pins through the wall, where sleeves go.
const std::vector<xPolyDataPtr>& Sleeves() {
    static const std::vector<xPolyDataPtr> sleeves = [] {
        std::vector<xPolyDataPtr> all;
        for (int i = 0; i < 6; ++i) {
            const float angle = static_cast<float>(i * M_PI / 3);
            all.push_back(MakeBall(32, 1));
            for (vec3f& p : all.back()->Points()) {  // a ball's sides made straight
                // Brings every point at least 1/3 from the axis out to radius 1: at 0.5 the factor
                // is 1 / 0.5 = 2. Points nearer the axis form the caps, and the lower limit avoids
                // dividing by zero at the poles.
                const float wide = std::min(1.f, 3 * std::hypot(p.x, p.y)) / std::max(std::hypot(p.x, p.y), 1e-6f);
                // At 15 from the axis the wall lies, without its wave, between z = 23.0 and 26.0.
                // The pins reach from 13 to 37 and so pass right through.
                p = {p.x * wide * 2.6f + 15 * std::cos(angle), p.y * wide * 2.6f + 15 * std::sin(angle), p.z * 12 + 25};
            }
        }
        return all;
    }();
    return sleeves;
}

const std::array<xPolyDataPtr, 2>& Spheres() {
    // The centres are sqrt(25 + 1 + 4) = 5.5 apart, so balls of radius 10 cross.
    static const std::array<xPolyDataPtr, 2> spheres{MakeBall(354, 10), MakeBall(354, 10, {5, 1, 2})};
    return spheres;
}

cgal_mesh ForCgal(xPolyData* mesh) {
    cgal_mesh result;
    // Vertices are numbered in the order they are added, so the ids in the triangles fit without a
    // map. The mesh has to be manifold, as Surface_mesh holds nothing else.
    for (const vec3f& p : mesh->Points()) result.add_vertex({p.x, p.y, p.z});
    for (const auto& [a, b, c] : mesh->Triangles())
        result.add_face(cgal_mesh::Vertex_index(static_cast<unsigned>(a)),
                        cgal_mesh::Vertex_index(static_cast<unsigned>(b)),
                        cgal_mesh::Vertex_index(static_cast<unsigned>(c)));
    return result;
}

/// All bodies are new to the program, as those of a file are.
void OursSubtract(benchmark::State& state, xPolyData* from, const std::vector<xPolyData*>& cutters) {
    const Threads threads(state);
    for (auto _ : state) {
        state.PauseTiming();
        // Combine leaves its result in the body, so a second iteration on the same one would cut
        // what is already cut.
        const xPolyDataPtr body = Fresh(from);
        std::vector<xPolyDataPtr> tools;
        for (xPolyData* const cutter : cutters) tools.push_back(Fresh(cutter));
        state.ResumeTiming();
        for (const xPolyDataPtr& tool : tools)
            if (const Status cut = xMeshLibrary::Combine(body.get(), tool.get(), BooleanDifference, Job::Silent());
                !cut)
                return state.SkipWithError(cut.error().text.c_str());
        state.counters["triangles"] = static_cast<double>(body->GetNumberOfPolys());
    }
}

void CgalSubtract(benchmark::State& state, xPolyData* from, const std::vector<xPolyData*>& cutters) {
    for (auto _ : state) {
        state.PauseTiming();
        cgal_mesh body = ForCgal(from);
        std::vector<cgal_mesh> tools;
        for (xPolyData* const cutter : cutters) tools.push_back(ForCgal(cutter));
        state.ResumeTiming();
        // Corefinement also divides the faces of the tool along the common lines, so the tools
        // need new copies as well.
        for (cgal_mesh& tool : tools) processing::corefine_and_compute_difference(body, tool, body);
        state.counters["triangles"] = static_cast<double>(body.number_of_faces());
    }
}

// The pointers own nothing; the meshes have to outlive them.
std::vector<xPolyData*> Plain(const std::vector<xPolyDataPtr>& meshes) {
    std::vector<xPolyData*> result;
    for (const xPolyDataPtr& mesh : meshes) result.push_back(mesh.get());
    return result;
}

/// What lies 0.5 mm around a cast, and a ball at its rim that is as large as a tooth.
const std::array<xPolyDataPtr, 2>& CastAndBall() {
    static const std::array<xPolyDataPtr, 2> both = [] {
        xPolyDataPtr body = Fresh(Cast());
        xVolumeLibrary::MeshVolumeOffset(body.get(), 0.5f, true, 0, false, 250, false).value();
        // Copied before the body is moved away. The ball's centre is a point of the offset
        // surface, so the ball cuts through it.
        const vec3f at = body->Points()[0];
        return std::array{std::move(body), MakeBall(60, 5, at)};
    }();
    return both;
}

void CastOurs(benchmark::State& state) {
    OursSubtract(state, CastAndBall()[0].get(), {CastAndBall()[1].get()});
}
void CastCgal(benchmark::State& state) {
    CgalSubtract(state, CastAndBall()[0].get(), {CastAndBall()[1].get()});
}
void GuideOurs(benchmark::State& state) {
    OursSubtract(state, Guide().get(), Plain(Sleeves()));
}
void GuideCgal(benchmark::State& state) {
    CgalSubtract(state, Guide().get(), Plain(Sleeves()));
}
void SpheresOurs(benchmark::State& state) {
    OursSubtract(state, Spheres()[0].get(), {Spheres()[1].get()});
}
void SpheresCgal(benchmark::State& state) {
    CgalSubtract(state, Spheres()[0].get(), {Spheres()[1].get()});
}

}  // namespace

// Both entries of a pair share the name before the slash, so a filter can pick a case or a
// library.
BENCHMARK(GuideOurs)->Name("guide minus six sleeves/ours")->Apply(AtOneAndEight);
BENCHMARK(GuideCgal)->Name("guide minus six sleeves/CGAL")->Apply(AtOneAndEight);
BENCHMARK(SpheresOurs)->Name("spheres of 500,000/ours")->Apply(AtOneAndEight);
BENCHMARK(SpheresCgal)->Name("spheres of 500,000/CGAL")->Apply(AtOneAndEight);
BENCHMARK(CastOurs)->Name("cast minus a ball/ours")->Apply(AtOneAndEight);
BENCHMARK(CastCgal)->Name("cast minus a ball/CGAL")->Apply(AtOneAndEight);
