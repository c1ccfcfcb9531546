/*
 * Compares the time that bridges::Unite needs for a bridge of six crowns with that of CGAL's
 * corefinement on the same meshes. Both benchmarks take their input from Crowns(), which builds it
 * once, and report the triangles of the result as a counter.
 */
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/tests/shapes.h"
#include "testing/bench/Threads.h"

namespace {

using cgal_mesh = CGAL::Surface_mesh<CGAL::Exact_predicates_inexact_constructions_kernel::Point_3>;

/// Six crowns in a row that reach into each other, of 40,000 triangles each.
const std::vector<xPolyDataPtr>& Crowns() {
    static const std::vector<xPolyDataPtr> crowns = [] {
        std::vector<xPolyDataPtr> all;
        // Neighbours are at most about 9.4 apart, with a radius of 5 each, so they overlap all
        // along the curved row.
        for (int i = 0; i < 6; ++i)
            all.push_back(MakeBall(100, 5, {9.f * static_cast<float>(i), 0.3f * static_cast<float>(i * i), 0}, 0.2f));
        return all;
    }();
    return crowns;
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    std::vector<xPolyData*> crowns;
    // Plain pointers will do, as the static list in Crowns() owns the meshes to the end of the
    // program.
    for (const xPolyDataPtr& crown : Crowns()) crowns.push_back(crown.get());
    for (auto _ : state) {
        const auto bridge = bridges::Unite(crowns, {});
        if (!bridge) return state.SkipWithError(bridge.error().text.c_str());
        state.counters["triangles"] = static_cast<double>((*bridge)->GetNumberOfPolys());
    }
}

void Cgal(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        // The union is written into the first mesh and corefinement changes its inputs, so each
        // round needs new ones. They are built while the clock stands still.
        std::vector<cgal_mesh> crowns(Crowns().size());
        for (std::size_t i = 0; i < crowns.size(); ++i) {
            // Vertices are added in their old order, so the corner numbers of the triangles stay
            // valid.
            for (const vec3f& p : Crowns()[i]->Points()) crowns[i].add_vertex({p.x, p.y, p.z});
            for (const auto& [a, b, c] : Crowns()[i]->Triangles())
                crowns[i].add_face(cgal_mesh::Vertex_index(static_cast<unsigned>(a)),
                                   cgal_mesh::Vertex_index(static_cast<unsigned>(b)),
                                   cgal_mesh::Vertex_index(static_cast<unsigned>(c)));
        }
        state.ResumeTiming();
        // The first mesh gathers the union, one crown after the other.
        for (std::size_t i = 1; i < crowns.size(); ++i)
            CGAL::Polygon_mesh_processing::corefine_and_compute_union(crowns[0], crowns[i], crowns[0]);
        state.counters["triangles"] = static_cast<double>(crowns[0].number_of_faces());
    }
}

}  // namespace

BENCHMARK(Ours)->Name("bridge of six units/ours")->Apply(AtOneAndEight);
BENCHMARK(Cgal)->Name("bridge of six units/CGAL corefinement")->Apply(AtOneAndEight);
