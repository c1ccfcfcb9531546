#pragma once

#include "stllib/generator/parts.h"

namespace generic {

/// What a restoration is glued onto: a collar, and a post with a flat. One that isn't locked against turning only rests
/// on its implant, so that several in a bridge go onto implants that lean to each other.
Mesh TitaniumBase(Connection connection, double diameter, double collar, bool isLocked);
inline constexpr double kPostHeight = 3.5;
/// How far a driver may lean in the post's bore and still reach the screw, in degrees.
inline constexpr double kSteepestDriver = 15;
/// The planner's scan body with a head of another height, so that the lines can be told apart.
Mesh ScanBodyOf(Connection connection);
/// Holds a base in its implant.
Mesh Screw(Connection connection);

}  // namespace generic
