#pragma once

#include "stllib/generator/parts.h"

namespace generic {

/// What a restoration is glued onto: a collar, and a post with a flat.
Mesh TitaniumBase(Connection connection, double diameter, double collar);
inline constexpr double kPostHeight = 4.5;
/// The planner's scan body with a head of another height, so that the lines can be told apart.
Mesh ScanBodyOf(Connection connection);
/// Holds a base in its implant.
Mesh Screw(Connection connection);

}  // namespace generic
