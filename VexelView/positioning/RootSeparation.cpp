#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelView/positioning/PieceSeeds.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/RandomWalker.h"

namespace positioning {
namespace {

/// The piece of teeth in the bone where the root leaves it; null when that is farther away than the crown is wide.
xPolyData* ClosestPiece(const Run& run, const Site& site, const Vec& rayHitPoint) {
    xPolyData* closestPiece = nullptr;
    float minDist2 = ml::rtree::Anywhere;
    for (const xPolyDataPtr& piece : run.teethPieces)
        if (const auto found = piece->point_tree()->closest(ml::vec3f(rayHitPoint), minDist2)) {
            minDist2 = found.distance2;
            closestPiece = piece.get();
        }
    Log({"std::sqrt(minDist2)"}, std::sqrt(minDist2));
    return minDist2 <= site.crownAverageRadius * site.crownAverageRadius ? closestPiece : nullptr;
}

/// Behind the last tooth of an arch nothing follows: its neighbours all lie on one side.
Vec AwayFromArchEnd(const Run& run, const Site& site) {
    if (site.number != 8) return {};
    const int last = run.curve.size() - 1;
    const bool nearLast = last - site.idxPrincipalDirPt < site.idxPrincipalDirPt;
    const Vec way = site.crownCenter - run.curve[nearLast ? last : 0];
    if (ml::length(way) < 1e-6) return {};
    return ml::dot(way, site.toothPlaneNormal) >= 0 ? site.toothPlaneNormal : -site.toothPlaneNormal;
}

/// The root at the site, cut off from neighbours with which it hangs together; empty when they can't be told apart.
xPolyDataPtr RootAtSite(xPolyData* piece, const Site& site, const Vec& rayHitPoint, const Vec& distal) {
    xPolyDataPtr root = MakePolyData(), smoothedPiece = MakePolyData();
    xMeshLibrary::CopyMesh(piece, smoothedPiece.get(), false, false);
    xMeshLibrary::SmoothMesh(smoothedPiece.get(), true, false, false, 1, 3);
    smoothedPiece->ComputeNormals(false);
    const PieceSeeds seeds = FindSeeds(smoothedPiece->Points(), site, rayHitPoint, distal);
    if (seeds.backgroundSeeds.empty()) return root;

    auto labels = ml::random_walker::label_points(smoothedPiece.get(), seeds.foregroundSeeds, seeds.backgroundSeeds);
    ml::graph::enforce_unique_labels_by_min_merging(labels, *smoothedPiece->point_point_connectivity(), 5);
    std::vector<float> cutField;
    for (const int label : labels) cutField.push_back(label > 0 ? 1.f : -1.f);
    ml::vtk::poly::scalar_cutter cutter;
    if (!cutter.build<float>(piece, cutField, 0) || cutter.empty(ml::csg::classification::below)) return root;
    if (!root->Adopt(cutter.take(ml::csg::classification::below, false).mesh)) return root;
    xMeshLibrary::CleanPolys(root.get(), root.get(), false);
    static_cast<void>(xMeshLibrary::FillAllHoles(root.get(), 0.2f, true, false, false));
    return root;
}

/// The bone without teeth, but with this root, a little larger than it is: an implant may stand in its socket. Null
/// when they can't be joined.
xPolyDataPtr addPieceToAnatomy(const Run& run, xPolyData* piece) {
    if (!run.boneWithoutTeeth || !piece->HasPointsPolys()) return nullptr;
    xPolyDataPtr offsetMesh = MakePolyData(), result = MakePolyData();
    const int samples = xVolumeLibrary::EstimateVolumeSamples(piece, 0.3);
    if (!xMeshLibrary::MeshOffsetViaDistanceMap(piece, 0.52f, offsetMesh.get(), false, samples)) return nullptr;
    const auto [united, why] = xMeshLibrary::Boolean(run.boneWithoutTeeth.get(), offsetMesh.get(), result.get(),
                                                     nullptr, BooleanUnion, false, {}, false, true, nullptr, true, 1);
    if (!united || !result->HasPointsPolys()) return nullptr;
    xMeshLibrary::CleanPolys(result.get(), result.get(), false);
    if (!xMeshLibrary::FilterSmallParticles(result.get(), 10, false, false, {})) return nullptr;
    return result;
}

}  // namespace

void SeparateRoot(const Run& run, Site& site) {
    if (!site.crownInsideTeeth || run.teethPieces.empty()) return;
    const auto hit = run.boneTree->first_hit({site.crownCenter, site.rootAxisDir}, 0, 10);
    if (!hit) return;
    xPolyData* piece = ClosestPiece(run, site, hit.point);
    if (!piece) return;

    const Vec distal = AwayFromArchEnd(run, site);
    const Vec normal = ml::length2(distal) > 0 ? distal : site.toothPlaneNormal;
    double maxPlaneDist = std::numeric_limits<double>::lowest();
    for (const ml::vec3f& p : piece->Points())
        maxPlaneDist = std::max(maxPlaneDist, ml::dot(normal, Vec(p) - site.dentalPrincipalDirPt));
    Log({"maxPlaneDist"}, maxPlaneDist);
    if (maxPlaneDist > 2 * site.crownAverageRadius)
        site.anatomyWithPiece = addPieceToAnatomy(run, RootAtSite(piece, site, hit.point, distal).get());
    else
        site.anatomyWithPiece = addPieceToAnatomy(run, piece);
}

}  // namespace positioning
