/*
 * Times three jobs on one scan, each done by this library and by VTK: clipping by a plane, the
 * section with a plane, and clipping by a closed curve. Scan, Plane and Loop build their data at
 * the first call and share it between the benchmarks. Each benchmark first makes a Threads object,
 * which limits the parallelism and prepares the data, and then runs its timed loop. Settings gives
 * them all the same arguments and units.
 */
#include <benchmark/benchmark.h>
#include <tbb/global_control.h>
#include <vtkClipPolyData.h>
#include <vtkCutter.h>
#include <vtkImplicitSelectionLoop.h>
#include <vtkPlane.h>
#include <vtkPlaneCutter.h>

#include "VexelCAD/library/cut/CutWithPlane.h"
#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/cut/tests/scan.h"

/// On the scan of a jaw with 400,000 triangles, its colours and texture coordinates. The argument is the number of
/// threads.
namespace {

// The one scan serves all benchmarks, so none of them may change it, although the reference allows
// that.
xPolyData& Scan() {
    static const xPolyDataPtr scan = MakeScan(400000);
    return *scan;
}

vtkPlane& Plane() {
    static const vtkSmartPointer<vtkPlane> plane = [] {
        const auto made = vtkSmartPointer<vtkPlane>::New();
        made->SetOrigin(Scan().GetPointsCenter());
        made->SetNormal(0.2, 1, 0.1);
        return made;
    }();
    return *plane;
}

/// A closed curve around the part of the scan that is nearest to its centre.
const std::vector<ml::vec3f>& Loop() {
    static const std::vector<ml::vec3f> loop = [] {
        const ml::vec3f middle = Scan().polygon_tree()->closest(ml::vec3f(ml::vec3d(Scan().GetPointsCenter()))).point;
        std::vector<ml::vec3f> points;
        for (int i = 0; i <= 200; ++i) {
            // The remainder makes the last angle exactly 0 again, so point 200 equals point 0 and
            // the curve is closed without a rounding gap.
            const float angle = static_cast<float>(2 * M_PI * (i % 200) / 200);
            points.push_back(
                Scan().polygon_tree()->closest(middle + 5.f * ml::vec3f(std::cos(angle), std::sin(angle), 0)).point);
        }
        return points;
    }();
    return loop;
}

// The limit holds as long as this object lives, so it has to be declared before the timed loop and
// stay in scope until the end.
class Threads {
public:
    explicit Threads(benchmark::State& state)
        : m_control(tbb::global_control::max_allowed_parallelism, static_cast<std::size_t>(state.range(0))) {
        // Called outside the timed loop, or else the first iteration would include the making of
        // the scan and the curve.
        Loop();  // makes the scan and its tables
    }

private:
    tbb::global_control m_control;
};

void ClipOurs(benchmark::State& state) {
    const Threads threads(state);
    const xPolyDataPtr output = MakePolyData();
    for (auto _ : state)
        if (!xMeshLibrary::CutWithPlane(&Scan(), &Plane(), output.get(), false)) state.SkipWithError("no cut");
}
void ClipVtk(benchmark::State& state) {
    const Threads threads(state);
    vtkNew<vtkClipPolyData> clip;
    clip->SetInputData(&Scan());
    clip->SetClipFunction(&Plane());
    for (auto _ : state) {
        // A VTK filter doesn't run again while nothing has changed. Without this mark only the
        // first iteration would do any work.
        clip->Modified();
        clip->Update();
    }
}

void SectionOurs(benchmark::State& state) {
    const Threads threads(state);
    const ml::vec3d origin(Plane().GetOrigin()), normal(Plane().GetNormal());
    for (auto _ : state) {
        // The heights are computed within the timing, since the VTK cutters also have to evaluate
        // the plane in each run. The normal isn't of unit length, which scales the heights but
        // leaves level 0 where it is.
        std::vector<float> heights;
        for (const ml::vec3f& p : Scan().Points())
            heights.push_back(static_cast<float>(dot(ml::vec3d(p) - origin, normal)));
        benchmark::DoNotOptimize(ml::vtk::poly::make_embedded_graph(&Scan(), std::span<const float>(heights), 0,
                                                                    ml::csg::classification::below));
    }
}
template <class Cutter>
void SectionVtk(benchmark::State& state) {
    const Threads threads(state);
    vtkNew<Cutter> cutter;
    cutter->SetInputData(&Scan());
    // The two classes name their setter differently. The branch is decided at compile time,
    // because the one not taken wouldn't compile.
    if constexpr (std::is_same_v<Cutter, vtkPlaneCutter>)
        cutter->SetPlane(&Plane());
    else
        cutter->SetCutFunction(&Plane());
    for (auto _ : state) {
        cutter->Modified();
        cutter->Update();
    }
}

void LoopOurs(benchmark::State& state) {
    const Threads threads(state);
    for (auto _ : state) {
        ml::vtk::poly::curve_cutter cutter;
        if (!cutter.build(&Scan(), Loop())) state.SkipWithError("no cut");
        // Both sides come from one build. Nothing reads the results, so DoNotOptimize keeps the
        // compiler from dropping the work.
        benchmark::DoNotOptimize(cutter.take(ml::csg::classification::below, true));
        benchmark::DoNotOptimize(cutter.take(ml::csg::classification::above, true));
    }
}
void LoopVtk(benchmark::State& state) {
    const Threads threads(state);
    vtkNew<vtkPoints> points;
    for (const ml::vec3f& p : Loop()) points->InsertNextPoint(p.x, p.y, p.z);
    vtkNew<vtkImplicitSelectionLoop> loop;
    loop->SetLoop(points);
    vtkNew<vtkClipPolyData> clip;
    clip->SetInputData(&Scan());
    clip->SetClipFunction(loop);
    // Makes the filter produce the other side as well, to match the two parts taken in LoopOurs.
    clip->GenerateClippedOutputOn();
    for (auto _ : state) {
        clip->Modified();
        clip->Update();
    }
}

void Settings(benchmark::internal::Benchmark* b) {
    // The argument reaches Threads as `state.range(0)`, so each job runs with 1 and with 8
    // threads. Real time is measured because the main thread's processor time would leave out what
    // the workers do.
    b->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
}

}  // namespace

// The part of a name before the slash is the job, so rows that share it can be compared.
BENCHMARK(ClipOurs)->Name("plane clip/ours")->Apply(Settings);
BENCHMARK(ClipVtk)->Name("plane clip/vtkClipPolyData")->Apply(Settings);
BENCHMARK(SectionOurs)->Name("plane section/ours")->Apply(Settings);
BENCHMARK(SectionVtk<vtkCutter>)->Name("plane section/vtkCutter")->Apply(Settings);
BENCHMARK(SectionVtk<vtkPlaneCutter>)->Name("plane section/vtkPlaneCutter")->Apply(Settings);
BENCHMARK(LoopOurs)->Name("closed clip/ours")->Apply(Settings);
BENCHMARK(LoopVtk)->Name("closed clip/vtkClipPolyData")->Apply(Settings);
