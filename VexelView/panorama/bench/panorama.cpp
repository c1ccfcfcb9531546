/*
 * Times one edit of the panorama with TCPRReslicer against vtkProbeFilter reading a comparable set
 * of samples. Both benchmarks share one Study, whose phantom volume and arch are built once,
 * outside the timed loops.
 */
#include <benchmark/benchmark.h>
#include <vtkImageData.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkPolyData.h>
#include <vtkProbeFilter.h>

#include <cmath>

#include "VexelView/panorama/tests/PanoramaDesk.h"

using namespace views;

namespace {

constexpr double SlabMm = 10;

// The order of the members matters: Volume is made from Head, and Arch from both.
struct Study {
    phantom::Head Head;
    std::unique_ptr<TRawData> Volume = Load(Head.Volume({512, 512, 512}, 0.25));
    std::vector<VolumePoint> Arch = ArchPoints(*Volume, Head.Truth().lowerArch, 10);

    static Study& Get() {
        static Study study;
        return study;
    }
    /// The arch with one point moved a little further for each edit.
    void Edit(TCPRReslicer& reslicer, int edit) const {
        std::vector<VolumePoint> points = Arch;
        // The shift runs from 1 to 19, then 0, so the input differs from one edit to the next
        // while the point stays near its place.
        points[points.size() / 2].v[1] += edit % 20;
        TCurveSource curve;
        curve.SetSimpleSpline(points, {{0, 0, 1}});
        std::vector<VoxelPoint> voxels;
        for (const VolumePoint& p : points) voxels.push_back(Volume->Convert3D_Raw(p));
        reslicer.SetInput(voxels, curve.Binormals());
        reslicer.SetCPRHeight(45);
        reslicer.SetCPRFilterMode(TFilterMode::RAY);
        reslicer.SetCPRThickness(SlabMm);
        reslicer.PerformCPR();
    }
};

void MovedPoint(benchmark::State& state) {
    Study& study = Study::Get();
    TCPRReslicer reslicer(*study.Volume);
    int edit = 0;
    for (auto _ : state) {
        study.Edit(reslicer, ++edit);
        benchmark::DoNotOptimize(reslicer.GetOutputImage().Values.data());
    }
}

/// The same samples, taken by the toolkit; their mean isn't even formed.
void Probe(benchmark::State& state) {
    Study& study = Study::Get();
    TCPRReslicer reslicer(*study.Volume);
    study.Edit(reslicer, 1);
    // 10 / 2 / 0.25 gives 20, so s runs from -20 to 20: 41 samples for each pixel.
    const int half = int(SlabMm / 2 / 0.25), rows = reslicer.GetOutputImage().Rows;
    vtkNew<vtkPoints> points;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < reslicer.Count(); ++column) {
            const CurveFrame f = reslicer.GetCrossImageVectors(column);
            for (int s = -half; s <= half; ++s) {
                // The middle row lies on the curve, and later rows go against the binormal.
                points->InsertNextPoint((f.Point + f.Normal * s - f.Binormal * (row - rows / 2)).v);
            }
        }
    }
    vtkNew<vtkPolyData> samples;
    samples->SetPoints(points);
    for (auto _ : state) {
        // A new filter each time, because Update on an unchanged one wouldn't run again.
        vtkNew<vtkProbeFilter> probe;
        probe->SetInputData(samples);
        probe->SetSourceData(study.Volume->Image());
        probe->Update();
        benchmark::DoNotOptimize(probe->GetOutput());
    }
}

}  // namespace

// Wall time is compared, since the default CPU time of the main thread would miss work done in
// other threads.
BENCHMARK(MovedPoint)->Name("panorama_edit/ours")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Probe)->Name("panorama_edit/vtkProbeFilter")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
