/*
 * Cuts the bone mesh with the tooth's plane, picks the outline that belongs to the crown and
 * derives from it the frame in which an implant is sought. CutBone drives this: ChooseCurve keeps
 * one outline, the starting point is moved inside the bone if needed and centred between the
 * walls, and SetImplantFrame sets the axes last. The steps share the Site, so the outline and the
 * closest point must be stored before the others run. Whenever the starting point moves,
 * TurnToClosestPoint has to refresh the direction that leads from it to the closest point.
 */
#include "VexelCAD/library/ml/median.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Site.h"

namespace positioning {
namespace {

struct SectionCurve {
    BoneContour contour;
    double loopLength;
    BoneContour::Nearest nearest;  ///< to the crown
};

/// The outline of the bone under the crown: the nearest one that isn't much shorter than the longest.
std::optional<SectionCurve> ChooseCurve(std::vector<SectionCurve> curves) {
    constexpr double Far2 = 400;
    const auto isNear = [&](const SectionCurve& c) { return c.nearest.distance2 < Far2; };
    // Far outlines (20 mm or more, as the limit is squared) go before the longest is sought, or a
    // long one far away would push out the right one. When none is near, all stay.
    if (std::ranges::any_of(curves, isNear)) std::erase_if(curves, [&](const SectionCurve& c) { return !isNear(c); });
    double longest = 0;
    for (const SectionCurve& curve : curves) longest = std::max(longest, curve.loopLength);
    // The limit itself is out: with a longest loop of 60, one of 30 goes and one of 31 stays.
    std::erase_if(curves, [&](const SectionCurve& c) { return c.loopLength <= longest / 2 || c.nearest.segment < 0; });
    if (curves.empty()) return std::nullopt;
    return *std::ranges::min_element(curves, {}, [](const SectionCurve& c) { return c.nearest.distance2; });
}

/// The middle of the bone across the outline's segments near the crown; nothing where no side is clearly inside.
std::optional<Vec> FindInternalPoint(const Site& site, int closestSegment) {
    const BoneContour& contour = site.boneContour;
    const int n = contour.size();
    if (n < 3) return std::nullopt;
    std::vector<Vec> pInternalPoints;
    // Up to six segments each way; a short outline is gone round once. With 10 segments, k runs
    // from -5 to 5 and meets one of them twice.
    const int most = n < 12 ? n / 2 : 6;
    for (int k = -most; k <= most; ++k) {
        // A remainder can be negative in C++, hence the second one: with n = 20, segment 2 and k =
        // -6, -4 becomes 16.
        const int a = ((closestSegment + k) % n + n) % n;
        const Vec along = contour[(a + 1) % n] - contour[a];
        Vec across = ml::cross(site.toothPlaneNormal, ml::normalized(along));
        if (ml::length(along) < 1e-5 || ml::length(across) < 1e-5) continue;
        across = ml::normalized(across);
        // Which side of a segment is bone isn't known beforehand, so probes at four depths on both
        // sides vote. A tie drops the segment.
        int votes = 0;
        for (const double way : {0.15, 0.3, 0.5, 0.8})
            votes += contour.IsInside(contour[a] + across * way) - contour.IsInside(contour[a] - across * way);
        if (votes == 0) continue;
        if (votes < 0) across = -across;
        const auto opposite = contour.Cast(contour[a], across, 0.1, 30);
        if (!opposite || *opposite < 1) continue;
        const Vec middle = contour[a] + across * (*opposite / 2);
        if (contour.IsInside(middle)) pInternalPoints.push_back(middle);
    }
    if (pInternalPoints.empty()) return std::nullopt;
    Log({"pInternalPoints.size()"}, pInternalPoints.size());
    const Vec mean = CenterOf(pInternalPoints);
    // In a bent outline the mean of good points can fall outside; then the middle nearest to it
    // serves, which was tested above.
    if (contour.IsInside(mean)) return mean;
    return *std::ranges::min_element(pInternalPoints, {}, [&](const Vec& p) { return ml::distance2(p, mean); });
}

void TurnToClosestPoint(Site& site) {
    const Vec way = site.closestPoint - site.dentalPrincipalDirPt;
    // When both points coincide there is no direction to take, and the previous one stays.
    if (ml::length(way) > 1e-5) site.dirPlaneOriginToClosestPoint = ml::normalized(way);
}

}  // namespace

bool CutBone(const Run& run, Site& site) {
    std::vector<SectionCurve> curves;
    for (Contour& points : Section(run.boneMesh.get(), site.toothPlane)) {
        const double length = CheckContour(points).perimeter;
        BoneContour contour(std::move(points), site.toothPlane);
        const auto nearest = contour.NearestTo(site.principalDirPt);
        // What begins above the crown belongs to the other jaw.
        if (ml::dot(nearest.point - site.principalDirPt, site.principalDir) > 3) continue;
        curves.push_back({std::move(contour), length, nearest});
    }
    auto chosen = ChooseCurve(std::move(curves));
    // Nothing has been stored in the site up to here.
    if (!chosen) return false;
    site.boneContour = std::move(chosen->contour);
    site.closestPoint = chosen->nearest.point;
    TurnToClosestPoint(site);

    bool inside = site.boneContour.IsInside(site.dentalPrincipalDirPt);
    Log({"isDentalPrincipalDirPtInsideBone"}, inside);
    // A point inside but less than 1.5 mm from the outline (2.25 is squared) is replaced too. If
    // no better one is found, the old point and its verdict stand.
    if (!inside || site.boneContour.NearestTo(site.dentalPrincipalDirPt).distance2 < 2.25) {
        if (const auto found = FindInternalPoint(site, chosen->nearest.segment)) {
            site.dentalPrincipalDirPt = *found;
            TurnToClosestPoint(site);
            inside = true;
        }
    }
    if (inside) CentreInBone(site);
    SetImplantFrame(run, site, inside);
    return true;
}

/// Puts the point on the curve between the walls of the bone, without regard to depths where it is unusually wide.
void CentreInBone(Site& site) {
    const Vec widthAxis = ml::normalized(Across(site.signedAxisX, site.toothPlaneNormal));
    Vec up = site.dirPlaneOriginToClosestPoint;
    if (ml::length(up) < 1e-5) up = ml::normalized(Across(site.dentalPrincipalDirPtZ, site.toothPlaneNormal));
    if (ml::length2(widthAxis) == 0 || ml::length2(up) == 0) return;
    // The depth of the bone below the closest point. No opposite wall within 30 mm counts as 0,
    // and with 4 mm or less the point stays where it is.
    const double dMax = site.boneContour.Cast(site.closestPoint, -up, 0.05, 30).value_or(0);
    Log({"dMax"}, dMax);
    if (dMax <= 4) return;

    std::vector<double> offsets, widths;
    std::vector<Vec> middles;
    // Steps of at most 0.25 mm: a depth of 10 gives 41 places, of which the loop leaves out the
    // first and the last, since they lie on the outline.
    const int count = static_cast<int>(std::ceil(4 * dMax)) + 1;
    for (int i = 1; i + 1 < count; ++i) {
        const Vec at = site.closestPoint - up * (dMax * i / (count - 1));
        const auto forth = site.boneContour.Cast(at, widthAxis, 0.01, 12.5);
        const auto back = site.boneContour.Cast(at, -widthAxis, 0.01, 12.5);
        if (!forth || !back) continue;
        // The shift to the middle between the walls: 5 forth and 3 back give 1 along widthAxis.
        // The three lists grow together, so an index means the same depth in each.
        offsets.push_back((*forth - *back) / 2);
        widths.push_back(*forth + *back);
        middles.push_back(at);
    }
    if (widths.empty()) return;

    const double widthMedian = ml::median(widths);
    std::vector<double> deviations;
    for (const double width : widths) deviations.push_back(std::abs(width - widthMedian));
    // A few wide places hardly sway a median deviation. With 0.2 the limit is 0.5; the floor of
    // 0.35 keeps ordinary scatter where nearly all widths agree.
    const double widthMad = ml::median(deviations), widthDeviationThreshold = std::max(2.5 * widthMad, 0.35);
    Log({"widthMedian", "widthMad", "widthDeviationThreshold"}, widthMedian, widthMad, widthDeviationThreshold);
    std::vector<double> usual;
    for (std::size_t i = 0; i < offsets.size(); ++i)
        if (deviations[i] <= widthDeviationThreshold) usual.push_back(offsets[i]);
    // Fewer than three usual widths say too little, so all offsets count then. The depth comes
    // from the middle one of the measured places.
    site.dentalPrincipalDirPt =
        middles[middles.size() / 2] + widthAxis * ml::median(usual.size() < 3 ? std::move(offsets) : std::move(usual));
    TurnToClosestPoint(site);
}

void SetImplantFrame(const Run& run, Site& site, bool insideBone) {
    const Vec &z = site.dentalPrincipalDirPtZ, &normal = site.toothPlaneNormal;
    Vec& out = site.dirPlaneOriginToClosestPoint;
    if (ml::length(out) < 1e-5) out = ml::normalized(Across(z, normal));
    // Judged on the direction as measured, before it is blended below; 0.5 is the cosine of 60
    // degrees.
    site.cprOutsideOfBoneWarning = !insideBone || ml::dot(z, out) < 0.5;
    Log({"cprOutsideOfBoneWarning", "isDentalPrincipalDirPtInsideBone",
         "ml::lin_alg::dot(dentalPrincipalDirPtZ, dirPlaneOriginToClosestPoint)"},
        site.cprOutsideOfBoneWarning, insideBone, ml::dot(z, out));
    // `out` is the site's own field. It becomes z where it strays more than 60 degrees from z or
    // the principal direction, else the direction halfway: 40 degrees apart gives 20 from each.
    if (ml::dot(z, site.principalDir) > 0.5)
        out = ml::dot(z, out) < 0.5 || ml::dot(site.principalDir, out) < 0.5 ? z : ml::normalized(out + z);

    site.lateralAxis = ml::normalized(ml::cross(out, normal));
    // Turned to the side of the curve's centre, so that the sign of a sideways distance tells the
    // inner side from the outer.
    if (ml::dot(run.curve.Center() - site.dentalPrincipalDirPt, site.lateralAxis) < 0)
        site.lateralAxis = -site.lateralAxis;
    site.depthAxis = -out;
}

}  // namespace positioning
