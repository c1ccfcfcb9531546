/*
 * Measures tracing a margin line and preparing a scan, each against a VTK filter on the same mesh.
 * All four benchmarks share one phantom scan, and the tracing ones also share four clicks. Both
 * tracers report how far their last line lies from the true margin, so that speed can be read
 * together with accuracy. The names pair up by the part before the slash.
 */
#include <vtkCurvatures.h>
#include <vtkDijkstraGraphGeodesicPath.h>

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "testing/bench/Threads.h"

/// One margin on a scan with 400,000 triangles, through four clicks beside it; and what is made once for the scan.
namespace {

// The members depend on their order: `margin` and `scan` are both initialised from `head`, and the
// constructor needs the two of them for the clicks.
struct Stump {
    phantom::Head head = MakePrepared({35});
    const phantom::Line& margin = head.Truth().margins[0].line;
    xPolyDataPtr scan = ToMesh(head.Scan({phantom::Jaw::Lower, 400000}));
    std::vector<ml::vec3f> clicks;

    Stump() {
        // Points spread around the margin, each shifted by 0.3 mm, the length of (0.2, 0.1, 0.2),
        // and put back onto the surface. The tracer so has to find the edge from beside it.
        for (const int at : {20, 110, 200, 290})
            clicks.push_back(
                scan->polygon_tree()->closest(ml::vec3f(margin[at].data()) + ml::vec3f(0.2f, 0.1f, 0.2f)).point);
    }
};
Stump& TheStump() {
    // Built at the first call and shared from then on; the language makes sure that threads
    // arriving together build it once.
    static Stump stump;
    return stump;
}

void TraceOurs(benchmark::State& state) {
    const Threads threads(state);
    const Stump& stump = TheStump();
    // Made before the loop, so that the preparation doesn't count as tracing time.
    const auto detection = xMarginLineDetection::Make(stump.scan.get());
    std::vector<ml::vec3f> line;
    // A failed trace gives an empty line instead of ending the run.
    for (auto _ : state) line = detection->Trace(stump.clicks).value_or(std::vector<ml::vec3f>());
    // From millimetres to micrometres.
    state.counters["error um"] = 1000 * MarginError(line, stump.margin);
}
void TraceVtk(benchmark::State& state) {
    const Threads threads(state);
    const Stump& stump = TheStump();
    vtkNew<vtkDijkstraGraphGeodesicPath> path;
    path->SetInputData(stump.scan.get());
    // Ends each search at its target instead of going over the whole mesh.
    path->StopWhenEndReachedOn();
    std::vector<ml::vec3f> line;
    for (auto _ : state) {
        line.clear();
        for (std::size_t i = 0; i < stump.clicks.size(); ++i) {
            // The path runs from vertex to vertex, so each click first moves to the nearest
            // vertex. Changing the vertices also marks the filter as modified, which makes Update
            // search again.
            path->SetStartVertex(stump.scan->point_tree()->closest(stump.clicks[i]).id);
            path->SetEndVertex(stump.scan->point_tree()->closest(stump.clicks[(i + 1) % stump.clicks.size()]).id);
            path->Update();
            for (vtkIdType p = 0; p < path->GetOutput()->GetNumberOfPoints(); ++p)
                line.emplace_back(path->GetOutput()->GetPoint(p));
        }
    }
    state.counters["error um"] = 1000 * MarginError(line, stump.margin);
}

void PrepareOurs(benchmark::State& state) {
    const Threads threads(state);
    for (auto _ : state) benchmark::DoNotOptimize(xMarginLineDetection::Make(TheStump().scan.get()));
}
void PrepareVtk(benchmark::State& state) {
    const Threads threads(state);
    vtkNew<vtkCurvatures> curvatures;
    curvatures->SetInputData(TheStump().scan.get());
    curvatures->SetCurvatureTypeToMean();
    for (auto _ : state) {
        // Without this the pipeline would see unchanged input and Update would do nothing after
        // the first round.
        curvatures->Modified();
        curvatures->Update();
    }
}

}  // namespace

BENCHMARK(TraceOurs)->Name("margin line/ours")->Apply(AtOneAndEight);
BENCHMARK(TraceVtk)->Name("margin line/vtkDijkstraGraphGeodesicPath")->Apply(AtOneAndEight);
BENCHMARK(PrepareOurs)->Name("crests of a scan/ours")->Apply(AtOneAndEight);
BENCHMARK(PrepareVtk)->Name("crests of a scan/vtkCurvatures")->Apply(AtOneAndEight);
