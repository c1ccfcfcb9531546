#pragma once

#include "stllib/generator/parts.h"

namespace generic {

/// What a restoration is glued onto: a collar, and a post with a flat.
Mesh TitaniumBase(Connection connection, double diameter, double collar);
inline constexpr double kPostHeight = 4.5;
/// Holds a base in its implant.
Mesh Screw(Connection connection);

}  // namespace generic
