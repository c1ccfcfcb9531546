#pragma once

#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/teeth/TeethRow.h"

namespace teeth {

/// Carries the moves of some links of a chain over to all of them, as smoothly as possible. Held links move exactly as
/// told; a single one takes the whole chain along. Without any nothing moves.
std::vector<ml::vec3d> SpreadMoves(std::span<const std::optional<ml::vec3d>> held);

/// The middle of a tooth's edge or chewing surface, where it is or where it is wanted.
struct ToothPlace {
    int number = 0;  ///< 11 to 48
    ml::vec3d place;
};

/// The places of all sixteen teeth of a jaw, from the patient's left to the right: those of a mean arch, laid onto the
/// known ones and bent so that it passes through them. `up` leads out of the gum. Needs one place at least, all of one
/// jaw.
std::vector<ml::vec3d> FitArch(std::span<const ToothPlace> known, const ml::vec3d& up);

/// How far it usually stands out above most others, in mm.
double RiseOf(int number);

/// One tooth is dragged, and its arch follows smoothly, each tooth turned and, with `scales`, sized as the arch is at
/// its place. The anchors stay. Teeth of the other jaw may be in the list.
struct ArchMove {
    int tooth = 0;
    ml::vec3d way;
    std::vector<int> anchors{};
    bool scales = true;
    bool rigid = false;     ///< the arch keeps its shape and turns about its anchors
    bool opposing = false;  ///< antagonists go along
};
void MoveArch(std::span<RowTooth> teeth, const ArchMove& move);

}  // namespace teeth
