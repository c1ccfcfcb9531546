/*
 * Times the extraction of the surface at level 0 from one volume of floats, with MeshReconstruct
 * and with VTK's flying edges. The volume is made once and shared by both cases. Each reports its
 * number of triangles, which shows whether the two did comparable work.
 */
#include <benchmark/benchmark.h>
#include <vtkFlyingEdges3D.h>
#include <vtkImageData.h>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"

/// The surface of a waving body in 400 x 400 x 400 voxels.
namespace {

vtkImageData* Body() {
    static const auto volume = [] {
        vtkNew<vtkImageData> made;
        made->SetDimensions(400, 400, 400);
        made->AllocateScalars(VTK_FLOAT, 1);
        auto* voxel = static_cast<float*>(made->GetScalarPointer());
        // x runs fastest, as VTK stores voxels, so the pointer just moves on. Values are negative
        // inside: the distance from the centre less 150, with waves of at most 15, keeps the
        // surface between radius 135 and 165 and clear of the border.
        for (int z = 0; z < 400; ++z)
            for (int y = 0; y < 400; ++y)
                for (int x = 0; x < 400; ++x)
                    *voxel++ = std::hypot(x - 200.f, y - 200.f, z - 200.f) - 150 +
                               15 * std::sin(0.1f * x) * std::sin(0.1f * y) * std::sin(0.1f * z);
        return made;
    }();
    return volume;
}

void Ours(benchmark::State& state) {
    vtkImageData* body = Body();
    const xPolyDataPtr surface = MakePolyData();
    for (auto _ : state) xVolumeLibrary::MeshReconstruct(body, 0, surface.get());
    state.counters["triangles"] = static_cast<double>(surface->GetNumberOfPolys());
}
BENCHMARK(Ours)->Name("surface of 400 cubed/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void FlyingEdges(benchmark::State& state) {
    vtkNew<vtkFlyingEdges3D> filter;
    filter->SetInputData(Body());
    filter->SetValue(0, 0);
    // Normals, gradients and scalars would add work that has nothing to do with the surface
    // itself.
    filter->ComputeNormalsOff();
    filter->ComputeGradientsOff();
    filter->ComputeScalarsOff();
    for (auto _ : state) {
        // An unchanged filter would not run again.
        filter->Modified();
        filter->Update();
    }
    state.counters["triangles"] = static_cast<double>(filter->GetOutput()->GetNumberOfPolys());
}
BENCHMARK(FlyingEdges)->Name("surface of 400 cubed/vtkFlyingEdges3D")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
