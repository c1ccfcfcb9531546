#include "VexelCAD/library/remesh/shape_limits.h"

#include <algorithm>
#include <cmath>

namespace ml::csg {
namespace {

/// About the squared sine of the smallest angle, from the edges' squared lengths and the doubled area.
double sharpness(double ab, double bc, double ca, double size) {
    const double longest = std::max({ab, bc, ca});
    return size * size / (longest * (ab + bc + ca - longest));
}

bool is_fit(const vec3f& old, const vec3f& place, const vec3f& b, const vec3f& c, const shape_limits& limits) {
    const vec3d before = area_vector(old, b, c), after = area_vector(place, b, c);
    const double size = length(after), was = length(before);
    if (!(size > 0)) return !(was > 0);
    if (was > 0 && !(dot(before, after) >= limits.normal * was * size)) return false;
    const vec3d p(place), q(old), r(b), s(c);
    if (std::abs(dot(after, q - p)) > limits.depth * size) return false;
    const double pr = distance2(p, r), rs = distance2(r, s), sp = distance2(s, p);
    // As bad as before is no reason to refuse, or needles would never go.
    const double sharp = sharpness(pr, rs, sp, size);
    if (sharp < 1 - limits.angle * limits.angle && was > 0 &&
        sharp < sharpness(distance2(q, r), rs, distance2(s, q), was))
        return false;
    return std::max(pr, sp) <= limits.longest * limits.longest && std::max({pr, rs, sp}) <= limits.aspect * size;
}

}  // namespace

bool keeps_shape(const edit_mesh& mesh, int point, int other, const vec3f& place, const shape_limits& limits) {
    bool fit = true;
    mesh.around(point, [&](int corner) {
        const int b = mesh.target(corner), c = mesh.corners[edit_mesh::prev(corner)];
        if (fit && b != other && c != other)
            fit = is_fit(mesh.points[point], place, mesh.points[b], mesh.points[c], limits);
    });
    return fit;
}

}  // namespace ml::csg
