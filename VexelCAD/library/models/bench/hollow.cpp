/*
 * Times the cutting of a hollow, a socket and the space below the floor out of a dense model, once
 * with the library's own chain and once with CGAL, and also the making of a whole model from a
 * scan. The two cutting benchmarks share one set of meshes, built on first use before the timed
 * loop, and take the cuts in the same order. Both report the volume that is left, so that their
 * results can be compared.
 */
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Polygon_mesh_processing/measure.h>
#include <CGAL/Polygon_mesh_processing/orient_polygon_soup.h>
#include <CGAL/Polygon_mesh_processing/polygon_soup_to_polygon_mesh.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "testing/bench/Threads.h"

namespace {

using cgal_mesh = CGAL::Surface_mesh<CGAL::Exact_predicates_inexact_constructions_kernel::Point_3>;
namespace processing = CGAL::Polygon_mesh_processing;

xPolyDataPtr DenseScan() {
    return MakeArch({.triangles = 800'000});
}

/// A jaw on its base, and what is cut out of it: the hollow, the socket of a die, and all below the floor.
struct Model {
    xPolyDataPtr body;
    std::vector<xPolyDataPtr> cuts;

    Model() {
        xModelBuilder::ModelShape shape;
        shape.Up = {0, 0, 1};
        // Here and below, value() throws on a failure, so no benchmark runs on half-built parts.
        auto base = xModelBuilder::CreateBase(DenseScan().get(), {}, shape).value();
        body = std::move(base.Body);
        xPolyDataPtr hollow = MakePolyData();
        // The offset works in place, so the hollow gets a mesh object of its own and the body
        // stays as the thing to cut from.
        hollow->ShallowCopy(body.get());
        xVolumeLibrary::MeshVolumeOffset(hollow.get(), -2, true, 0, false, 400, true).value();
        xMeshLibrary::Decimate(hollow.get(), hollow.get(), 0.75f, 1, true).value();
        cuts.push_back(std::move(hollow));

        const phantom::Head head;
        const auto& gap = *std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
        // The ball of radius 1 becomes an ellipsoid around the gap's crest, with half axes of 4, 4
        // and 12.
        cuts.push_back(MakeBall(60, 1));
        for (vec3f& p : cuts.back()->Points())
            p = vec3f(ml::vec3d(gap.crest.data()) + ml::vec3d(4 * p.x, 4 * p.y, 12 * p.z));
        // The top lies at the floor. From there the box reaches 99 down, and 99 to each side of
        // the origin.
        cuts.push_back(MakeBoxes({{{-99, -99, base.Floor - 99}, {99, 99, base.Floor}}},
                                 {ml::vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}}));
    }
};

const Model& Parts() {
    static const Model model{};
    return model;
}

/// Where the scan touches itself, more than two triangles meet at an edge. CGAL needs points of their own there.
cgal_mesh ForCgal(xPolyData* mesh) {
    std::vector<cgal_mesh::Point> points;
    std::vector<std::array<std::size_t, 3>> triangles;
    for (const vec3f& p : mesh->Points()) points.emplace_back(p.x, p.y, p.z);
    for (const auto& [a, b, c] : mesh->Triangles())
        triangles.push_back({static_cast<std::size_t>(a), static_cast<std::size_t>(b), static_cast<std::size_t>(c)});
    // Copies points where the surface isn't manifold and turns neighbouring triangles the same
    // way, as the conversion to a mesh below requires.
    processing::orient_polygon_soup(points, triangles);
    cgal_mesh result;
    processing::polygon_soup_to_polygon_mesh(points, triangles, result);
    return result;
}

void CutsOurs(benchmark::State& state) {
    const Model& model = Parts();
    const Threads threads(state);
    for (auto _ : state) {
        xPolyDataPtr body = MakePolyData();
        body->ShallowCopy(model.body.get());
        // The chain puts each result in the place of its own pointer, so the shared body is still
        // whole for the next pass.
        SolidChain chain(std::move(body), 3, Job::Silent());
        // No step is checked here: after a failure the later ones do nothing, and Take returns the
        // first error.
        for (const xPolyDataPtr& cut : model.cuts) chain.Subtract("cut", cut.get());
        const auto made = chain.Take();
        if (!made) return state.SkipWithError(made.error().text.c_str());
        state.counters["volume"] = (*made)->ComputeVolume();
    }
}

void CutsCgal(benchmark::State& state) {
    const Model& model = Parts();
    for (auto _ : state) {
        // CGAL refines both meshes and writes the difference into the body, so each pass needs
        // fresh ones. Making them is kept out of the measured time.
        state.PauseTiming();
        cgal_mesh body = ForCgal(model.body.get());
        std::vector<cgal_mesh> cuts;
        for (const xPolyDataPtr& cut : model.cuts) cuts.push_back(ForCgal(cut.get()));
        state.ResumeTiming();
        // Each difference is the input of the next one, so a cut that fails ends the benchmark.
        for (cgal_mesh& cut : cuts)
            if (!processing::corefine_and_compute_difference(body, cut, body))
                return state.SkipWithError(
                    ("cut " + std::to_string(&cut - cuts.data()) + " gives no valid result").c_str());
        state.counters["volume"] = processing::volume(body);
    }
}

/// From the scan to the file, as the program does it.
void Whole(benchmark::State& state) {
    // Made outside the loop, so that the time covers the model and not the making of the scan.
    const xPolyDataPtr scan = DenseScan();
    const Threads threads(state);
    xModelBuilder::ModelShape shape;
    shape.Up = {0, 0, 1};
    for (auto _ : state)
        if (const auto made = xModelBuilder::CreateModel(scan.get(), {}, shape); !made)
            return state.SkipWithError(made.error().text.c_str());
}

}  // namespace

BENCHMARK(CutsOurs)->Name("hollow model of 800,000 with a die/ours")->Apply(Once);
BENCHMARK(CutsCgal)->Name("hollow model of 800,000 with a die/CGAL")->Apply(Once);
BENCHMARK(Whole)->Name("hollow model from a scan of 800,000/ours")->Apply(Once);
