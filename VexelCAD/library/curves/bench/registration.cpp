/*
 * Times three ways to register the same pair of scans and reports how exactly each one ends. The
 * scans are built once and shared; the two classes with VTK's interface go through Run, while PCL
 * gets clouds made from the same points. Each round ends in Report with the timer paused, so
 * measuring the error costs no registration time.
 */
#include <benchmark/benchmark.h>
#include <pcl/registration/icp.h>
#include <vtkIterativeClosestPointTransform.h>
#include <vtkLandmarkTransform.h>

#include "VexelCAD/library/curves/tests/scans.h"
#include "testing/bench/Threads.h"

/// Two scans of one jaw with 300,000 points each, a millimetre and four degrees apart. All methods pair as many points
/// of the source and make as many steps. The counters tell how far each ends from the truth.
namespace {

constexpr int Landmarks = 10000, Steps = 50;

struct Scans {
    xPolyDataPtr source, target;
    vtkNew<vtkTransform> moved;

    // The triangle counts differ, so the points of one scan aren't simply those of the other. Only
    // the source is moved, and a registration has to undo that move.
    Scans() {
        const phantom::Head head;
        target = MakePartOfScan(head, {.triangles = 610000, .noise = 0.02}, 0, 1);
        source = MakePartOfScan(head, {.triangles = 600000, .noise = 0.02}, 0, 1);
        // vtkTransform premultiplies by default, so points are turned first and then shifted, by
        // about 1.12 in all.
        moved->Translate(0.8, -0.6, 0.5);
        moved->RotateWXYZ(4, 1, 2, -1);
        xMeshLibrary::TransformPoints(source->GetPoints(), moved, false);
    }
};
// Built on the first call. The benchmarks call it before their loops to keep that out of the
// timing.
Scans& TheScans() {
    static Scans scans;
    return scans;
}

void Report(benchmark::State& state, vtkLinearTransform* found) {
    const Misfit misfit(TheScans().source.get(), found, TheScans().moved);
    // Scaled by 1000: a distance of 0.005 shows as 5. Each round overwrites the counters, so the
    // last one is shown.
    state.counters["error um"] = 1000 * misfit.distance;
    state.counters["mdeg"] = 1000 * misfit.angle;
    state.counters["points"] = static_cast<double>(TheScans().source->GetNumberOfPoints());
}

template <class Icp>
void Run(benchmark::State& state, Icp* icp) {
    icp->SetSource(TheScans().source.get());
    icp->SetTarget(TheScans().target.get());
    icp->GetLandmarkTransform()->SetMode(VTK_LANDMARK_RIGIDBODY);
    icp->SetMaximumNumberOfLandmarks(Landmarks);
    icp->SetMaximumNumberOfIterations(Steps);
    // VTK transforms are computed on demand; this forces the work to happen while the timer runs.
    icp->Update();
    state.PauseTiming();
    Report(state, icp);
    state.ResumeTiming();
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    TheScans();
    for (auto _ : state) {
        // Nothing is left from the last round.
        for (xPolyData* const mesh : {TheScans().source.get(), TheScans().target.get()}) {
            mesh->ClearNormals();
            mesh->PointsModified();
        }
        vtkNew<xIterativeClosestPointTransform> icp;
        Run(state, icp.Get());
    }
}
BENCHMARK(Ours)->Name("registration of two scans/ours")->Apply(AtOneAndEight);

void Vtk(benchmark::State& state) {
    const Threads threads(state);
    TheScans();
    for (auto _ : state) {
        vtkNew<vtkIterativeClosestPointTransform> icp;
        Run(state, icp.Get());
    }
}
BENCHMARK(Vtk)->Name("registration of two scans/vtkIterativeClosestPointTransform")->Apply(AtOneAndEight);

void Pcl(benchmark::State& state) {
    const Threads threads(state);
    using cloud = pcl::PointCloud<pcl::PointXYZ>;
    const auto make = [](xPolyData* mesh, std::size_t stride) {
        const auto points = std::make_shared<cloud>();
        for (std::size_t i = 0; i < mesh->Points().size(); i += stride) {
            const vec3f& p = mesh->Points()[i];
            points->emplace_back(p.x, p.y, p.z);
        }
        return points;
    };
    const auto target = make(TheScans().target.get(), 1);
    // Thins the source to about as many points as the others use as landmarks: 300,000 / 10,000
    // takes every 30th. The source needs at least Landmarks points, or the stride would be 0.
    const auto source = make(TheScans().source.get(), TheScans().source->GetNumberOfPoints() / Landmarks);
    for (auto _ : state) {
        // A new object in each round, so that no search structure is carried over.
        pcl::IterativeClosestPoint<pcl::PointXYZ, pcl::PointXYZ> icp;
        icp.setInputSource(source);
        icp.setInputTarget(target);
        icp.setMaximumIterations(Steps);
        cloud aligned;
        icp.align(aligned);
        state.PauseTiming();
        vtkNew<vtkTransform> found;
        vtkNew<vtkMatrix4x4> matrix;
        // Copied by row and column, which doesn't depend on how either library stores its matrix.
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                matrix->SetElement(row, column, icp.getFinalTransformation()(row, column));
        found->SetMatrix(matrix);
        Report(state, found);
        state.ResumeTiming();
    }
}
BENCHMARK(Pcl)->Name("registration of two scans/PCL")->Apply(AtOneAndEight);

}  // namespace
