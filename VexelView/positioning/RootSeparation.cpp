#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelView/positioning/PieceSeeds.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Preparation.h"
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

/// The teeth with which the root at the site hangs together, without that root; empty when they can't be told apart.
xPolyDataPtr NeighboursIn(xPolyData* piece, const Site& site, const Vec& rayHitPoint, const Vec& distal) {
    xPolyDataPtr rest = MakePolyData(), smoothedPiece = MakePolyData();
    xMeshLibrary::CopyMesh(piece, smoothedPiece.get(), false, false);
    xMeshLibrary::SmoothMesh(smoothedPiece.get(), true, false, false, 1, 3);
    smoothedPiece->ComputeNormals(false);
    const PieceSeeds seeds = FindSeeds(smoothedPiece->Points(), site, rayHitPoint, distal);
    if (seeds.backgroundSeeds.empty()) return rest;

    auto labels = ml::random_walker::label_points(smoothedPiece.get(), seeds.foregroundSeeds, seeds.backgroundSeeds);
    ml::graph::enforce_unique_labels_by_min_merging(labels, *smoothedPiece->point_point_connectivity(), 5);
    std::vector<float> cutField;
    for (const int label : labels) cutField.push_back(label > 0 ? -1.f : 1.f);
    ml::vtk::poly::scalar_cutter cutter;
    if (!cutter.build<float>(piece, cutField, 0) || cutter.empty(ml::csg::classification::below)) return rest;
    if (!rest->Adopt(cutter.take(ml::csg::classification::below, false).mesh)) return rest;
    xMeshLibrary::CleanPolys(rest.get(), rest.get(), false);
    if (!xMeshLibrary::FillAllHoles(rest.get(), {.edgeLength = 0.2f, .taut = true})) rest->ResetMesh();
    return rest;
}

/// The bone with sockets only where these teeth stand. Null when they can't be taken out.
xPolyDataPtr BoneWithout(const Run& run, const Site& site, std::vector<xPolyData*> teeth) {
    constexpr float Reach = 30;
    std::erase_if(teeth, [&](xPolyData* tooth) {
        return !tooth->HasPointsPolys() || !tooth->point_tree()->closest(ml::vec3f(site.crownCenter), Reach * Reach);
    });
    const xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(teeth, all.get(), true, false);
    return TakeOut(run.boneMesh.get(), all.get());
}

}  // namespace

void SeparateRoot(const Run& run, Site& site) {
    if (!site.crownInsideTeeth || run.teethPieces.empty()) return;
    const auto hit = run.boneTree->first_hit({site.crownCenter, site.rootAxisDir}, 0, 10);
    if (!hit) return;
    xPolyData* piece = ClosestPiece(run, site, hit.point);
    if (!piece) return;

    const Vec distal = AwayFromArchEnd(run, site);
    double maxPlaneDist = 0;
    for (const ml::vec3f& p : piece->Points()) {
        const Vec to = Vec(p) - site.crownCenter;
        // Neighbours may stand on both sides, unless the arch ends here.
        maxPlaneDist = std::max(
            maxPlaneDist, ml::length2(distal) > 0 ? ml::dot(distal, to) : std::abs(ml::dot(site.toothPlaneNormal, to)));
    }
    Log({"maxPlaneDist"}, maxPlaneDist);
    // The implant may stand in the socket of the root that it replaces, but not in its neighbours'.
    std::vector<xPolyData*> others;
    for (const xPolyDataPtr& other : run.teethPieces)
        if (other.get() != piece) others.push_back(other.get());
    xPolyDataPtr neighbours;
    // No root reaches that far beyond its own crown.
    if (maxPlaneDist > 1.5 * site.crownAverageRadius) {
        neighbours = NeighboursIn(piece, site, hit.point, distal);
        if (!neighbours->HasPointsPolys()) return;
        others.push_back(neighbours.get());
    }
    site.anatomyWithPiece = BoneWithout(run, site, std::move(others));
}

}  // namespace positioning
