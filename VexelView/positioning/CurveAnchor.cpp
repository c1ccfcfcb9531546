#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Site.h"

namespace positioning {
namespace {

/// The point of the dental curve nearest to the line along the root.
int NearestToRootAxis(const Run& run, const Site& site) {
    int best = 0;
    double least = std::numeric_limits<double>::max();
    for (int i = 0; i < run.curve.size(); ++i) {
        const double d = ml::length2(Across(run.curve[i] - site.principalDirPt, site.rootAxisDir));
        if (d < least) {
            least = d;
            best = i;
        }
    }
    return best;
}

/// A crown that stands across the arch was turned by mistake: the curve knows better.
void CorrectYaw(const Run& run, Site& site) {
    constexpr double maxAllowedCrownYawAroundZDeg = 30;
    const Vec& z = site.toothAxisZ;
    Vec curve = Across(run.curve.TangentAt(site.idxPrincipalDirPt), z);
    const Vec along = Across(site.toothAxisY, z);
    if (ml::length(curve) < 1e-4 || ml::length(along) < 1e-4) return;
    double yaw = AngleBetween(along, curve) / Degree;
    if (yaw > 90) yaw = 180 - yaw;
    if (yaw <= maxAllowedCrownYawAroundZDeg) return;
    Log({"crownYawSignedAroundZDeg", "maxAllowedCrownYawAroundZDeg"}, yaw, maxAllowedCrownYawAroundZDeg);
    if (ml::dot(along, curve) < 0) curve = -curve;
    site.toothAxisY = ml::normalized(curve);
    site.toothAxisX = ml::normalized(ml::cross(site.toothAxisY, z));
    site.yawCorrected = true;
}

void SetToothPlane(const Run& run, Site& site) {
    // A curve at the height of the crowns comes too close to tell the way down.
    const Vec toCrown = site.principalDirPt - site.dentalPrincipalDirPt;
    const Vec v = ml::length(toCrown) > 2 ? ml::normalized(toCrown) : site.principalDir;
    site.toothPlaneNormal = ml::normalized(Across(site.toothAxisY, v));
    site.toothPlane = {site.toothPlaneNormal, site.dentalPrincipalDirPt};
    site.inwardDir = ml::normalized(ml::cross(site.principalDir, site.toothPlaneNormal));
    site.signedAxisX = site.toothAxisX;
    if (ml::dot(run.curve.Center() - site.dentalPrincipalDirPt, site.inwardDir) < 0) {
        site.inwardDir = -site.inwardDir;
        site.signedAxisX = -site.signedAxisX;
    }
    site.dentalPrincipalDirPtZ = ml::normalized(ml::cross(site.signedAxisX, site.toothPlaneNormal));
    // Out of the bone, whichever way the crown's frame is handed.
    if (ml::dot(site.dentalPrincipalDirPtZ, site.principalDir) < 0)
        site.dentalPrincipalDirPtZ = -site.dentalPrincipalDirPtZ;
}

/// Chewing surfaces: the hollow in the middle, where the screw comes out.
void FindTopOfMolar(const ml::rtree::triangles& crown, Site& site) {
    double best = std::numeric_limits<double>::max(), shift = 0;
    for (int i = 0; i <= 30; ++i) {
        const double h = 0.1 * i - 1;
        const auto hit = crown.first_hit({site.crownCenter + site.inwardDir * h, site.principalDir}, 0, 12);
        const double score = 0.35 * std::abs(h) + hit.t;
        if (!hit || score >= best) continue;
        best = score;
        shift = h;
        site.crownTopPoint = hit.point;
    }
    site.principalDirPt += site.inwardDir * shift;
}

/// Front teeth: above the middle of the thickest part towards the tongue, behind the edge.
void FindTopOfFrontTooth(const ml::rtree::triangles& crown, Site& site) {
    const auto top = crown.first_hit({site.crownCenter, site.principalDir}, 0, 12);
    if (!top) return;
    double widest = 0, height = 0;
    const int steps = static_cast<int>(std::ceil(top.t / 0.1));
    for (int i = 0; i < steps; ++i) {
        const Vec from = site.crownCenter + site.principalDir * (0.1 * i);
        const auto hit = crown.first_hit({from, site.inwardDir}, 0, 10);
        if (!hit || hit.t <= widest) continue;
        widest = hit.t;
        height = 0.1 * i;
    }
    const Vec half = site.inwardDir * (widest / 2);
    const auto hit = crown.first_hit({site.crownCenter + site.principalDir * height + half, site.principalDir}, 0, 10);
    if (widest == 0 || !hit) return;
    site.crownTopPoint = hit.point;
    site.principalDirPt += half;
}

}  // namespace

void AnchorOnCurve(const Run& run, Site& site) {
    site.idxPrincipalDirPt = NearestToRootAxis(run, site);
    site.dentalPrincipalDirPt = run.curve[site.idxPrincipalDirPt];
    Log({"idxPrincipalDirPt"}, site.idxPrincipalDirPt);
    CorrectYaw(run, site);
    SetToothPlane(run, site);

    site.crownTopPoint = site.crownCenter;
    const auto crown = site.crownMesh->polygon_tree();
    if (site.number >= 4)
        FindTopOfMolar(*crown, site);
    else
        FindTopOfFrontTooth(*crown, site);
    site.crownTopPointOnPlane = site.toothPlane.Project(site.crownTopPoint);
    site.principalDirOnPlane = ml::normalized(Across(site.principalDir, site.toothPlaneNormal));
}

}  // namespace positioning
