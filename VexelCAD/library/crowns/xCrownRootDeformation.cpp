/*
 * Joins a crown and a root by giving both the same edge. The crown's rim is carried on a little
 * along its surface, and the cut-out root is bent onto the curve where that extension ends. A band
 * fills the gap between rim and curve, then the merged mesh is smoothed and thinned near the seam.
 * Deformation works on meshes of its own until the last copy, so a failure leaves the output
 * untouched.
 */
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"

#include <QObject>

#include "VexelCAD/library/crowns/rims.h"
#include "VexelCAD/library/crowns/xMeshExtrude.h"
#include "VexelCAD/library/cut/BoundaryFaces.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/xGammaStitching.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Decimater.h"

using crowns::LongestRim;
using ml::vec3f;

namespace {

constexpr float RimExtension = 0.1f;
// The overlap is a share from 0 to 1, the section an area: a round root end of radius 2 has about
// 12.57 and just passes.
constexpr double MinimumOverlap = 0.01, MinimumRootSection = 12.5;

/// The area of a fan over the rim.
double SectionArea(vtkPoints* rim) {
    if (rim->GetNumberOfPoints() < 3) return 0;
    const xPolyDataPtr fan = MakePolyData();
    xMeshLibrary::ContourTriangulateByCenter(rim, fan.get(), 1);
    return fan->HasPointsPolys() ? fan->ComputeArea() : 0;
}

/// Weights that hold points farther from the seam than the radius, and let those near it move.
std::vector<float> SeamWeights(const std::vector<float>& distances, float radius) {
    std::vector<float> weights(distances.size());
    ml::alg::parallel_for(static_cast<long>(weights.size()), [&](long i) {
        // The radius counts as three standard deviations of a bell curve. The weight is 0 on the
        // seam, about 0.68 at half the radius and 0.99 at its end, so the step to 1 beyond it is
        // small.
        const float d = 3 * distances[i] / radius;
        weights[i] = distances[i] > radius ? 1 : 1 - std::exp(-0.5f * d * d);
    });
    return weights;
}

}  // namespace

double BoundingBoxIntersectionRatio(xPolyData* first, xPolyData* second) {
    double a[6], b[6], ratio = 1;
    first->GetBounds(a);
    second->GetBounds(b);
    for (int k = 0; k < 6; k += 2) {
        // Each side loses 5 percent at both ends: 0 to 10 becomes 0.5 to 9.5, and boxes that
        // merely graze each other count as apart.
        const double margin = 0.05 * (a[k + 1] - a[k]), low = a[k] + margin, high = a[k + 1] - margin;
        const double overlap = std::min(high, b[k + 1]) - std::max(low, b[k]);
        if (!(overlap >= 0)) return 0;
        // The added 1 keeps a flat box from dividing by zero. A shrunk side of 9 with an overlap
        // of 4 gives 5 / 10; three such sides give 0.125.
        ratio *= (overlap + 1) / (high - low + 1);
    }
    return ratio;
}

xCrownRootDeformation::xCrownRootDeformation(xPolyData* crown, xPolyData* root, const float* direction, int toothNumber)
    : m_crown(crown), m_root(root), m_toothNumber(toothNumber) {
    if (direction) m_direction = vec3f(direction);
}

QString xCrownRootDeformation::Deformation(xPolyData* output) const {
    const QString apart = QObject::tr("Could not merge. Selected objects must be intersecting!");
    const QString closed =
        QObject::tr("Could not merge. Crown STL must be an open surface! Please modify the STL and try again.");
    const QString failed = QObject::tr("Failed to merge objects!");
    if (!m_crown->HasPointsPolys()) return closed;
    if (!m_root->HasPointsPolys() || BoundingBoxIntersectionRatio(m_crown, m_root) < MinimumOverlap) return apart;

    const auto crownRim = LongestRim(m_crown);
    if (crownRim->GetNumberOfPoints() < 3) return closed;
    // Merged with the crown, the extension turns the old rim into an inner line, so the rim search
    // below finds the outer edge. Only that edge goes into the result, not the extended mesh.
    const xPolyDataPtr extended = MakePolyData();
    xMeshExtrude::TangentialPointsExtrude(m_crown, crownRim, extended.get(), RimExtension, true, nullptr, false, false,
                                          2, 2, true);
    const auto target = LongestRim(extended.get());
    xMeshLibrary::CheckPointsOrientation(extended.get(), target, true);

    const xPolyDataPtr root = MakePolyData();
    ExtractRootMesh(m_root, root.get(), target, m_crown->GetCenter());
    if (!root->HasPointsPolys()) return apart;
    xMeshLibrary::PruneBoundaryEars(root.get(), LongestRim(root.get()));
    // The rim is taken anew because pruning may have changed it.
    if (SectionArea(LongestRim(root.get())) < MinimumRootSection) return apart;

    if (!LaplacianDeformation(root.get(), target)) return failed;
    const xPolyDataPtr band = MakePolyData(), merged = MakePolyData();
    const float up[3] = {0, 0, 1};
    // The crown ends at its rim and the bent root at the target; this strip closes the gap of
    // RimExtension between them.
    xGammaStitching(up, 1, 1).StitchCurves(crownRim, target, band.get(), false);
    xMeshLibrary::MergeMeshes({m_crown, band.get(), root.get()}, merged.get(), false, false, false, false);
    xMeshLibrary::FixMeshFaceOrientations(merged.get(), merged.get(), false);
    const float radii[2] = {1.5f, 3};
    SmoothMergeBoundary(merged.get(), target, radii);
    xMeshLibrary::CleanMesh(merged.get(), merged.get(), false, false);
    if (!merged->HasPointsPolys()) return failed;
    xMeshLibrary::CopyMesh(merged.get(), output, false, false);
    return {};
}

void xCrownRootDeformation::SmoothMergeBoundary(xPolyData* mesh, vtkPoints* seam, const float* radii) const {
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(mesh, seam, ids);
    const float limit = radii[1] + 0.5f;
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(mesh, *mesh->point_poly_connectivity(), ids, distances, limit, limit);
    if (distances.empty()) return;
    // Both passes use the distances measured before any point moved: first close to the seam, then
    // over a wider zone.
    xMeshLibrary::SmoothMeshPoints(mesh, SeamWeights(distances, radii[0]).data(), 50, 1);
    xMeshLibrary::SmoothMeshPoints(mesh, SeamWeights(distances, radii[1]).data(), 10, 1);

    std::vector<unsigned char> held(distances.size());
    std::ranges::transform(distances, held.begin(), [](float d) { return d > 0.5f; });
    // The share refers to the whole mesh, so it is scaled by the part that may change: 500 free
    // points of 10,000 give 0.6 * 0.05 = 0.03.
    const double free = static_cast<double>(std::ranges::count(held, 0));
    // A failure leaves the mesh as it was, only with more triangles than needed.
    if (free > 0)
        (void)xOpenMeshLibrary::Decimater(mesh, mesh, 0.6 * free / static_cast<double>(held.size()), held, false, 2,
                                          -1);
}
