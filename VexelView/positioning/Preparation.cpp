/*
 * Builds what all teeth of a run share: the obstacles to keep clear of, the cleaned meshes of
 * bone, teeth and scan, the bone without its teeth, and search trees over the meshes. Nerves and
 * standing implants take the same path: a line becomes a closed tube, and the tube's offset
 * becomes an obstacle in the run. Bone comes from the input if it has any, otherwise from the
 * segmentation. The first failure or a cancel ends the preparation, and no partly filled run is
 * returned.
 */
#include "VexelView/positioning/Preparation.h"

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/Decimater.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelView/positioning/BoneLandmarks.h"
#include "VexelView/positioning/SurfaceMesh.h"

namespace positioning {
namespace {

// Null stands for a mesh that is empty, be it from the start or after cleaning, so callers need to
// test only the pointer.
xPolyDataPtr CleanMesh(const Surface& surface) {
    xPolyDataPtr mesh = ToMesh(surface);
    if (!mesh->HasPointsPolys()) return nullptr;
    xMeshLibrary::CleanPolys(mesh.get(), mesh.get(), false);
    return mesh->HasPointsPolys() ? std::move(mesh) : nullptr;
}

/// A thin closed tube through the canal's middle; its offset is the canal with its distance.
Surface ThreadThrough(const Nerve& nerve, float radius) {
    constexpr int Around = 12;
    Surface tube;
    const auto& line = nerve.line;
    const int count = static_cast<int>(line.size());
    Vec side;
    for (int i = 0; i < count; ++i) {
        // The direction runs from the previous point to the next, and at the ends from or to the
        // point itself. Neighbouring points must therefore differ, which KeepClear sees to.
        const Vec along = ml::normalized(Vec(line[std::min(i + 1, count - 1)]) - Vec(line[std::max(i - 1, 0)]));
        side = Across(side, along);
        // When the carried side is of no use, a new one is taken from X, or from Y if the line
        // runs mostly along X, so that the cross product doesn't come near zero.
        if (ml::length(side) < 1e-3) side = ml::cross(along, std::abs(along.x) < 0.7 ? Vec(1, 0, 0) : Vec(0, 1, 0));
        side = ml::normalized(side);
        const Vec up = ml::cross(along, side);
        for (int k = 0; k < Around; ++k) {
            const double turn = 2 * M_PI * k / Around;
            tube.points.push_back(line[i] + ml::vec3f(side * std::cos(turn) + up * std::sin(turn)) * radius);
        }
    }
    // The remainder closes the ring: corner 12 of ring 2 is its corner 0, point 24.
    const auto id = [](int ring, int k) -> long long { return ring * Around + k % Around; };
    for (int k = 0; k < Around; ++k)
        for (int i = 0; i + 1 < count; ++i) {
            tube.triangles.push_back({id(i, k), id(i, k + 1), id(i + 1, k + 1)});
            tube.triangles.push_back({id(i, k), id(i + 1, k + 1), id(i + 1, k)});
        }
    // Each end is closed by a fan of ten triangles around corner 0. The two fans wind in opposite
    // ways, so that both face outwards.
    for (int k = 1; k + 1 < Around; ++k) {
        tube.triangles.push_back({id(0, 0), id(0, k + 1), id(0, k)});
        tube.triangles.push_back({id(count - 1, 0), id(count - 1, k), id(count - 1, k + 1)});
    }
    return tube;
}

/// Lets implants keep a distance from a tube along a line.
Status KeepClear(Run& run, const Nerve& nerve, float distance) {
    // Points within 0.01 of the last one kept are dropped, as they would give no direction. A lone
    // point gets a partner 0.02 away for the same reason, and an empty line counts as success
    // without an obstacle.
    Nerve distinct{{}, nerve.diameter};
    for (const ml::vec3f& p : nerve.line)
        if (distinct.line.empty() || ml::distance(p, distinct.line.back()) > 0.01f) distinct.line.push_back(p);
    if (distinct.line.empty()) return {};
    if (distinct.line.size() == 1) distinct.line.push_back(distinct.line[0] + ml::vec3f(0.02f, 0, 0));

    // Even a line without a diameter needs a tube with some volume. A diameter of 3 and a distance
    // of 2 put the obstacle's surface about 1.5 + 2.02 = 3.52 from the line.
    const float radius = std::max(nerve.diameter / 2, 0.1f);
    const xPolyDataPtr canal = ToMesh(ThreadThrough(distinct, radius)), obstacle = MakePolyData();
    const int samples = xVolumeLibrary::EstimateVolumeSamples(canal.get(), 0.5);
    const Status made =
        xMeshLibrary::MeshOffsetViaDistanceMap(canal.get(), distance + 0.02f, obstacle.get(), false, samples);
    if (!made) return made;
    constexpr double Enough = 2000;
    // The share of points beyond 2000: 8000 points give 0.75 and are reduced, while 2400 give 0.17
    // and stay. The lower bound of 1 avoids a division by zero.
    const double spare = 1 - Enough / std::max<double>(static_cast<double>(obstacle->GetNumberOfPoints()), 1);
    if (spare > 0.2) static_cast<void>(xOpenMeshLibrary::Decimater(obstacle.get(), spare, obstacle.get()));
    run.nerves.emplace_back(obstacle.get());
    return {};
}

// Null means that the operation failed or that nothing was left; callers can't tell which. The
// work is done on `out`, which starts as a shallow copy of `a`.
xPolyDataPtr Combine(xPolyData* a, xPolyData* b, TBoolean how, Job& job) {
    xPolyDataPtr out = MakePolyData();
    out->ShallowCopy(a);
    const Status made = xMeshLibrary::Combine(out.get(), b, how, job);
    return made && out->HasPointsPolys() ? std::move(out) : nullptr;
}

}  // namespace

// `teeth` must not be null, but may be empty: `grown` then stays empty too, and a copy of the
// whole bone is returned.
xPolyDataPtr TakeOut(xPolyData* bone, xPolyData* teeth, Job& job) {
    const xPolyDataPtr grown = MakePolyData();
    if (teeth->HasPointsPolys()) {
        const int samples = xVolumeLibrary::EstimateVolumeSamples(teeth, 0.3);
        if (!xMeshLibrary::MeshOffsetViaDistanceMap(teeth, 0.5f, grown.get(), false, samples, job)) return nullptr;
    }
    if (grown->HasPointsPolys()) return Combine(bone, grown.get(), BooleanDifference, job);
    xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::CopyMesh(bone, whole.get(), false, false);
    return whole;
}

// The implant is recorded and also made an obstacle. It stays recorded even if the obstacle can't
// be made.
Status AddStanding(Run& run, const Standing& implant) {
    run.standing.push_back(implant);
    return KeepClear(run, {{implant.apex, implant.top}, implant.diameter}, implant.distance);
}

Result<std::unique_ptr<Run>> PrepareRun(const Input& input, Job& job) {
    auto run = std::make_unique<Run>(input);
    run->sizes.maxHeight = std::min(run->sizes.maxHeight, 16.f);
    if (run->curve.size() < 2)
        return Fail(Failure::Kind::BadInput,
                    "Automatic positioning needs a dental curve. Draw it in the panoramic view.");
    // Starts as a success; once a step fails, the loops skip the rest, so the first error is the
    // one returned. Nerves are left out in the upper jaw, standing implants in neither.
    Status kept;
    for (const Nerve& nerve : input.nerves)
        if (kept && !run->IsUpper()) kept = KeepClear(*run, nerve, input.nerveDistance);
    for (const Standing& implant : input.standing)
        if (kept) kept = KeepClear(*run, {{implant.apex, implant.top}, implant.diameter}, implant.distance);
    if (!kept) return tl::unexpected(kept.error());
    if (job.IsCancelled()) return Cancelled();

    if (!input.bone.IsEmpty()) {
        run->boneMesh = CleanMesh(input.bone);
        run->teethMesh = CleanMesh(input.teeth);
    } else if (input.segmentation) {
        const auto found =
            input.segmentation->Segment(GetMinimalSetOfBoneLandmarks(input.missing, run->curve), input.jaw, job);
        if (!found) return tl::unexpected(found.error());
        run->boneMesh = CleanMesh(found->bone);
        run->teethMesh = CleanMesh(found->teeth);
    }
    if (!run->boneMesh) return Fail(Failure::Kind::NoResult, "No bone was found under the crowns.");
    if (job.IsCancelled()) return Cancelled();
    // Without teeth, boneWithoutTeeth and the pieces stay unset; Remarks in Proposal.cpp tells the
    // user that the roots aren't known.
    if (run->teethMesh) {
        run->boneWithoutTeeth = TakeOut(run->boneMesh.get(), run->teethMesh.get(), job);
        // Where the teeth are known, an implant must not run into them.
        if (!run->boneWithoutTeeth)
            return Fail(Failure::Kind::NoResult, "The teeth couldn't be told from the bone around them.");
        // Just the parts of the teeth inside the bone are split into pieces. Null isn't an error
        // here and leaves the list of pieces empty.
        const xPolyDataPtr inBone = Combine(run->teethMesh.get(), run->boneMesh.get(), BooleanIntersection, job);
        if (inBone && xMeshLibrary::FilterSmallParticles(inBone.get(), 50, false, false, {}))
            xMeshLibrary::ExtractMeshes(inBone.get(), run->teethPieces, false);
        run->teethTree = run->teethMesh->polygon_tree();
    }
    run->boneTree = run->boneMesh->polygon_tree();
    run->scanMesh = CleanMesh(input.scan);
    if (run->scanMesh) run->scanTree = run->scanMesh->polygon_tree();
    if (job.IsCancelled()) return Cancelled();
    return run;
}

}  // namespace positioning
