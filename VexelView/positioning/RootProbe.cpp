/*
 * Estimates which way the root of a tooth runs below its crown, and notes whether the crown's
 * place lies inside the scanned teeth. Rays down the crown's axis find the stretch that is in both
 * bone and tooth, sideways rays from there find the tooth's walls, and a line fitted through the
 * centres between them gives the direction. When too few centres are found, the direction stays
 * straight down the crown's axis. SeparateRoot reads both results, so it has to run later.
 */
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Site.h"

namespace positioning {
namespace {

struct RootWidthSample {
    Vec middle;
    double negSide, posSide;  ///< to the tooth's surface along the arch, backwards and forwards; -1: none
};

/// Sideways looks at the tooth, every quarter of a millimetre below the rim of the bone.
std::vector<RootWidthSample> SampleWidths(const Run& run, const Site& site) {
    const Vec down = -site.principalDir;
    const auto toBone = run.boneTree->first_hit({site.crownCenter, down}, 0, 7.5);
    if (!toBone) return {};
    // Starting a little below the rim keeps the next ray from finding the same surface again.
    const double start = toBone.t + 0.1, end = toBone.t + 10;
    const auto through = [&](const ml::rtree::triangles& tree) {
        const auto hit = tree.first_hit({site.crownCenter, down}, start, end);
        return hit ? hit.t - toBone.t : 10;
    };
    const double lengthInsideBone = through(*run.boneTree), lengthInsideTooth = through(*run.teethTree);
    Log({"lengthToBone", "lengthInsideBone", "lengthInsideTooth"}, toBone.t, lengthInsideBone, lengthInsideTooth);

    std::vector<RootWidthSample> samples;
    const double usable = std::min(lengthInsideBone, lengthInsideTooth);
    // The last look stays at least 0.1 above the end of the usable stretch: 2.2 gives 8 looks,
    // from 0.1 to 1.85 below the rim. The 1e-6 keeps rounding from adding one. Anything over 1.5
    // gives at least the 6 looks that RootCenters asks for.
    const int count = usable > 1.5 ? static_cast<int>(std::ceil((usable - 0.2) * 4 - 1e-6)) : 0;
    for (int i = 0; i < count; ++i) {
        const Vec middle = site.crownCenter + down * (start + 0.25 * i);
        const auto look = [&](const Vec& way) {
            const auto hit = run.teethTree->first_hit({middle, way}, 0.01, 7);
            return hit ? hit.t : -1;
        };
        const RootWidthSample sample{middle, look(-site.toothAxisY), look(site.toothAxisY)};
        if (sample.negSide > 0 || sample.posSide > 0) samples.push_back(sample);
    }
    return samples;
}

std::vector<Vec> RootCenters(const std::vector<RootWidthSample>& samples, const Site& site) {
    const double r = site.crownAverageRadius;
    const Vec& along = site.toothAxisY;
    std::vector<Vec> both, negative, positive;
    for (const auto& [middle, neg, pos] : samples) {
        if (neg > 0 && pos > 0 && neg + pos < 3 * r) both.push_back(middle + along * ((pos - neg) / 2));
        if (neg > 0 && neg < 1.5 * r) negative.push_back(middle - along * (neg - 1.25 * r));
        if (pos > 0 && pos < 1.5 * r) positive.push_back(middle + along * (pos - 1.25 * r));
    }
    Log({"countBothSides", "countNegSide", "countPosSide"}, both.size(), negative.size(), positive.size());
    constexpr std::size_t Enough = 6;
    if (both.size() >= Enough) return both;
    if (negative.size() >= Enough && negative.size() > positive.size()) return negative;
    if (positive.size() >= Enough) return positive;
    return {};
}

/// From the crown to the deepest part of a line through the centres, seen from the cheek.
Vec FitRoot(const std::vector<Vec>& centers, const Site& site) {
    // A zero vector tells ProbeRoot that there is no root to follow.
    if (centers.empty()) return {};
    const Vec &q = site.principalDir, y = ml::normalized(Across(site.toothAxisY, q));
    const Vec mean = CenterOf(centers) - site.principalDirPt;
    const double u = ml::dot(mean, q), v = ml::dot(mean, y);
    double deepest = std::numeric_limits<double>::max(), uu = 0, uv = 0, vv = 0;
    for (const Vec& center : centers) {
        const Vec r = center - site.principalDirPt;
        const double a = ml::dot(r, q), b = ml::dot(r, y);
        deepest = std::min(deepest, a);
        uu += (a - u) * (a - u);
        uv += (a - u) * (b - v);
        vv += (b - v) * (b - v);
    }
    // The main axis of the scatter, at an angle from q. Following it from the mean to the deepest
    // centre gives the end point: mean (-5, 1), deepest -9 and a slope of -0.25 lead to (-9, 2). A
    // line almost at right angles to q would never get that deep, so the mean itself is taken.
    const double angle = 0.5 * std::atan2(2 * uv, uu - vv), c = std::cos(angle);
    const double far = std::abs(c) > 1e-5 ? (deepest - u) / c : 0;
    return ml::normalized(q * (u + far * c) + y * (v + far * std::sin(angle)));
}

}  // namespace

void ProbeRoot(const Run& run, Site& site) {
    site.rootAxisDir = -site.principalDir;
    // Without teeth the tree that SampleWidths shoots at may be null too.
    if (!run.teethMesh) return;
    const auto inside = [&](const Vec& point) {
        const ml::vec3f p(point);
        return xMeshLibrary::IsPointInsideClosedMesh(p.data(), run.teethMesh.get());
    };
    site.crownInsideTeeth = inside(site.crownCenter) || inside(site.principalDirPt);
    Log({"crownInsideTeeth"}, site.crownInsideTeeth);
    const Vec root = FitRoot(RootCenters(SampleWidths(run, site), site), site);
    if (ml::length2(root) > 0) site.rootAxisDir = root;
}

}  // namespace positioning
