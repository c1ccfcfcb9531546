#pragma once

#include <vtkSmartPointer.h>

#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/library/plane/triangulate.h"

class vtkCellArray;
class vtkPoints;

namespace ml::holes {

/// Triangles between the points of closed rings, which turn left. No points are added: where rings cross, the nearest
/// of their points stands for the crossing.
std::vector<plane::triangle> fill_rings(std::span<const plane::point> points, std::span<const plane::segment> sides,
                                        plane::keep what = plane::keep::inside);

/// The sides of the ring that the points from `first` to `last` - 1 form.
void add_ring(std::vector<plane::segment>& sides, int first, int last);

/// A frame in which the normal is z, right-handed.
struct flat_frame {
    explicit flat_frame(const vec3d& normal, const vec3d& origin = {});
    plane::point flatten(const vec3d& p) const { return {dot(p - origin, x), dot(p - origin, y)}; }
    vec3d place(const plane::point& p) const { return origin + x * p[0] + y * p[1]; }
    vec3d origin, x, y, z;
};

vtkSmartPointer<vtkCellArray> make_polys(std::span<const plane::triangle> triangles, bool reversed = false);
std::vector<plane::point> flatten_xy(vtkPoints* points);

}  // namespace ml::holes
