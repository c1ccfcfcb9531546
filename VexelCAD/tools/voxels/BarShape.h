#pragma once

#include <functional>

#include "VexelCAD/library/bars/BarShape.h"

class xMeshLabel;

/// In the world.
using BarLine = bars::Line;
using BarSection = bars::Section;

/// The axis of a pin that carries the bar, in the world.
struct BarSupport {
    ml::vec3d from, to;
};

/// Straight through the space between the control points, and through the supports near it.
BarLine MakeFreeLine(const std::vector<ml::vec3d>& places, const std::vector<BarSection>& sections, bool closed,
                     const std::vector<BarSupport>& supports);
/// Along a path on the surface, nowhere nearer to it than the height that is wanted there, and evened out.
/// Cross-sections stand on the surface. It meets supports where the bar touches the surface.
BarLine MakeLineAbove(const xMeshLabel& surface, const std::vector<ml::vec3f>& path,
                      const std::vector<ml::vec3d>& places, const std::function<double(const bars::Between&)>& height,
                      bool closed, int smoothing, const std::vector<BarSupport>& supports = {});
