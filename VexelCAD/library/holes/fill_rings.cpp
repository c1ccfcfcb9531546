/*
 * Fills closed rings in the plane with triangles, and holds the helpers that carry points between
 * space and a plane and triangles into VTK cells. Typically points are flattened, add_ring lists
 * the sides, fill_rings makes triangles of point indices and make_polys turns these into cells.
 */
#include "VexelCAD/library/holes/fill_rings.h"

#include <vtkPoints.h>

#include <cmath>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"

namespace ml::holes {

std::vector<plane::triangle> fill_rings(std::span<const plane::point> points, std::span<const plane::segment> sides,
                                        plane::keep what) {
    plane::triangulation t;
    if (t.run(points, sides, {.what = what, .split_crossings = true}) != plane::outcome::ok) return {};
    const int count = static_cast<int>(points.size());
    std::vector<int> nearest;
    for (std::size_t i = 0; i < t.added().size(); ++i) {
        const plane::point& at = t.added()[i];
        int best = -1;
        double distance = 0;
        // Only the ends of the sides that made the new point are compared, not all points.
        for (const int side : t.added_by()[i])
            for (const int p : sides[side])
                if (const double d = std::hypot(points[p][0] - at[0], points[p][1] - at[1]); best < 0 || d < distance) {
                    best = p;
                    distance = d;
                }
        nearest.push_back(best);
    }
    std::vector<plane::triangle> triangles;
    for (plane::triangle c : t.triangles()) {
        // With 8 points given, corner 9 is the second added point and becomes nearest[1].
        for (int& p : c) p = p < count ? p : nearest[p - count];
        // Replacing can make two corners the same, which leaves no triangle.
        if (c[0] != c[1] && c[1] != c[2] && c[2] != c[0]) triangles.push_back(c);
    }
    return triangles;
}

void add_ring(std::vector<plane::segment>& sides, int first, int last) {
    // The range 4 to 7 gives 4-5, 5-6 and 6-4; an empty range gives nothing.
    for (int i = first; i < last; ++i) sides.push_back({i, i + 1 < last ? i + 1 : first});
}

flat_frame::flat_frame(const vec3d& normal, const vec3d& o) : origin(o), z(normalized(normal)) {
    // A zero normal has no direction, so z stands in.
    if (z == vec3d()) z = {0, 0, 1};
    // The helper axis must not be nearly parallel to z, or x would be ill-defined.
    const vec3d across = std::abs(z.x) < 0.9 ? vec3d(1, 0, 0) : vec3d(0, 1, 0);
    x = normalized(across - z * dot(across, z));
    y = cross(z, x);
}

vtkSmartPointer<vtkCellArray> make_polys(std::span<const plane::triangle> triangles, bool reversed) {
    std::vector<triangle_ids> ids;
    ids.reserve(triangles.size());
    for (const auto& [a, b, c] : triangles) ids.push_back(reversed ? triangle_ids{c, b, a} : triangle_ids{a, b, c});
    return vtk::memory::make_polys(ids);
}

std::vector<plane::point> flatten_xy(vtkPoints* points) {
    std::vector<plane::point> flat;
    for (const vec3f& p : vtk::range::points(points)) flat.push_back({p.x, p.y});
    return flat;
}

}  // namespace ml::holes
