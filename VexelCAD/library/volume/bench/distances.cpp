/*
 * Times how long a narrow band of signed distances around one arch takes to build, with
 * distance_band and with OpenVDB. Both cases share a mesh that is made at the first call, and
 * report the size of the finished band and the peak of memory while building. What each prepares
 * before its PeakMemory counts neither as time nor as extra memory.
 */
#include <benchmark/benchmark.h>
#include <openvdb/openvdb.h>
#include <openvdb/tools/MeshToVolume.h>
#include <vtkImageData.h>

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/bench/peak_memory.h"
#include "VexelCAD/library/volume/distance_band.h"
#include "VexelCAD/library/volume/tests/arch.h"

/// An arch of 400,000 triangles as signed distances, three voxels to each side. The argument is the size of a voxel in
/// micrometres.
namespace {

constexpr int Band = 3;

xPolyData* Arch() {
    // The static keeps the mesh until the program ends; callers get a pointer they don't own and
    // must not change what it points to, or the cases would no longer compare.
    static const xPolyDataPtr mesh = MakeArch({.triangles = 400000, .closed = true});
    return mesh.get();
}

void Ours(benchmark::State& state) {
    // Micrometres to millimetres: 100 becomes 0.1.
    const double voxel = static_cast<double>(state.range(0)) / 1000;
    xPolyData* arch = Arch();
    const float none[6]{};
    vtkNew<vtkImageData> layout;
    const int samples = xVolumeLibrary::EstimateVolumeSamples(arch, voxel, 10000) + 5;
    xVolumeLibrary::LayOutMeshVolumeOffset(arch, layout, static_cast<float>(2 * voxel), none, samples);
    const ml::voxel::grid grid(layout);
    // Here the band is a length, 0.3 for voxels of 0.1, whereas OpenVDB takes its width in voxels.
    const auto reach = static_cast<float>(Band * voxel);
    const PeakMemory memory;
    for (auto _ : state) {
        // Built anew in each round, so the time of the search tree is part of the result.
        const ml::rtree::triangles tree(arch->Points(), arch->Triangles());
        const auto band = ml::voxel::distance_band::measure(grid, {tree, arch->Points(), arch->Triangles()}, -reach,
                                                            reach, [](double) { return true; });
        state.counters["MB"] = static_cast<double>(band->bytes()) / 1048576;
    }
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(Ours)->Name("distance band of an arch/ours")->Arg(100)->Arg(50)->Unit(benchmark::kMillisecond)->UseRealTime();

void OpenVdb(benchmark::State& state) {
    const double voxel = static_cast<double>(state.range(0)) / 1000;
    xPolyData* arch = Arch();
    openvdb::initialize();
    std::vector<openvdb::Vec3s> points;
    std::vector<openvdb::Vec3I> triangles;
    // meshToVolume expects points in units of voxels: 5 mm at a voxel of 0.1 becomes 50. The
    // transform carries the size, so that the distances come out in millimetres.
    for (const vec3f& p : arch->Points()) points.emplace_back(p.x / voxel, p.y / voxel, p.z / voxel);
    for (const auto& t : arch->Triangles()) triangles.emplace_back(t[0], t[1], t[2]);
    const auto transform = openvdb::math::Transform::createLinearTransform(voxel);
    const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> mesh(points, triangles);
    const PeakMemory memory;
    for (auto _ : state) {
        const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(mesh, *transform, Band, Band);
        state.counters["MB"] = static_cast<double>(grid->memUsage()) / 1048576;
    }
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(OpenVdb)
    ->Name("distance band of an arch/OpenVDB")
    ->Arg(100)
    ->Arg(50)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
