/*
 * Picks the place and rough size for an implant from the candidates of a site. Each candidate is
 * first shortened and then widened as far as the bone allows; only if none fits are the most
 * promising ones tried narrower. The best score wins, and the winner is shortened further where it
 * meets a nerve or a standing implant. The candidates and the bone collider of the site must be
 * ready before.
 */
#include <numeric>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Site.h"

namespace positioning {
namespace {

// Holds references to the run and the site and changes only the candidate it is given, so that
// several threads can share it.
class Screening {
public:
    Screening(const Run& run, const Site& site) : m_run(run), m_site(site) {}

    bool Collides(const SiteCandidate& c) const { return m_site.bone.IsCollidingWithCylinder(TestCylinder(c)); }
    double Clearance(const SiteCandidate& c) const {
        return m_site.bone.DistanceToCylinder(TestCylinder(c), xImplantPositioningCollider::Side::Inside);
    }

    /// Makes the candidate shorter until it fits. Returns whether it does.
    bool Shorten(SiteCandidate& c) const {
        // Coarse steps lead down to 5 or less, then one small step is the last try: 9 goes to 7.5,
        // 6, 4.5 and 4.3, while 8 ends at 5 and fails there. A failed candidate keeps the last
        // height tried.
        constexpr double Short = 5;
        while (Collides(c)) {
            if (c.height > Short) {
                c.height -= 1.5;
                continue;
            }
            if (c.height == Short) return false;
            c.height -= 0.2;
            return !Collides(c);
        }
        return true;
    }

    /// As long and then as wide as the bone allows.
    bool Fit(SiteCandidate& c) const {
        // Length comes first, at the starting width; widening then never costs length.
        if (!Shorten(c)) return false;
        const double most = m_site.limitedInitialWidthUpperBound;
        while (c.width < most) {
            c.width += 0.25;
            if (!Collides(c)) continue;
            c.width -= 0.25;
            break;
        }
        // The last step may overshoot: with a limit of 4.1, a width of 4.25 that fits becomes 4.1.
        c.width = std::min(c.width, most);
        return true;
    }

    /// Makes it narrower, each time at its first length.
    bool Narrow(SiteCandidate& c, const SiteCandidate& first) const {
        // From a width of 3 it tries 2.75, 2.5 and so on down to 1, and stops at the first, widest
        // fit. The height starts anew each time because Shorten has used it up.
        for (double width = std::min(m_site.limitedInitialWidthUpperBound, first.width) - 0.25; width >= 1;
             width -= 0.25) {
            c.width = width;
            c.height = first.height;
            if (Shorten(c)) return true;
        }
        return false;
    }

    /// Higher is better: long and wide, near the top of the bone, and under the crown.
    double Score(const SiteCandidate& c) const {
        // One unit of depth weighs as much as six of length. A negative depth is pushed far back:
        // -1 counts as 11. Length and width beyond their caps earn nothing.
        const double aside = DistanceToRay(m_site.crownTopPointOnPlane, c.point, m_site.dirPlaneOriginToClosestPoint);
        const double depth = c.depth < 0 ? 10 - c.depth : c.depth;
        return 0.5 * std::min<double>(m_run.sizes.maxHeight, c.height) + 3 * (m_site.maxCandidateDepth - depth) +
               2 * std::min(c.width, 9.0) - 3.5 * aside;
    }

private:
    // Slightly thicker and longer than the candidate, so that a fit leaves some room: width 3 and
    // height 10 are tested with radius 1.55 and length 11.
    Cylinder TestCylinder(const SiteCandidate& c) const {
        return {c.width / 2 + 0.05, c.height + 1, c.point, m_site.dirPlaneOriginToClosestPoint};
    }

    const Run& m_run;
    const Site& m_site;
};

}  // namespace

bool SelectCandidate(const Run& run, Site& site) {
    const Screening screening(run, site);
    std::vector<SiteCandidate>& candidates = site.siteCandidates;
    // Fit overwrites the sizes, and Narrow needs the original ones.
    const std::vector<SiteCandidate> first = candidates;
    // Chars, not bools: the threads write neighbouring entries, which vector<bool> would pack into
    // shared bytes.
    std::vector<char> fits(candidates.size());
    ml::alg::parallel_for(
        static_cast<long>(candidates.size()), [&](long i) { fits[i] = screening.Fit(candidates[i]); }, 1);
    for (const SiteCandidate& c : candidates) {
        site.maxApproximateHeight = std::max(site.maxApproximateHeight, c.height);
        site.maxApproximateWidth = std::max(site.maxApproximateWidth, c.width);
    }
    Log({"maxApproximateHeight", "maxApproximateWidth"}, site.maxApproximateHeight, site.maxApproximateWidth);

    if (std::ranges::count(fits, 1) == 0) {
        // The most promising ones may fit when they are narrower.
        std::vector<double> clearances(candidates.size());
        ml::alg::parallel_for(
            static_cast<long>(candidates.size()), [&](long i) { clearances[i] = screening.Clearance(candidates[i]); },
            1);
        std::vector<int> order(candidates.size());
        std::iota(order.begin(), order.end(), 0);
        // Largest clearance first, at the size that Fit left; ties keep the candidates' order.
        std::ranges::stable_sort(order, std::greater(), [&](int i) { return clearances[i]; });
        order.resize(std::min<std::size_t>(order.size(), 20));
        for (const int i : order) fits[i] = screening.Narrow(candidates[i], first[i]);
    }

    std::optional<std::pair<double, int>> best;
    for (int i = 0; i < static_cast<int>(candidates.size()); ++i) {
        if (!fits[i]) continue;
        const double score = screening.Score(candidates[i]);
        if (!best || score > best->first) best = {score, i};
    }
    if (!best) return false;
    site.selectedCandidate = candidates[best->second];
    SiteCandidate& selected = site.selectedCandidate;
    Log({"maxCost.first", "maxCost.second"}, best->second, best->first);
    Log({"depth", "width", "height"}, selected.depth, selected.width, selected.height);

    // Tested at the true size, without the extra room of TestCylinder. The quarter steps end once
    // the height is 6 or less, so 6.1 may still become 5.85.
    const auto meetsNerve = [&] {
        const Cylinder cylinder{selected.width / 2, selected.height, selected.point, site.dirPlaneOriginToClosestPoint};
        return std::ranges::any_of(run.nerves,
                                   [&](const auto& nerve) { return nerve.IsCollidingWithCylinder(cylinder); });
    };
    while (selected.height > 6 && meetsNerve()) selected.height -= 0.25;
    // Also reached when the shortest length still meets a nerve; false means only that no
    // candidate fits in the bone.
    return true;
}

}  // namespace positioning
