#pragma once

#include <vector>

#include "VexelCAD/library/bars/BarPiece.h"

class xMeshLabel;

/// The middle line of a bar, in the world.
struct BarLine {
    std::vector<ml::vec3f> points;
    bool closed = false;
    std::vector<int> knots{};     ///< which of them lie at the control points
    std::vector<ml::vec3f> up{};  ///< for each point the direction of the cross-section's top, or none at all
};

/// The axis of a pin that carries the bar, in the world.
struct BarSupport {
    ml::vec3d from, to;
};

/// What a bar looks like at a control point.
struct BarSection {
    bars::Outline ring;  ///< as MakeRing makes them
    bool hard = false;   ///< a corner of the line, up to which the cross-section changes evenly
};

/// As many points for each outline, in places that match, turned to the left by so many degrees.
bars::Outline MakeRing(const bars::Outline& outline, double turn);

/// Straight through the space between the control points, and through the supports near it.
BarLine MakeFreeLine(const std::vector<ml::vec3d>& places, const std::vector<BarSection>& sections, bool closed,
                     const std::vector<BarSupport>& supports = {});
/// Along a path on the surface, nowhere nearer to it than the height that each control point has, and evened out.
/// Cross-sections stand on the surface. It meets supports where the bar touches the surface.
BarLine MakeLineAbove(const xMeshLabel& surface, const std::vector<ml::vec3f>& path,
                      const std::vector<ml::vec3d>& places, const std::vector<double>& heights, bool closed,
                      int smoothing, const std::vector<BarSupport>& supports = {});

/// The closed mesh that the cross-sections, one for each control point, sweep along the line. It may cross itself where
/// the line bends tightly. Flat at the ends of an open one, or rounded.
xPolyDataPtr MakeBar(const BarLine& line, const std::vector<BarSection>& sections, bool roundedEnds);
