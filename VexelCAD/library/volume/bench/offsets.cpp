/*
 * Times the making of a surface at a fixed distance around two bodies, with MeshVolumeOffset and
 * with OpenVDB. Each body is made once, at its first use, and carries the voxel size both sides
 * work with. After the timed loop the last surface goes to Judge, which measures it against the
 * body's mesh in the same way for both, so that speed can be weighed against accuracy.
 */
#include <benchmark/benchmark.h>
#include <openvdb/openvdb.h>
#include <openvdb/tools/MeshToVolume.h>
#include <openvdb/tools/VolumeToMesh.h>
#include <vtkTransform.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/bench/peak_memory.h"
#include "testing/bench/Cast.h"
#include "testing/bench/Threads.h"

/// The surface 2 mm around an arch of 400,000 triangles, and around a cast that lies askew.
namespace {

constexpr float Distance = 2;

// A mesh and the voxel size for its offsets, both in millimetres. Both cases read it, so its mesh
// must stay unchanged.
struct Body {
    xPolyDataPtr mesh;
    float voxel;
};

const Body& Arch() {
    static const Body arch{MakeArch({.triangles = 400000, .closed = true}), 0.1f};
    return arch;
}
const Body& Askew() {
    static const Body cast = [] {
        xPolyDataPtr mesh = Fresh(Cast());
        xVolumeLibrary::MeshVolumeOffset(mesh.get(), 0.3f, true, 0, false, 250, false).value();
        vtkNew<vtkTransform> turn;
        // 40 degrees about a slanting axis, so that flat sides of the cast don't run along the
        // grid.
        turn->RotateWXYZ(40, 1, 2, 3);
        mesh->TransformPoints(turn, false);
        return Body{std::move(mesh), 0.2f};
    }();
    return cast;
}

/// How far 99 of 100 triangles are off, in their middles, and how many pass through others.
void Judge(benchmark::State& state, const Body& body, xPolyData* surface) {
    std::vector<float> errors;
    const auto points = surface->Points();
    for (const auto& [a, b, c] : surface->Triangles()) {
        const vec3f middle = (points[a] + points[b] + points[c]) / 3.f;
        // The tree gives a squared distance without a sign, so the root is compared with the
        // wanted distance: 2.05 mm is 0.05 off, a quarter of a voxel of 0.2.
        errors.push_back(std::abs(std::sqrt(body.mesh->polygon_tree()->closest(middle).distance2) - Distance));
    }
    // Of 200 errors this is number 198, counted from 0. nth_element puts the right value there
    // without sorting the rest.
    const auto most = errors.begin() + static_cast<long>(errors.size() * 99 / 100);
    std::nth_element(errors.begin(), most, errors.end());
    state.counters["error in voxels"] = *most / body.voxel;
    state.counters["crossing"] = static_cast<double>(
        xMeshLibrary::FindCrossingTriangles(points, surface->Triangles(), *surface->polygon_tree()).size());
    state.counters["triangles"] = static_cast<double>(surface->GetNumberOfPolys());
}

void Ours(benchmark::State& state, const Body& body) {
    const Threads threads(state);
    // The surface lies 2 mm further out on both sides, which takes 4 mm more of samples: 40 at a
    // voxel of 0.1, 20 at 0.2.
    const int samples =
        xVolumeLibrary::EstimateVolumeSamples(body.mesh.get(), body.voxel, 10000) + 5 + int(2 * Distance / body.voxel);
    const PeakMemory memory;
    xPolyDataPtr surface;
    for (auto _ : state) {
        // The offset replaces the mesh it is given, so each round needs a new one; the copying is
        // timed as well.
        surface = Fresh(body.mesh.get());
        const auto cap = xVolumeLibrary::MeshVolumeOffset(surface.get(), Distance, true, 0, false, samples, false);
        if (!cap) return state.SkipWithError(cap.error().text.c_str());
    }
    state.counters["peak MB"] = memory.Megabytes();
    Judge(state, body, surface.get());
}

void OpenVdb(benchmark::State& state, const Body& body) {
    const Threads threads(state);
    openvdb::initialize();
    const float voxel = body.voxel;
    std::vector<openvdb::Vec3s> points;
    std::vector<openvdb::Vec3I> triangles;
    // In units of voxels, as meshToVolume expects.
    for (const vec3f& p : body.mesh->Points()) points.emplace_back(p.x / voxel, p.y / voxel, p.z / voxel);
    for (const auto& t : body.mesh->Triangles()) triangles.emplace_back(t[0], t[1], t[2]);
    const auto transform = openvdb::math::Transform::createLinearTransform(voxel);
    const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> mesh(points, triangles);
    const PeakMemory memory;
    std::vector<openvdb::Vec3s> around;
    std::vector<openvdb::Vec4I> quads;
    for (auto _ : state) {
        // The band outside must reach past the wanted surface: at a voxel of 0.1 that lies 20
        // voxels out, and the band is 22 wide. Inside, one voxel is enough, as no surface is taken
        // there.
        const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(mesh, *transform, Distance / voxel + 2, 1);
        // The level is in millimetres, like the values of the grid, and the points come back in
        // millimetres too.
        openvdb::tools::volumeToMesh(*grid, around, quads, Distance);
    }
    state.counters["peak MB"] = memory.Megabytes();
    std::vector<vec3f> places;
    std::vector<ml::triangle_ids> halves;
    for (const auto& p : around) places.emplace_back(p.x(), p.y(), p.z());
    // Judge takes triangles, so each quad is cut along the diagonal from its first to its third
    // corner, after the timing.
    for (const auto& q : quads) {
        halves.push_back({q[0], q[1], q[2]});
        halves.push_back({q[0], q[2], q[3]});
    }
    Judge(state, body, MakeMesh(places, halves).get());
}

void ArchOurs(benchmark::State& state) {
    Ours(state, Arch());
}
void ArchOpenVdb(benchmark::State& state) {
    OpenVdb(state, Arch());
}
void AskewOurs(benchmark::State& state) {
    Ours(state, Askew());
}
void AskewOpenVdb(benchmark::State& state) {
    OpenVdb(state, Askew());
}

}  // namespace

BENCHMARK(ArchOurs)->Name("offset of an arch/ours")->Apply(AtOneAndEight);
BENCHMARK(ArchOpenVdb)->Name("offset of an arch/OpenVDB")->Apply(AtOneAndEight);
BENCHMARK(AskewOurs)->Name("offset of a cast askew/ours")->Apply(AtOneAndEight);
BENCHMARK(AskewOpenVdb)->Name("offset of a cast askew/OpenVDB")->Apply(AtOneAndEight);
