#include "VexelCAD/library/remesh/shape_limits.h"

#include <algorithm>

namespace ml::csg {
namespace {

/// About the squared sine of the smallest angle, from the squares of the edges' lengths and of the doubled area.
double sharpness(double ab, double bc, double ca, double size) {
    const double longest = std::max({ab, bc, ca});
    return size / (longest * (ab + bc + ca - longest));
}

double square(double x) {
    return x * x;
}

// All lengths are compared squared: this runs several times for each triangle that a decimation takes away.
bool is_fit(const vec3f& old, const vec3f& place, const vec3f& b, const vec3f& c, const shape_limits& limits) {
    const vec3d before = area_vector(old, b, c), after = area_vector(place, b, c);
    const double size = length2(after), was = length2(before), along = dot(before, after);
    if (!(size > 0)) return !(was > 0);
    if (limits.normal >= 0 && was > 0 && !(along >= 0 && along * along >= square(limits.normal) * was * size))
        return false;
    const vec3d p(place), q(old), r(b), s(c);
    if (square(dot(after, q - p)) > square(limits.depth) * size) return false;
    const double pr = distance2(p, r), rs = distance2(r, s), sp = distance2(s, p);
    // As bad as before is no reason to refuse, or needles would never go.
    const double sharp = sharpness(pr, rs, sp, size);
    if (sharp < 1 - square(limits.angle) && was > 0 && sharp < sharpness(distance2(q, r), rs, distance2(s, q), was))
        return false;
    return std::max(pr, sp) <= square(limits.longest) && square(std::max({pr, rs, sp})) <= square(limits.aspect) * size;
}

}  // namespace

bool keeps_shape(const edit_mesh& mesh, int point, int other, const vec3f& place, const shape_limits& limits) {
    bool fit = true;
    mesh.around(point, [&](int corner) {
        const int b = mesh.target(corner), c = mesh.corners[edit_mesh::prev(corner)];
        if (fit && b != other && c != other)
            fit = is_fit(mesh.points[point], place, mesh.points[b], mesh.points[c], limits) &&
                  mesh.faces_out(area_vector(place, mesh.points[b], mesh.points[c]), other, b, c);
    });
    return fit;
}

}  // namespace ml::csg
