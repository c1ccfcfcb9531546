/*
 * Finds the arch of a jaw in a coarse map of the whole CT and lengthens it straight on at both
 * ends.
 */
#include "ai/head/xCPRLandmarkLocalization2.h"

#include "ai/head/FindArch.h"
#include "ai/head/FindTissues.h"

using namespace ai;

static ml::vec3d Beyond(const ml::vec3d& end, const ml::vec3d& before) {
    constexpr double further = 10;  // mm
    // The two points must differ. From (24, 8, 0) to an end at (30, 0, 0), the new point is (36,
    // -8, 0).
    return end + (end - before) * (further / ml::length(end - before));
}

Result<Line> xCPRLandmarkLocalization2::Localization(const Ct& ct, const Models& models, Jaw jaw, Job& job) {
    const auto head = FindTissues(ct, models, Network::Head, 1.2, Box::Whole(ct), job);
    if (!head) return tl::unexpected(head.error());
    auto arch = FindArch(*head, jaw);
    if (!arch) return arch;
    Line line{Beyond(arch->front(), (*arch)[1])};
    line.insert(line.end(), arch->begin(), arch->end());
    line.push_back(Beyond(arch->back(), (*arch)[arch->size() - 2]));
    return line;
}
