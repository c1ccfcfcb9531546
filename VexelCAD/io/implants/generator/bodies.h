#pragma once

#include "stllib/generator/parts.h"

namespace generic {

/// What a restoration is glued onto: a collar, and a post with a flat. Restorations are made right on this body: around
/// the metal of the post it holds 0.03 mm for their cement. One that isn't locked against turning only rests
/// on its implant, so that several in a bridge go onto implants that lean to each other.
Mesh TitaniumBase(Connection connection, double diameter, double collar, bool isLocked);
/// How far a driver that fills the screw's socket can lean in the post's bore, in whole degrees.
double SteepestDriver(double collar);
/// The planner's scan body with a head of another height, so that the lines can be told apart.
Mesh ScanBodyOf(Connection connection);
/// Holds a base in its implant.
Mesh Screw(Connection connection);

}  // namespace generic
