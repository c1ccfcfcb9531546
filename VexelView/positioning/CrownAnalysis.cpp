/*
 * Derives a crown's frame, centre, half width and lowest clean section from its mesh, and stores
 * them in the site. The order counts: the axes of the tooth are the start for the crown's own
 * direction, the frame is then set upright on that direction, and the width is measured along the
 * new Y axis. Measuring may also move `crownCenter`, from which the search for the lowest section
 * then starts.
 */
#include "VexelView/positioning/CrownDirection.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Sections.h"
#include "VexelView/positioning/Site.h"
#include "VexelView/positioning/SurfaceMesh.h"

namespace positioning {
namespace {

void SetToothAxes(const Run& run, Site& site) {
    site.toothAxisZ = ml::normalized(Vec(site.tooth.axis));
    // A tooth without an axis is taken as vertical, with the sign set by the jaw.
    if (ml::length2(site.toothAxisZ) == 0) site.toothAxisZ = {0, 0, run.IsUpper() ? -1.0 : 1.0};
    site.toothAxisY = ml::normalized(Vec(site.tooth.along));
    if (ml::length2(site.toothAxisY) == 0)
        site.toothAxisY = run.curve.TangentAt(run.curve.FindNearestPoint(site.crownCenter));
    site.toothAxisX = ml::cross(site.toothAxisY, site.toothAxisZ);
}

/// Puts the frame upright on the crown's own axis.
void TurnAxesToCrown(Site& site) {
    const Vec z = site.toothAxisZ = site.principalDir;
    // Only the part of X square to the new Z is kept. If X was nearly parallel to Z, hardly
    // anything is left, so the old Y and at last a fixed direction stand in.
    Vec x = Across(site.toothAxisX, z);
    if (ml::length(x) < 1e-4) x = ml::cross(site.toothAxisY, z);
    if (ml::length(x) < 1e-4) x = ml::cross(Vec(1, 0, 0), z);
    site.toothAxisX = ml::normalized(x);
    site.toothAxisY = ml::normalized(ml::cross(z, site.toothAxisX));
}

void MeasureWidth(Site& site) {
    const Contour contour = LongestOf(Section(site.crownMesh.get(), {site.principalDir, site.crownCenter}));
    const ContourCheck check = CheckContour(contour);
    // Short, small or broken outlines would give a wrong centre, so they go on to the points
    // below.
    if (contour.size() >= 4 && check.perimeter > 10 && check.largestGap < 1.5) {
        const Contour even = Resampled(contour, 400);
        site.crownCenter = CenterOf(even);
        site.crownAverageRadius = HalfExtentAlong(even, site.toothAxisY).value_or(0);
        if (site.crownAverageRadius > 1e-7) return;
    }
    // A crown with gaps: what lies near the plane has to do.
    std::vector<Vec> near;
    for (const ml::vec3f& point : site.crownMesh->Points()) {
        const double height = ml::dot(Vec(point) - site.crownCenter, site.principalDir);
        if (std::abs(height) < 1) near.push_back(Vec(point) - site.principalDir * height);
    }
    site.crownAverageRadius = HalfExtentAlong(near, site.toothAxisY).value_or(site.crownAverageRadius);
}

/// Looks from just above the bone upwards for the first clean section of the crown.
void FindLowestSection(const Run& run, Site& site) {
    // Without bone within 3.5 below the centre the search starts 2.5 down. A hit at 3 gives 2, and
    // one at 0.6 gives 0, the centre itself.
    double principalDirOffset = 2.5;
    if (const auto hit = run.boneTree->first_hit({site.crownCenter, -site.principalDir}, 0, 3.5)) {
        principalDirOffset = std::clamp(hit.t - 1, 0.0, 2.5);
        Log({"principalDirOffset", "boneHit.intersection.t"}, principalDirOffset, hit.t);
    }
    constexpr double Step = 0.25;
    // The added 0.01 keeps a start that is a whole number of steps: 2.5 gives ceil(10.04) - 1 =
    // 10, thus 2.5 again, where ceil(10) - 1 would begin at 2.25.
    for (int k = static_cast<int>(std::ceil((principalDirOffset + 0.01) / Step)) - 1; k >= 0; --k) {
        const Vec middle = site.crownCenter - site.principalDir * (k * Step);
        const Contour contour = LongestOf(Section(site.crownMesh.get(), {site.principalDir, middle}));
        const ContourCheck check = CheckContour(contour);
        if (contour.size() < 3 || check.largestGap > 1.5 || check.perimeter < 10) continue;
        Log({"offsetIdx"}, k * Step);
        site.principalDirPt = CenterOf(Resampled(contour, 400));
        return;
    }
    site.principalDirPt = site.crownCenter - site.principalDir * principalDirOffset;
}

}  // namespace

void AnalyseCrown(const Run& run, Site& site) {
    site.crownMesh = ToMesh(site.tooth.crown);
    ml::box3f box;
    for (const ml::vec3f& p : site.crownMesh->Points()) box.add(p);
    site.crownCenter = Vec(box.center());

    SetToothAxes(run, site);
    const Vec leastArea = GetCrownMinimalAreaDirection(site.crownMesh.get(), site.toothAxisZ);
    // Halfway between the two directions, which tempers a search led astray by an odd shape.
    // Opposite ones cancel out, and then the tooth's axis is used.
    site.principalDir = ml::normalized(leastArea + site.toothAxisZ);
    if (ml::length2(site.principalDir) == 0) site.principalDir = site.toothAxisZ;
    TurnAxesToCrown(site);
    MeasureWidth(site);
    Log({"crownAverageRadius"}, site.crownAverageRadius);
    FindLowestSection(run, site);
}

}  // namespace positioning
