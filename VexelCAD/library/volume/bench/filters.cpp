/*
 * Times a recursive Gaussian on a volume of floats, once with RecursiveGaussianFilter and once
 * with ITK's filter. Both inputs are filled by the same function and keep the default spacing of
 * 1, so a sigma of 2 means two voxels for each. Inputs are made before the memory is measured.
 */
#include <benchmark/benchmark.h>
#include <itkImage.h>
#include <itkSmoothingRecursiveGaussianImageFilter.h>
#include <vtkImageData.h>
#include <vtkNew.h>

#include "VexelCAD/library/volume/GaussianFilter.h"
#include "VexelCAD/library/volume/bench/peak_memory.h"

/// 300 x 300 x 300 floats, smoothed by two voxels.
namespace {

constexpr int Size = 300;
constexpr float Sigma = 2;
using Image = itk::Image<float, 3>;

void Fill(float* voxels) {
    // A repeatable pattern without random numbers: voxel 1500 gets 1500 % 1009 = 491 times 1500 /
    // 300 % 31 = 5, which is 2455. The greatest value is 1008 * 30 = 30240, which a float holds
    // exactly.
    for (int i = 0; i < Size * Size * Size; ++i) voxels[i] = static_cast<float>(i % 1009 * (i / Size % 31));
}
vtkNew<vtkImageData> Ours() {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(Size, Size, Size);
    volume->AllocateScalars(VTK_FLOAT, 1);
    Fill(static_cast<float*>(volume->GetScalarPointer()));
    return volume;
}
Image::Pointer Theirs() {
    const auto image = Image::New();
    image->SetRegions(Image::SizeType{{Size, Size, Size}});
    image->Allocate();
    Fill(image->GetBufferPointer());
    return image;
}
template <class Filter>
void Run(benchmark::State& state, Filter&& filter) {
    const PeakMemory memory;
    for (auto _ : state) {
        // Without this the pipeline would find its output up to date, and Update would do nothing
        // from the second round on.
        filter->Modified();
        filter->Update();
    }
    state.counters["peak MB"] = memory.Megabytes();
}

void OurGaussian(benchmark::State& state) {
    const auto volume = Ours();
    vtkNew<vtkImageData> smooth;
    const PeakMemory memory;
    for (auto _ : state) (void)xVolumeLibrary::RecursiveGaussianFilter(volume, Sigma, smooth);
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(OurGaussian)->Name("Gaussian of 300 cubed/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void ItkGaussian(benchmark::State& state) {
    const auto filter = itk::SmoothingRecursiveGaussianImageFilter<Image, Image>::New();
    filter->SetInput(Theirs());
    filter->SetSigma(Sigma);
    Run(state, filter);
}
BENCHMARK(ItkGaussian)->Name("Gaussian of 300 cubed/ITK")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
