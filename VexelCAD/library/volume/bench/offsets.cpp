#include <benchmark/benchmark.h>
#include <openvdb/openvdb.h>
#include <openvdb/tools/MeshToVolume.h>
#include <openvdb/tools/VolumeToMesh.h>

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/bench/peak_memory.h"
#include "VexelCAD/library/volume/tests/arch.h"

/// The surface 2 mm around an arch of 400,000 triangles, through voxels of 0.1 mm.
namespace {

constexpr float Distance = 2, Voxel = 0.1f;

xPolyData* Arch() {
    static const xPolyDataPtr mesh = MakeArch({.triangles = 400000, .closed = true});
    return mesh.get();
}

void Ours(benchmark::State& state) {
    const int samples = xVolumeLibrary::EstimateVolumeSamples(Arch(), Voxel, 10000) + 5 + int(2 * Distance / Voxel);
    const PeakMemory memory;
    for (auto _ : state) {
        const xPolyDataPtr surface = MakePolyData();
        surface->DeepCopy(Arch());
        const auto cap = xVolumeLibrary::MeshVolumeOffset(surface.get(), Distance, true, 0, false, samples, false);
        if (!cap) state.SkipWithError(cap.error().text.c_str());
        state.counters["triangles"] = static_cast<double>(surface->GetNumberOfPolys());
    }
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(Ours)->Name("offset of an arch/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void OpenVdb(benchmark::State& state) {
    openvdb::initialize();
    std::vector<openvdb::Vec3s> points;
    std::vector<openvdb::Vec3I> triangles;
    for (const vec3f& p : Arch()->Points()) points.emplace_back(p.x / Voxel, p.y / Voxel, p.z / Voxel);
    for (const auto& t : Arch()->Triangles()) triangles.emplace_back(t[0], t[1], t[2]);
    const auto transform = openvdb::math::Transform::createLinearTransform(Voxel);
    const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> mesh(points, triangles);
    const PeakMemory memory;
    for (auto _ : state) {
        const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(mesh, *transform, Distance / Voxel + 2, 1);
        std::vector<openvdb::Vec3s> around;
        std::vector<openvdb::Vec4I> quads;
        openvdb::tools::volumeToMesh(*grid, around, quads, Distance);
        state.counters["triangles"] = 2 * static_cast<double>(quads.size());
    }
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(OpenVdb)->Name("offset of an arch/OpenVDB")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
