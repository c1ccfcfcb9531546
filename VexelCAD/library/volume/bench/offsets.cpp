#include <benchmark/benchmark.h>
#include <openvdb/openvdb.h>
#include <openvdb/tools/MeshToVolume.h>
#include <openvdb/tools/VolumeToMesh.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/bench/peak_memory.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "testing/bench/Threads.h"

/// The surface 2 mm around an arch of 400,000 triangles, through voxels of 0.1 mm.
namespace {

constexpr float Distance = 2, Voxel = 0.1f;

xPolyData* Arch() {
    static const xPolyDataPtr mesh = MakeArch({.triangles = 400000, .closed = true});
    return mesh.get();
}

/// How far 99 of 100 triangles are off, in their middles, and how many pass through others.
void Judge(benchmark::State& state, xPolyData* surface) {
    std::vector<float> errors;
    const auto points = surface->Points();
    for (const auto& [a, b, c] : surface->Triangles()) {
        const vec3f middle = (points[a] + points[b] + points[c]) / 3.f;
        errors.push_back(std::abs(std::sqrt(Arch()->polygon_tree()->closest(middle).distance2) - Distance));
    }
    const auto most = errors.begin() + static_cast<long>(errors.size() * 99 / 100);
    std::nth_element(errors.begin(), most, errors.end());
    state.counters["error in voxels"] = *most / Voxel;
    state.counters["crossing"] = static_cast<double>(
        xMeshLibrary::FindCrossingTriangles(points, surface->Triangles(), *surface->polygon_tree()).size());
    state.counters["triangles"] = static_cast<double>(surface->GetNumberOfPolys());
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    const int samples = xVolumeLibrary::EstimateVolumeSamples(Arch(), Voxel, 10000) + 5 + int(2 * Distance / Voxel);
    const PeakMemory memory;
    xPolyDataPtr surface;
    for (auto _ : state) {
        surface = MakePolyData();
        surface->DeepCopy(Arch());
        const auto cap = xVolumeLibrary::MeshVolumeOffset(surface.get(), Distance, true, 0, false, samples, false);
        if (!cap) return state.SkipWithError(cap.error().text.c_str());
    }
    state.counters["peak MB"] = memory.Megabytes();
    Judge(state, surface.get());
}
BENCHMARK(Ours)->Name("offset of an arch/ours")->Apply(AtOneAndEight);

void OpenVdb(benchmark::State& state) {
    const Threads threads(state);
    openvdb::initialize();
    std::vector<openvdb::Vec3s> points;
    std::vector<openvdb::Vec3I> triangles;
    for (const vec3f& p : Arch()->Points()) points.emplace_back(p.x / Voxel, p.y / Voxel, p.z / Voxel);
    for (const auto& t : Arch()->Triangles()) triangles.emplace_back(t[0], t[1], t[2]);
    const auto transform = openvdb::math::Transform::createLinearTransform(Voxel);
    const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> mesh(points, triangles);
    const PeakMemory memory;
    std::vector<openvdb::Vec3s> around;
    std::vector<openvdb::Vec4I> quads;
    for (auto _ : state) {
        const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(mesh, *transform, Distance / Voxel + 2, 1);
        openvdb::tools::volumeToMesh(*grid, around, quads, Distance);
    }
    state.counters["peak MB"] = memory.Megabytes();
    std::vector<vec3f> places;
    std::vector<ml::triangle_ids> halves;
    for (const auto& p : around) places.emplace_back(p.x(), p.y(), p.z());
    for (const auto& q : quads) {
        halves.push_back({q[0], q[1], q[2]});
        halves.push_back({q[0], q[2], q[3]});
    }
    Judge(state, MakeMesh(places, halves).get());
}
BENCHMARK(OpenVdb)->Name("offset of an arch/OpenVDB")->Apply(AtOneAndEight);

}  // namespace
