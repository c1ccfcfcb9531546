/*
 * Finds the lower jaw in a coarse map of the whole CT, maps its surroundings again at .5 mm and
 * follows the canal on each side there. Both sides come from the same map, and one of them is
 * enough for a result.
 */
#include "ai/head/xNerveSegmentation2.h"

#include <algorithm>

#include "ai/head/FindCanal.h"
#include "ai/head/FindTissues.h"
#include "ai/head/Lines.h"

using namespace ai;

/// The canal leaves the ramus far below the joint.
static Box AroundCanals(Box jaw) {
    constexpr double margin = 5, highest = 65;
    // Counted from the bottom of the jaw: one 100 mm high gives a box from -5 to 70 mm.
    jaw.hi.z = std::min(jaw.hi.z, jaw.lo.z + highest);
    return {jaw.lo - ml::vec3d(margin, margin, margin), jaw.hi + ml::vec3d(margin, margin, margin)};
}

static Result<Line> TenPoints(const TissueMap& map, Side side, Job& job) {
    constexpr double shortest = 15;  // mm
    const auto line = FindCanal(map, side, job);
    // A side without a canal becomes an empty line rather than an error, so the other side still
    // counts; other failures are passed on.
    if (!line && line.error().kind != Failure::Kind::NoResult) return line;
    return line && Length(*line) > shortest ? Evenly(*line, 10) : Line();
}

Result<xNerveSegmentation2::Nerves> xNerveSegmentation2::Segmentation(const Ct& ct, const Models& models, Job& job) {
    constexpr double largest = 1.3;  // mm: a canal is twice as wide
    // The coarsest axis decides, before any network runs: .3 x .3 x 1.5 mm is refused.
    if (std::ranges::max(ct.spacing) > largest)
        return Fail(Failure::Kind::BadInput, "The voxels of this CT are too large to show the nerve canals.");
    const auto head = FindTissues(ct, models, Network::Head, 1.2, Box::Whole(ct), job, {.to = .2});
    if (!head) return tl::unexpected(head.error());
    const auto jaw = FindJaw(*head, Jaw::Lower);
    if (!jaw) return tl::unexpected(jaw.error());
    const auto map =
        FindTissues(ct, models, Network::Jaws, .5, AroundCanals(*jaw), job, {.mirrored = true, .from = .2, .to = .95});
    if (!map) return tl::unexpected(map.error());
    auto right = TenPoints(*map, Side::Right, job), left = TenPoints(*map, Side::Left, job);
    if (!right) return tl::unexpected(right.error());
    if (!left) return tl::unexpected(left.error());
    if (right->empty() && left->empty()) return Fail(Failure::Kind::NoResult, "No nerve canal was found in the CT.");
    return Nerves{std::move(*right), std::move(*left)};
}
