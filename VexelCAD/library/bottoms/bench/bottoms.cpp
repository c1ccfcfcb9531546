#include <benchmark/benchmark.h>
#include <openvdb/openvdb.h>
#include <openvdb/tools/MeshToVolume.h>
#include <openvdb/tools/VolumeToMesh.h>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/tests/stump.h"
#include "VexelCAD/library/ml/parallel.h"

/// The insides of one and of fourteen crowns, on stumps of 37,000 triangles with voxels of 0.04 mm. The yardstick only
/// offsets the surface: distances, and the surface at 0.03 mm. Ours also frees undercuts, ends at the margin and, in
/// the second row, makes room for the milling tool.
namespace {

xPolyData* Scan() {
    static const xPolyDataPtr scan = Stump().Scan(0.08);
    return scan.get();
}

void Ours(benchmark::State& state, bool tool) {
    for (auto _ : state)
        ml::alg::parallel_for(
            state.range(0),
            [&](long) {
                if (!crowns::MakeCrownBottom(Scan(), {0, 0, 1}, {.ApplyTool = tool})) state.SkipWithError("failed");
            },
            1);
}
BENCHMARK_CAPTURE(Ours, fit, false)
    ->Name("insides of crowns/ours")
    ->Arg(1)
    ->Arg(14)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(Ours, milled, true)
    ->Name("insides of crowns for milling/ours")
    ->Arg(1)
    ->Arg(14)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void OpenVdb(benchmark::State& state) {
    constexpr double Voxel = 0.04, Gap = 0.03;
    openvdb::initialize();
    std::vector<openvdb::Vec3s> points;
    std::vector<openvdb::Vec3I> triangles;
    for (const vec3f& p : Scan()->Points()) points.emplace_back(p.x / Voxel, p.y / Voxel, p.z / Voxel);
    for (const auto& t : Scan()->Triangles()) triangles.emplace_back(t[0], t[1], t[2]);
    const auto transform = openvdb::math::Transform::createLinearTransform(Voxel);
    const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> mesh(points, triangles);
    for (auto _ : state)
        ml::alg::parallel_for(
            state.range(0),
            [&](long) {
                const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(
                    mesh, *transform, 3, 3, openvdb::tools::UNSIGNED_DISTANCE_FIELD);
                std::vector<openvdb::Vec3s> surface;
                std::vector<openvdb::Vec4I> quads;
                openvdb::tools::volumeToMesh(*grid, surface, quads, Gap);
                benchmark::DoNotOptimize(quads.data());
            },
            1);
}
BENCHMARK(OpenVdb)->Name("insides of crowns/OpenVDB")->Arg(1)->Arg(14)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
