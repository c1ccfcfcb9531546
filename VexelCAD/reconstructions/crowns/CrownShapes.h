#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// Shapes that come from elsewhere, for the place of a crown.
namespace CrownWorkflow {

/// Whether the crown's middle lies within the line around its neck, seen from where it comes off, or near to it.
bool CoversNeck(xPolyData& crown, const std::vector<ml::vec3f>& neck, const ml::vec3f& direction);

/// A copy, moved so that it stands where the other one does: its middle over the other's, and as high. `up` leads out
/// of the gum.
MeshPtr StandIn(xPolyData& shape, xPolyData& standing, const ml::vec3f& up);

/// The mirror image of a crown of the other side, in the place of the one that stands here. `oppositeUp` may be zero
/// when it isn't known.
MeshPtr Mirrored(xPolyData& opposite, const ml::vec3f& oppositeUp, xPolyData& standing, const ml::vec3f& up);

}  // namespace CrownWorkflow
