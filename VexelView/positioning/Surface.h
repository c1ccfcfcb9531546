#pragma once

#include <vector>

#include "VexelCAD/library/ml/triangle.h"

class vtkPolyData;

namespace positioning {

/// A triangle mesh as plain data, which a worker thread may keep. Triangles are counter-clockwise seen from outside.
struct Surface {
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;

    bool IsEmpty() const { return points.empty() || triangles.empty(); }
};

/// Strips and other polygons become triangles. Null gives an empty surface, and so do cells that name missing points.
Surface FromPolyData(vtkPolyData* mesh);

}  // namespace positioning
