#pragma once

#include <optional>

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// What a shell over a jaw is cut into. The pinned base stays on the bone; the others are put onto it one after the
/// other, so they may share room with each other, but not with the base.
struct GuidePieces {
    xPolyDataPtr PinGuide;  ///< all above the base: shows where that is pinned
    xPolyDataPtr Platform;  ///< carries the sleeves once the bone is taken away
    xPolyDataPtr Carrier;   ///< brings the prosthesis into its place
    xPolyDataPtr Base;
    xPolyDataPtr ReducedModel;  ///< the jaw without the bone that is taken away
};

struct ShellParts {
    xPolyData* Shell = nullptr;  ///< closed, over the jaw
    xPolyData* Jaw = nullptr;    ///< closed
    /// The room within the arch. Only the pin guide reaches into it, and may rest there. Null: nothing is left out.
    xPolyData* Inside = nullptr;
    xPolyData* Rest = nullptr;                          ///< the part of that room which the pin guide takes; null: all
    std::vector<std::pair<ml::vec3d, ml::vec3d>> Pins;  ///< where they are set from, and their ways into the bone
    /// Over the bone that stays, for the base. Platform and carrier aren't cut then: they are built over that bone.
    xPolyData* BaseShell = nullptr;
    xPolyData* PinShell = nullptr;  ///< for the pin guide; null: the same one
};

/// Fails, and names the piece, when one of them comes out empty or in several parts. Of walls on both sides of the
/// ridge only those stay that the pins hold.
Result<GuidePieces> SplitShell(const ShellParts& parts, const GuideLevels& levels, Job& job = Job::Silent());

/// The room within an arch: a prism whose wall leads through the places, and from both ends backwards. Null for fewer
/// than two. `smaller`: by so much the wall stands further within.
xPolyDataPtr MakeInside(const std::vector<ml::vec3d>& arch, const GuideLevels& levels, double smaller = 0);

}  // namespace stacked
