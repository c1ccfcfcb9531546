#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// Curves out of a mesh's lines and back.
namespace ml::vtk::line_cells {

/// A closed curve doesn't repeat its first point.
struct curve {
    std::vector<vec3f> points;
    bool closed = false;
};

/// One line. A closed one ends with the id it begins with; a single id counts as that, and has no points left.
curve read(std::span<const vec3f> points, std::span<const long long> line);
std::vector<curve> read(xPolyData* mesh);
/// Replaces everything in the mesh by the curves, each with its own points. Those without points are left out.
void write(std::span<const curve> curves, xPolyData* mesh);

}  // namespace ml::vtk::line_cells
