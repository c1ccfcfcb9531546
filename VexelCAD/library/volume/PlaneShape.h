#pragma once

#include <functional>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// What closed lines enclose in a plane, in mm. Only x and y count. A line within another one is the border of a hole.
class PlaneShape {
public:
    using Line = std::vector<ml::vec3d>;

    PlaneShape() = default;
    explicit PlaneShape(const std::vector<Line>& lines);
    /// What a round brush covers on its way.
    static PlaneShape Stroke(const Line& way, double radius);
    /// Where a function is above 0 within a box. It is asked at the corners of squares, by any number of threads.
    static PlaneShape Where(const std::function<double(const ml::vec3d&)>& value, const ml::vec3d& low,
                            const ml::vec3d& high, double square);

    /// None repeats its first point.
    const std::vector<Line>& GetLines() const { return m_lines; }
    bool IsEmpty() const { return m_lines.empty(); }

    PlaneShape WithoutHoles() const;
    /// What lies in both.
    PlaneShape Within(const PlaneShape& other) const;
    /// Only the pieces that hold one of the places.
    PlaneShape PiecesAt(const Line& places) const;

private:
    std::vector<Line> m_lines;
};

/// How far places lie from the border of a shape, above 0 inside. From `reach` on all are as far.
class PlaneDepths {
public:
    PlaneDepths(const PlaneShape& shape, double reach, double square);
    double At(double x, double y) const;

private:
    double m_reach, m_square;
    ml::vec3d m_low;
    long m_width = 0, m_height = 0;
    std::vector<float> m_depths;
};
