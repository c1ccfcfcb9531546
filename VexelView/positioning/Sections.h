#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/positioning/Geometry.h"

namespace positioning {

/// Nothing that matters here is smaller: distances to planes and surfaces below it count as none.
inline constexpr double sectionNudge = 0.00034526698;

/// The points of a closed line, without the first one again at the end.
using Contour = std::vector<Vec>;

/// The lines in which a plane cuts a mesh. Open ones, at a mesh's border, count as closed by a straight piece.
std::vector<Contour> Section(xPolyData* mesh, const Plane& plane);
Contour LongestOf(std::vector<Contour> contours);

struct ContourCheck {
    double perimeter = 0, largestGap = 0;
};
ContourCheck CheckContour(const Contour& contour);

/// As many points, evenly spaced.
Contour Resampled(const Contour& contour, int count);
Vec CenterOf(const std::vector<Vec>& points);
/// Half the width of the points along a unit vector; nothing without points.
std::optional<double> HalfExtentAlong(const std::vector<Vec>& points, const Vec& direction);

}  // namespace positioning
