#pragma once

#include <array>

#include "VexelCAD/library/bars/BarPiece.h"

namespace bars {

/// The middle line of a bar.
struct Line {
    std::vector<ml::vec3f> points;
    bool closed = false;
    std::vector<int> knots{};     ///< which of them lie at the control points
    std::vector<ml::vec3f> up{};  ///< for each point the direction of the cross-section's top, or none at all
};

/// What a bar looks like at a control point.
struct Section {
    Outline ring;       ///< as MakeRing makes them
    bool hard = false;  ///< a corner of the line, up to which the cross-section changes evenly
};

/// As many points, at equal distances along the closed outline.
Outline Resampled(const Outline& outline, int count);
/// As many points for each outline, in places that match, turned to the left by so many degrees.
Outline MakeRing(const Outline& outline, double turn);

/// Evenly spaced along a path that leads by the places in their order; empty when it is too short.
Line MakeLine(const std::vector<ml::vec3f>& path, const std::vector<ml::vec3d>& places, bool closed);
/// Straight through the space between the control points.
Line MakeFreeLine(const std::vector<ml::vec3d>& places, const std::vector<Section>& sections, bool closed);

/// The plane in which a cross-section stands at a control point.
struct Place {
    ml::vec3f point, along, side, top;
};
Place FindPlace(const Line& line, std::size_t knot);
/// Where a mesh meets that plane, up to `reach` mm away: pieces of lines in the frame of the cross-section.
std::vector<std::array<ml::plane::point, 2>> FindBeside(xPolyData& mesh, const Place& place, float reach);

/// Between which two control points a point of a line lies, and how far along.
struct Between {
    int from, to;
    double share;
};
std::vector<Between> FindBetween(const Line& line);
/// What the bar looks like there.
Outline RingAt(const Between& place, const std::vector<Section>& sections);
/// How far it reaches below the line.
double DepthAt(const Between& place, const std::vector<Section>& sections);

/// The closed mesh that the cross-sections, one for each control point, sweep along the line. It may cross itself where
/// the line bends tightly. Flat at the ends of an open one, or rounded.
xPolyDataPtr MakeBar(const Line& line, const std::vector<Section>& sections, bool roundedEnds);

}  // namespace bars
