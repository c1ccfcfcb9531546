/*
 * Decides which jaw each scan shows, and from which frame it has to be seen to stand upright.
 * GetTypes weighs the scores of two scans against each other. GetTransforms takes one jaw for each
 * scan, builds a frame from its teeth and pose, and then compares these frames to see what may
 * stay where it is.
 */
#include "ai/scans/xMandibleMaxillaClassification.h"

#include "ai/scans/TellJaw.h"

using ai::Jaw;
using ai::ScanSight;

namespace {

/// Between the crowns of both jaws, on their biting plane.
ml::frame Standing(const ScanSight& sight, Jaw jaw) {
    // Crowns of a lower jaw point up and those of an upper one down, so `z` is up for both.
    const ml::vec3d crowns = ml::normalized(sight.pose.up), z = jaw == Jaw::Lower ? crowns : -crowns;
    const ml::vec3d y = ml::normalized(z * ml::dot(sight.pose.front, z) - sight.pose.front);
    ml::vec3d middle(0, 0, 0);
    for (const ScanSight::Tooth& tooth : sight.teeth)
        middle = middle + ml::vec3d(tooth.middle) * (1 / double(sight.teeth.size()));
    constexpr double opening = 1.5;  // mm on either side
    return {middle + crowns * opening, ml::cross(y, z), y, z};
}

/// Whether places that are turned against each other are about the same.
bool IsNear(const ml::frame& a, const ml::frame& b) {
    constexpr double cosine = .87;  // of 30 degrees
    return ml::dot(a.y, b.y) > cosine && ml::dot(a.z, b.z) > cosine;
}

bool AreInBite(const ml::frame& a, const ml::frame& b) {
    constexpr double apart = 15;  // mm, with the mouth a little open
    return IsNear(a, b) && ml::length(a.origin - b.origin) < apart;
}

}  // namespace

std::vector<std::optional<Jaw>> xMandibleMaxillaClassification::GetTypes(std::span<const ScanSight> scans) {
    std::vector<double> rather;
    for (const ScanSight& scan : scans) rather.push_back(RatherUpper(scan));
    // True unless both are clearly of the same jaw. Scores of 20 and -4 then become 12 and -12,
    // and both pass the 9; 20 and 15 stay as they are, two upper jaws.
    const bool differ = rather.size() == 2 && std::min(rather[0], rather[1]) < ai::kUnsureJaw &&
                        std::max(rather[0], rather[1]) > -ai::kUnsureJaw;
    if (differ) rather = {(rather[0] - rather[1]) / 2, (rather[1] - rather[0]) / 2};
    std::vector<std::optional<Jaw>> jaws;
    for (const double one : rather)
        jaws.push_back(std::abs(one) < ai::kUnsureJaw ? std::nullopt
                                                      : std::optional(one > 0 ? Jaw::Upper : Jaw::Lower));
    return jaws;
}

std::vector<ml::frame> xMandibleMaxillaClassification::GetTransforms(std::span<const ScanSight> scans,
                                                                     std::span<const Jaw> jaws) {
    const ml::frame asItIs{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    std::vector<ml::frame> places;
    for (std::size_t i = 0; i < scans.size(); ++i) places.push_back(Standing(scans[i], jaws[i]));
    const bool inBite = places.size() == 2 && AreInBite(places[0], places[1]);
    // One frame for both keeps them as they lie to each other; two slightly different ones would
    // shift the bite.
    if (inBite) places[1] = places[0];
    const bool stand = std::ranges::all_of(places, [&](const ml::frame& place) { return IsNear(place, asItIs); });
    // Two scans out of bite keep their own frames even if both stand upright, as that is what
    // brings their biting planes together.
    if (stand && (inBite || places.size() == 1)) places.assign(places.size(), asItIs);
    return places;
}
