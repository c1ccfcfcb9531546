#include <benchmark/benchmark.h>
#include <vtkTransform.h>

#include "VexelCAD/library/sculpt/xFreeFormTool.h"
#include "VexelCAD/library/tests/shapes.h"

/// One dab, on balls of as many thousand triangles. The brush covers some 2,500 points on each.
namespace {

struct Brush {
    explicit Brush(benchmark::State& state)
        : mesh(MakeBall(static_cast<int>(std::sqrt(state.range(0) * 1000 / 4)), 30)),
          radius(30 * std::sqrt(4 * 4000.f / (500.f * static_cast<float>(state.range(0))))),
          tool(mesh.get(), transform, protection) {
        tool.begin_stroke();
    }
    /// Beside the poles, where the triangles are even.
    int Next() {
        angle += 0.01f;
        return tool.closest_vertex({30 * std::cos(angle), 30 * std::sin(angle), 0});
    }
    vec3f At(int point) const { return mesh->Points()[point]; }

    xPolyDataPtr mesh;
    float radius, angle = 0;
    vtkNew<vtkTransform> transform;
    std::vector<unsigned char> protection;
    xml::xFreeFormTool tool;
};

template <class Dab>
void Run(benchmark::State& state, Dab&& dab) {
    Brush brush(state);
    for (auto _ : state) {
        const int vertex = brush.Next();
        dab(brush, vertex, brush.At(vertex));
    }
    state.counters["points"] = static_cast<double>(brush.tool.GetNodesInsideRegion().size());
}

void Add(benchmark::State& state) {
    Run(state, [](Brush& b, int v, const vec3f& p) { b.tool.LocalAddRemoveMaterial(v, p, b.radius, 0.05f); });
}
void Smooth(benchmark::State& state) {
    Run(state, [](Brush& b, int v, const vec3f& p) { b.tool.LocalLaplacianSmoothing(v, p, b.radius, 1, 15, false); });
}
void Scrape(benchmark::State& state) {
    Run(state, [](Brush& b, int v, const vec3f&) { b.tool.LocalScrape(v, b.radius, 0.1f); });
}
void Remesh(benchmark::State& state) {
    static constexpr std::array Steps{
        ml::csg::remesh_operation_t::split_long_edges, ml::csg::remesh_operation_t::collapse_short_edges,
        ml::csg::remesh_operation_t::flip_edges, ml::csg::remesh_operation_t::relax_area_normals};
    Run(state, [](Brush& b, int v, const vec3f& p) {
        b.tool.UpdateLocalRegion(v, p, b.radius);
        b.tool.local_remesh(v, p, b.radius, Steps, {1, b.tool.mean_edge_length(), 3, 0.1f, 7});
    });
}
void Start(benchmark::State& state) {
    Brush brush(state);
    for (auto _ : state) {
        brush.mesh->Modified();
        const xml::xFreeFormTool tool(brush.mesh.get(), brush.transform, brush.protection);
    }
}

#define DABS(Case) \
    BENCHMARK(Case)->Name(#Case "/ours")->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime()
DABS(Add);
DABS(Smooth);
DABS(Scrape);
DABS(Remesh);
DABS(Start);

}  // namespace
