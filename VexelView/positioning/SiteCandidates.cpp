/*
 * Narrows down where an implant may stand and how wide it may be, working on the outline of the
 * bone at one site. BoundSizes sets how deep the rim dips near the crown and an upper bound for
 * the width. FindCandidates casts lines across the bone from outline points near the crown, keeps
 * the middles of stretches with depth enough and sorts them by depth. Both read the contour, the
 * axes and closestPoint, so the site must hold these beforehand; neither uses the other's results.
 */
#include "VexelCAD/library/ml/parallel.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Site.h"

namespace positioning {
namespace {

/// How far the rim of the bone dips on one side of the point nearest to the crown.
double DeepestNear(const Site& site, int step) {
    const BoneContour& contour = site.boneContour;
    const int n = contour.size();
    double deepest = 0, walked = 0;
    int at = contour.NearestTo(site.closestPoint).segment;
    for (int i = 0; i < n / 2 + 2; ++i) {
        const Vec to = contour[at] - site.closestPoint;
        // The walk ends 3.5 to the side or after 4 along the rim, whichever comes first; the
        // loop's own limit ends it on a contour too small for either.
        if (std::abs(ml::dot(to, site.lateralAxis)) >= 3.5 || walked >= 4) break;
        deepest = std::max(deepest, ml::dot(to, site.depthAxis));
        // Adding n keeps the index from going negative: step -1 leads from 0 to n - 1.
        const int next = (at + step + n) % n;
        walked += ml::distance(contour[at], contour[next]);
        at = next;
    }
    return deepest;
}

/// A stretch of a line across the bone under which there is depth enough, from `start` on.
struct Stretch {
    double start = -1, length = 0;
};

Stretch LongestFreeStretch(const Site& site, const Vec& from, const Vec& way, double width) {
    constexpr double Spacing = 0.1, LeastDepth = 5;
    const int last = static_cast<int>(std::lround(width / Spacing));
    // Stretching the step puts the last sample on the far wall: a width of 3.54 gives 35 steps of
    // about 0.101.
    const double step = width / last;
    Stretch best, open;
    for (int k = 0; k <= last; ++k) {
        const auto floor = site.boneContour.Cast(from + way * (k * step), site.depthAxis, 0.01, 50);
        if (floor && *floor <= LeastDepth) {
            open = {};
        } else {
            // No floor within 50 counts as free too. The first free sample opens a stretch of
            // length 0, and later ones add a step.
            if (open.start < 0)
                open = {k * step, 0};
            else
                open.length += step;
            if (open.length > best.length) best = open;
        }
    }
    return best;
}

/// A site on the line that runs from a point of the outline across the bone.
std::optional<SiteCandidate> CandidateAt(const Run& run, const Site& site, const Vec& from, const Vec& way) {
    const BoneContour& contour = site.boneContour;
    const auto width = contour.Cast(from, way, 0.01, 25);
    if (!width || *width < 3.5) return std::nullopt;
    // Another hit past the far wall means that the line meets the outline again, for instance
    // after starting outwards across a hollow.
    if (contour.Cast(from + way * (*width + 0.01), way, 0.01, 25)) return std::nullopt;
    const Stretch free = LongestFreeStretch(site, from, way, *width);
    if (free.length < 3) return std::nullopt;

    SiteCandidate candidate;
    candidate.point = from + way * (free.start + free.length / 2);
    candidate.depth = ml::dot(from - site.closestPoint, site.depthAxis);
    candidate.height = run.sizes.maxHeight;
    for (const double side : {-1.5, 1.5}) {
        const auto floor = contour.Cast(candidate.point + way * side, site.depthAxis, 0.01, 50);
        if (!floor || *floor <= 5) return std::nullopt;
        // A maxHeight of 16 over floors at 12 and 14 gives min(16, 11, 13) = 11. A side without a
        // floor rejects the candidate.
        candidate.height = std::min(candidate.height, *floor - 1);
    }
    return candidate;
}

bool IsNearCrown(const Site& site, const Vec& point) {
    const Vec to = point - site.closestPoint;
    const double below = ml::dot(to, site.depthAxis);
    // Below closestPoint the drop and the sideways distance are limited separately, above it the
    // straight distance is.
    return below <= 10 && ml::length(below > 0 ? Across(to, site.depthAxis) : to) <= 10;
}

}  // namespace

void BoundSizes(const Run& run, Site& site) {
    const double maxDepthFromClosestPoint = std::max(DeepestNear(site, 1), DeepestNear(site, -1));
    Log({"maxDepthFromClosestPoint"}, maxDepthFromClosestPoint);
    site.maxDepthPoint = site.closestPoint + site.depthAxis * maxDepthFromClosestPoint;

    const double crown = 2 * site.crownAverageRadius;
    double sleeveImplantCap = 0;
    for (const xSleeveGroup& group : run.input.sleeves)
        if (crown > group.maxDiameter) sleeveImplantCap = std::max<double>(sleeveImplantCap, group.implantDiameter);
    double bound = std::min(crown, run.sizes.maxWidth + 0.1);
    if (sleeveImplantCap >= 3) bound = std::min(bound, sleeveImplantCap);
    Log({"sleeveImplantCap", "limitedInitialWidthUpperBound"}, sleeveImplantCap, bound);
    // The bound never falls below 3, or minWidth - 0.1 if that is less: a crown 2.5 wide with a
    // minWidth of 3.3 still gets 3.
    site.limitedInitialWidthUpperBound = std::max(bound, std::min(run.sizes.minWidth - 0.1, 3.0));
}

bool FindCandidates(const Run& run, Site& site) {
    const int n = site.boneContour.size();
    // Two slots per outline point let the workers write without a lock, and keep the order
    // independent of their timing.
    std::vector<std::optional<SiteCandidate>> found(2 * n);
    ml::alg::parallel_for(
        n,
        [&](long i) {
            const Vec& point = site.boneContour[static_cast<int>(i)];
            if (!IsNearCrown(site, point)) return;
            found[2 * i] = CandidateAt(run, site, point, -site.lateralAxis);
            found[2 * i + 1] = CandidateAt(run, site, point, site.lateralAxis);
        },
        4);
    for (const auto& candidate : found)
        if (candidate) site.siteCandidates.push_back(*candidate);
    if (site.siteCandidates.empty()) return false;
    // Equal depths stay in outline order, and the last element then has the greatest depth.
    std::ranges::stable_sort(site.siteCandidates, {}, &SiteCandidate::depth);
    site.maxCandidateDepth = site.siteCandidates.back().depth;
    return true;
}

}  // namespace positioning
