#pragma once

#include "VexelCAD/library/teeth/ArchShape.h"
#include "foundation/Result.h"

namespace teeth {

/// A tooth that comes into a setup, in the frame of a library tooth.
struct NewTooth {
    int number = 0;
    std::shared_ptr<const ToothHull> hull;
};

/// What is known of a jaw before new teeth come into it.
struct JawRoom {
    std::vector<RowTooth> standing{};  ///< these stay as they are
    std::vector<RowTooth> replaced{};  ///< their room is for the new ones
    std::vector<ToothPlace> marks{};   ///< where the user wants teeth
    ml::vec3d up;                      ///< out of the gum
};

/// Stands new teeth into their places on the arch: as wide as their room, as high as what was there or stands beside
/// them, and so that they just touch their neighbours, to a thousandth of a millimetre. In the order given. Fails when
/// nothing tells where the arch is, and with the tooth that has no room.
Result<std::vector<RowTooth>> StandTeeth(std::span<const NewTooth> fresh, const JawRoom& jaw);

}  // namespace teeth
