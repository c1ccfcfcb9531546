#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/tools/voxels/BarShape.h"

class xVisualObject;

/// The axis of the object's mesh, along which it is longest. Nothing without one.
std::optional<BarSupport> FindBarSupport(const xVisualObject& object);

/// Where on a support the line's nearest point is to lie; `on` is the nearest place there.
using PlaceOnSupport = std::function<ml::vec3d(const BarSupport& support, std::size_t point, const ml::vec3d& on)>;

/// Bends the line around each support that is near, so that it passes through it. The rest stays, and so do the ends of
/// an open line.
void RestOnSupports(BarLine& line, const std::vector<BarSupport>& supports, const PlaceOnSupport& place);
