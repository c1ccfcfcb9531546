#pragma once

#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/abutments/Seat.h"

/// A closed line around an axis, as it looks along the axis. Bodies made from it have their points above each other.
class Outline {
public:
    /// None when the line doesn't go round the axis.
    static std::optional<Outline> Around(std::span<const ml::vec3f> line, const abutments::Frame& frame);

    /// How far out and how high the line is in each of evenly spread directions.
    const std::vector<double>& Radii() const { return m_radii; }
    const std::vector<double>& Heights() const { return m_heights; }
    /// The same distance from the line everywhere, outside of it or, when negative, inside. Empty when nothing is left.
    std::vector<double> Offset(double distance) const;
    double Narrowest() const;

private:
    std::vector<ml::vec3d> m_line;
    std::vector<double> m_radii, m_heights;
};

/// One after the other from below. Each has a radius and a height for every direction.
struct Level {
    std::vector<double> radii, heights;
};
/// The closed body between the lowest level and the highest. Both are closed by a point on the axis.
xPolyDataPtr MakeBody(const abutments::Frame& frame, std::span<const Level> levels);
/// The same for round bodies: radius and height.
xPolyDataPtr MakeRoundBody(const abutments::Frame& frame, std::span<const std::array<double, 2>> profile);
