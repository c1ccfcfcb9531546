#include <benchmark/benchmark.h>
#include <openvdb/openvdb.h>
#include <openvdb/tools/MeshToVolume.h>
#include <vtkImageData.h>

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/tests/arch.h"

/// An arch of 400,000 triangles as signed distances, 0.1 mm apart and three voxels to each side.
namespace {

constexpr double Voxel = 0.1;
constexpr int Band = 3;

xPolyData* Arch() {
    static const xPolyDataPtr mesh = MakeArch({.triangles = 400000, .closed = true});
    return mesh.get();
}

void Ours(benchmark::State& state) {
    xVolumeLibrary::OffsetOptions options;
    options.capVoxels = Band;
    for (auto _ : state) {
        Arch()->PointsModified();  // no search tree is left from the last round
        const int samples = xVolumeLibrary::EstimateVolumeSamples(Arch(), Voxel, 10000) + 5;
        vtkNew<vtkImageData> volume;
        const auto cap = xVolumeLibrary::MeshVolumeOffset(Arch(), volume, 0, true, 0.f, samples, options);
        if (!cap) state.SkipWithError(cap.error().text.c_str());
        state.counters["MB"] = static_cast<double>(volume->GetActualMemorySize()) / 1024;
    }
}
BENCHMARK(Ours)->Name("distance band of an arch/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void OpenVdb(benchmark::State& state) {
    openvdb::initialize();
    std::vector<openvdb::Vec3s> points;
    std::vector<openvdb::Vec3I> triangles;
    for (const vec3f& p : Arch()->Points()) points.emplace_back(p.x / Voxel, p.y / Voxel, p.z / Voxel);
    for (const auto& t : Arch()->Triangles()) triangles.emplace_back(t[0], t[1], t[2]);
    const auto transform = openvdb::math::Transform::createLinearTransform(Voxel);
    const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> mesh(points, triangles);
    for (auto _ : state) {
        const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(mesh, *transform, Band, Band);
        state.counters["MB"] = static_cast<double>(grid->memUsage()) / 1048576;
    }
}
BENCHMARK(OpenVdb)->Name("distance band of an arch/OpenVDB")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
