#pragma once

#include <map>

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
    std::vector<RowTooth> standing{};    ///< these stay as they are
    std::vector<RowTooth> replaced{};    ///< their room is for the new ones
    std::vector<ToothPlace> marks{};     ///< where the user wants teeth
    ml::vec3d up;                        ///< out of the gum
    std::map<int, double> lowered{};     ///< how far new ones stay below the arch
    std::map<int, ml::vec3d> leaning{};  ///< the same for single ones
    xPolyData* scan = nullptr;           ///< what the marks lie on, if that is known
};

/// Stands new teeth into their places on the arch: as wide as their room, as large as what was there or the same tooth
/// of the other side, as high as those beside them, and so that they just touch their neighbours, to a thousandth of a
/// millimetre. In the order given. Fails when nothing tells where the arch is, and with the tooth that has no room.
Result<std::vector<RowTooth>> StandTeeth(std::span<const NewTooth> fresh, const JawRoom& jaw);

/// The same for teeth that have to stay out of the other jaw, whose surface may be null. Their meshes by their numbers.
/// Where the scan has a front tooth, the new one leans as that does.
Result<std::vector<RowTooth>> StandInBite(const std::map<int, xPolyData*>& fresh, JawRoom jaw, xPolyData* otherJaw);

}  // namespace teeth
