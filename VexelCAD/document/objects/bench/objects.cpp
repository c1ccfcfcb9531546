/*
 * Measures how long an xMeshLabel takes to follow moved points, changed triangles and a moving
 * slice, and what an undo step costs. For triangles and slices the same kind of work is done with
 * plain VTK filters, as a yardstick. All benchmarks share one mesh, and those of the label build a
 * Scene before the timed loop, so that the setup isn't counted.
 */
#include <benchmark/benchmark.h>
#include <vtkPlaneCutter.h>
#include <vtkPolyDataNormals.h>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/library/tests/shapes.h"

/// What users wait for while they work on a scan of 500,000 triangles that shows in three slices.
namespace {

xPolyData& Scan() {
    // Built on the first call and kept, so that only one benchmark pays for it, outside its loop.
    static const xPolyDataPtr mesh = MakeBall(354, 30, {}, 1.5f);
    return *mesh;
}

// A label shown in three slice views. The views are declared after the label and so are destroyed
// before it; the destructor therefore closes them while both sides still exist.
struct Scene {
    Scene() {
        for (SliceView& view : views) label.OnViewWidgetEvent(&view, TViewEvent::Repaint);
    }
    xMeshLabel label{"Model", TCADObjectType::Model, 1, &Scan()};
    std::array<SliceView, 3> views;
    ~Scene() {
        for (SliceView& view : views) label.OnViewWidgetEvent(&view, TViewEvent::Closed);
    }
};

void PointsMove_ours(benchmark::State& state) {
    Scene scene;
    for (auto _ : state) scene.label.PointsModified();
}
BENCHMARK(PointsMove_ours)->Name("PointsMove/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void TrianglesChange_ours(benchmark::State& state) {
    Scene scene;
    for (auto _ : state) scene.label.MeshModified();
}
BENCHMARK(TrianglesChange_ours)->Name("TrianglesChange/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void TrianglesChange_toolkit(benchmark::State& state) {
    vtkNew<vtkPolyDataNormals> normals;
    normals->SetInputData(&Scan());
    // Without splitting, sharp edges don't double points, so the filter keeps the number of
    // points.
    normals->SplittingOff();
    normals->ConsistencyOff();
    normals->ComputeCellNormalsOn();
    vtkNew<vtkPlane> plane;
    plane->SetNormal(0, 0, 1);
    vtkNew<vtkPlaneCutter> cutter;
    cutter->SetPlane(plane);
    cutter->SetInputData(&Scan());
    for (auto _ : state) {
        // Marks the input as changed; otherwise Update would find its result up to date and do
        // nothing.
        Scan().Modified();
        normals->Update();
        for (int i = 0; i < 3; ++i) {
            // The plane stays in place, so the cutter has to be told to run again for each of the
            // three slices.
            cutter->Modified();
            cutter->Update();
        }
    }
}
BENCHMARK(TrianglesChange_toolkit)->Name("TrianglesChange/VTK")->Unit(benchmark::kMillisecond)->UseRealTime();

void SliceMoves_ours(benchmark::State& state) {
    Scene scene;
    double z = 0;
    // Each round cuts at another height: z climbs by 0.1 and, once it is above 20, starts again at
    // -20.
    for (auto _ : state) scene.views[0].MoveTo(z = z > 20 ? -20 : z + 0.1);
}
BENCHMARK(SliceMoves_ours)->Name("SliceMoves/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void SliceMoves_toolkit(benchmark::State& state) {
    vtkNew<vtkPlane> plane;
    plane->SetNormal(0, 0, 1);
    vtkNew<vtkPlaneCutter> cutter;
    cutter->SetPlane(plane);
    cutter->SetInputData(&Scan());
    double z = 0;
    for (auto _ : state) {
        // The same path as in SliceMoves_ours. A new origin changes the plane, which makes the
        // cutter run again.
        plane->SetOrigin(0, 0, z = z > 20 ? -20 : z + 0.1);
        cutter->Update();
    }
}
BENCHMARK(SliceMoves_toolkit)->Name("SliceMoves/VTK")->Unit(benchmark::kMillisecond)->UseRealTime();

/// The time to keep a whole mesh for undo, and the megabytes that the step holds.
void UndoStep_ours(benchmark::State& state) {
    Scene scene;
    for (auto _ : state) {
        // The step dies at the end of each round, so freeing its memory is timed as well.
        const xMeshLabelReshapeUndo step(&scene.label);
        state.counters["MB"] = static_cast<double>(step.GetMemory()) / 1000;
    }
}
BENCHMARK(UndoStep_ours)->Name("UndoStep/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
