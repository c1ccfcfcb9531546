/*
 * Bends the open end of a mesh until its border lies on a given rim. It first tries to lengthen
 * the mesh by a band with one border point for each rim point, then brings border and rim to the
 * same start and count, because from there on they are matched by number. A Laplacian fit moves
 * the zone near the border, the border points are set onto the rim itself, and smoothing evens out
 * the transition. Mesh and rim are both changed in place.
 */
#include "VexelCAD/library/crowns/rims.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/crowns/xMeshExtrude.h"
#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/xGammaStitching.h"
#include "VexelCAD/library/deform/xLaplacianDeformation.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"

using crowns::LongestRim;
using ml::vec3f;

namespace {

/// Starts both curves where they come nearest to each other.
void StartTogether(vtkPoints* a, vtkPoints* b) {
    const auto [first, second] = xMeshLibrary::FindClosestPairBetweenPoints(a, b);
    xMeshLibrary::ShiftPoints(a, first);
    xMeshLibrary::ShiftPoints(b, second);
    a->Modified();
    b->Modified();
}

/// Lengthens the mesh by a narrow band, whose border has a point for each of the curve's. Leaves it as it is when
/// border and curve don't follow each other.
bool ExtendTowards(xPolyData* mesh, vtkPoints* border, vtkPoints* curve) {
    const xPolyDataPtr longer = MakePolyData();
    // This longer mesh serves just to find where the outer rim will be; the band that is kept gets
    // stitched further down, once the points are paired.
    xMeshExtrude::TangentialPointsExtrude(mesh, border, longer.get(), 0.1f, true, nullptr, false, false, 2, 2, true);
    const auto far = LongestRim(longer.get());
    if (far->GetNumberOfPoints() < 3) return false;
    xMeshLibrary::CheckPointsOrientation(longer.get(), far, false);
    StartTogether(far, curve);
    xMeshLibrary::PointsClosedEquallyResampled(far, curve);
    // May add points to both curves, so stitching has to wait until after it.
    if (!crowns::PairRims(far, curve)) return false;
    const xPolyDataPtr band = MakePolyData();
    const float up[3] = {0, 0, 1};
    xGammaStitching(up, 1, 1).StitchCurves(far, border, band.get(), false);
    xMeshLibrary::MergeMeshes({mesh, band.get()}, mesh, false, false, false, false);
    xMeshLibrary::FixMeshFaceOrientations(mesh, mesh, false);
    return true;
}

/// What takes part in the fit, by its distance from the rim: all up to 4 moves freely, up to 6 it is held softly.
struct fit_zones {
    std::vector<int> handles, free;
    std::vector<double> weights;

    fit_zones(const std::vector<float>& distances, const std::vector<long long>& rim) {
        // Rim points go first, because the fit is told how many leading handles belong to the rim:
        // with 100 of them, handles 0 to 99 are the rim's and those after them the soft ring.
        for (const long long id : rim) {
            handles.push_back(static_cast<int>(id));
            weights.push_back(0.5);
        }
        for (int i = 0; i < static_cast<int>(distances.size()); ++i) {
            const float d = distances[i];
            // The rim's own points are in the list already and must not turn up twice.
            if (d == 0) continue;
            if (d <= 4) free.push_back(i);
            if (d > 4 && d <= 6) {
                handles.push_back(i);
                weights.push_back(0.05);
            }
        }
    }
};

}  // namespace

bool xCrownRootDeformation::LaplacianDeformation(xPolyData* mesh, vtkPoints* rim) const {
    auto border = LongestRim(mesh);
    if (border->GetNumberOfPoints() < 3) return false;
    const bool paired = ExtendTowards(mesh, border, rim);
    // The old border now lies inside the mesh, so the new one has to be looked up.
    if (paired) border = LongestRim(mesh);
    xMeshLibrary::CheckPointsOrientation(mesh, border, false);
    StartTogether(border, rim);
    // The rim is indexed by border number below, so the counts have to agree even when no band was
    // added.
    if (!paired || border->GetNumberOfPoints() != rim->GetNumberOfPoints())
        xMeshLibrary::PointsClosedEquallyResampled(border, rim);

    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(mesh, border, ids);
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(mesh, *mesh->point_poly_connectivity(), ids, distances, 8, 8);
    const fit_zones zones(distances, ids);
    const xPolyDataPtr fitted = MakePolyData();
    xLaplacianDeformation fit(mesh);
    // The band may have been added by now, so a false result doesn't mean that the mesh is
    // unchanged.
    if (!fit.LaplacianMeshDeformation(fitted.get(), zones.handles, zones.free, zones.weights,
                                      static_cast<int>(ids.size()), rim))
        return false;
    std::ranges::copy(fitted->Points(), mesh->Points().begin());
    // The fit holds the border by a weight of 0.5 and doesn't fix it, so the points are put
    // exactly onto the rim here.
    for (std::size_t i = 0; i < ids.size(); ++i) mesh->Points()[ids[i]] = ml::vtk::range::points(rim)[i];
    // The points were written straight through spans, so the change has to be announced before the
    // smoothing.
    mesh->PointsModified();

    // Smoothest where the fitted part meets the rest.
    std::vector<float> weights(distances.size());
    std::ranges::transform(distances, weights.begin(), [](float d) {
        // Low weights smooth strongly: a distance of 6 gives 0, 7 gives about 0.39, 3 and 9 give
        // about 0.99, and farther off it is 1.
        const float away = d - 6;
        return std::abs(away) > 3 ? 1 : 1 - std::exp(-0.5f * away * away);
    });
    xMeshLibrary::SmoothMeshPoints(mesh, weights.data(), 5, 1);
    return true;
}
