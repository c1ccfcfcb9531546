/*
 * Puts both meshes on a grid of whole numbers and answers on which side of a plane a point lies,
 * which way three points turn and which of two comes first. A question goes to plain doubles
 * first, with a bound on their error, and only when the result lies within that bound to 128-bit
 * or wide integers. Crossings are kept as definitions: space::exact rebuilds their coordinates as
 * fractions over a common w, made positive, and the sign tests rely on that. The bounds hold only
 * for corners on the grid and for nodes whose `at` lies within Off of the true point.
 */
#include "VexelCAD/library/boolean/space.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/wide.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::csg::exact {
namespace {

// Differences stay below 2^41 and a product of three below 2^123, so the six products of a
// determinant sum to less than 2^126.
constexpr int GridBits = 40;    // the largest coordinate: determinants of three differences then fit 128 bits
constexpr int FinestUnit = 30;  // as a power of two: a billionth of a millimetre

// Loses nothing, because grid coordinates and their differences are whole and far below 2^63.
// Products must be formed after this step, since a double has only 53 bits.
__int128 Whole(double value) {
    return static_cast<long long>(value);
}
int Sign(double value) {
    return value > 0 ? 1 : value < 0 ? -1 : 0;
}

/// Six times the volume between a plane's triangle and p.
__int128 Volume(const corners& f, const vec3d& p) {
    const vec3d a = f[1] - f[0], b = f[2] - f[0], c = p - f[0];
    return (Whole(a.y) * Whole(b.z) - Whole(a.z) * Whole(b.y)) * Whole(c.x) +
           (Whole(a.z) * Whole(b.x) - Whole(a.x) * Whole(b.z)) * Whole(c.y) +
           (Whole(a.x) * Whole(b.y) - Whole(a.y) * Whole(b.x)) * Whole(c.z);
}

// An empty mesh gives 0.
double Largest(const surface& mesh) {
    return alg::parallel_reduce(
        mesh.points.size(), 0.0,
        [&](long begin, long end, double most) {
            for (long i = begin; i < end; ++i) {
                const vec3d p = mesh.points[i];
                most = std::max({most, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
            }
            return most;
        },
        [](double a, double b) { return std::max(a, b); });
}

std::array<wide, 3> Normal(const corners& f) {
    const vec3d a = f[1] - f[0], b = f[2] - f[0];
    return {wide(Whole(a.y) * Whole(b.z) - Whole(a.z) * Whole(b.y)),
            wide(Whole(a.z) * Whole(b.x) - Whole(a.x) * Whole(b.z)),
            wide(Whole(a.x) * Whole(b.y) - Whole(a.y) * Whole(b.x))};
}

wide Dot(const std::array<wide, 3>& a, const std::array<wide, 3>& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
std::array<wide, 3> Cross(const std::array<wide, 3>& a, const std::array<wide, 3>& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
std::array<wide, 3> Wide(const vec3d& p) {
    return {wide(Whole(p.x)), wide(Whole(p.y)), wide(Whole(p.z))};
}

// Cramer's rule for n·x = d, m·x = e, l·x = k. The planes x = 1, y = 2, z = 3 with unit normals
// give w = 1 and (1, 2, 3). The sign of w depends on the order of the planes, and it is 0 when
// they don't meet in a single point; `at` is left to the caller.
exact_point Crossing(const corners& f, const corners& g, const corners& h) {
    const auto n = Normal(f), m = Normal(g), l = Normal(h);
    const wide d = Dot(n, Wide(f[0])), e = Dot(m, Wide(g[0])), k = Dot(l, Wide(h[0]));
    const auto ml_ = Cross(m, l), ln = Cross(l, n), nm = Cross(n, m);
    exact_point result{{}, {}, Dot(n, ml_)};
    for (int i = 0; i < 3; ++i) result.x[i] = d * ml_[i] + e * ln[i] + k * nm[i];
    return result;
}

/// The side of a point of which `p` is within Off, or 0 when that leaves it open.
int SideOfNear(const corners& f, const vec3d& p) {
    const vec3d a = f[1] - f[0], b = f[2] - f[0], c = p - f[0];
    const double yz = a.y * b.z, zy = a.z * b.y, zx = a.z * b.x, xz = a.x * b.z, xy = a.x * b.y, yx = a.y * b.x;
    const double value = (yz - zy) * c.x + (zx - xz) * c.y + (xy - yx) * c.z;
    const vec3d size(std::abs(yz) + std::abs(zy), std::abs(zx) + std::abs(xz), std::abs(xy) + std::abs(yx));
    // An error of Off on an axis shifts the value by at most that part of the normal times Off.
    // The terms with 1e-15 cover the rounding of the doubles themselves.
    const double doubt = size.x * (1e-15 * std::abs(c.x) + space::Off) + size.y * (1e-15 * std::abs(c.y) + space::Off) +
                         size.z * (1e-15 * std::abs(c.z) + space::Off);
    return std::abs(value) > doubt ? Sign(value) : 0;
}

// The distance is multiplied by w to avoid a division, which keeps its sign only because w is
// positive.
int ExactSide(const corners& f, const exact_point& p) {
    const auto n = Normal(f);
    return (Dot(n, p.x) - Dot(n, Wide(f[0])) * p.w).sign();
}

/// Whether p, q, r run counterclockwise when each is within Off, or 0 when that leaves it open.
int TurnOfNear(const view& v, const vec3d& p, const vec3d& q, const vec3d& r) {
    const vec3d a = q - p, b = r - p;
    const double left = a[v.u] * b[v.v], right = a[v.v] * b[v.u];
    const double sides = std::abs(a[v.u]) + std::abs(a[v.v]) + std::abs(b[v.u]) + std::abs(b[v.v]);
    // Each difference is off by up to 2 * Off, so both products together by up to 2 * Off * sides
    // + 8 * Off². With sides = 400 that is about 6.25: smaller results are left open.
    const double doubt = 2 * space::Off * (sides + 4 * space::Off) + 1e-15 * (std::abs(left) + std::abs(right));
    return std::abs(left - right) > doubt ? Sign(left - right) : 0;
}

}  // namespace

int side(const corners& f, const exact_point& p) {
    const int near = SideOfNear(f, p.at);
    return near != 0 ? near : ExactSide(f, p);
}

int turn(const view& v, const vec3d& p, const vec3d& q, const exact_point& r) {
    if (const int near = TurnOfNear(v, p, q, r.at)) return near;
    const vec3d a = q - p;
    // This is r - p multiplied by w. As p and q are grid points, only r needs wide numbers.
    const wide x = r.x[v.u] - wide(Whole(p[v.u])) * r.w, y = r.x[v.v] - wide(Whole(p[v.v])) * r.w;
    return (wide(Whole(a[v.u])) * y - wide(Whole(a[v.v])) * x).sign();
}

// For points on the grid. Their differences are exact in doubles, so the bound covers only the
// rounding of products and needs no Off. A value of 0 fails the strict test and is settled by
// whole numbers.
int side(const corners& f, const vec3d& p) {
    const vec3d a = f[1] - f[0], b = f[2] - f[0], c = p - f[0];
    const double yz = a.y * b.z, zy = a.z * b.y, zx = a.z * b.x, xz = a.x * b.z, xy = a.x * b.y, yx = a.y * b.x;
    const double value = (yz - zy) * c.x + (zx - xz) * c.y + (xy - yx) * c.z;
    const double size = (std::abs(yz) + std::abs(zy)) * std::abs(c.x) + (std::abs(zx) + std::abs(xz)) * std::abs(c.y) +
                        (std::abs(xy) + std::abs(yx)) * std::abs(c.z);
    if (std::abs(value) > 1e-15 * size) return Sign(value);
    const __int128 exact = Volume(f, p);
    return exact > 0 ? 1 : exact < 0 ? -1 : 0;
}

int turn(const view& v, const vec3d& p, const vec3d& q, const vec3d& r) {
    const vec3d a = q - p, b = r - p;
    const double left = a[v.u] * b[v.v], right = a[v.v] * b[v.u];
    if (std::abs(left - right) > 1e-15 * (std::abs(left) + std::abs(right))) return Sign(left - right);
    const __int128 exact = Whole(a[v.u]) * Whole(b[v.v]) - Whole(a[v.v]) * Whole(b[v.u]);
    return exact > 0 ? 1 : exact < 0 ? -1 : 0;
}

bool find_view(const corners& t, view& v) {
    const vec3d n = cross(t[1] - t[0], t[2] - t[0]);
    const vec3d size(std::abs(n.x), std::abs(n.y), std::abs(n.z));
    // Starts with the axis along which the triangle shows most area. The others are tried because
    // the choice is made in rounded numbers, while turn is exact; all three give 0 only for a
    // triangle without area.
    const int first = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    for (int i = 0; i < 3; ++i) {
        const int depth = (first + i) % 3;
        v = {(depth + 1) % 3, (depth + 2) % 3};
        const int sign = turn(v, t[0], t[1], t[2]);
        // Swapping the axes mirrors the picture. A triangle in a plane of constant z that looks
        // down gets u = 1, v = 0 and then runs counterclockwise.
        if (sign < 0) std::swap(v.u, v.v);
        if (sign != 0) return true;
    }
    return false;
}

space::space(const surface& first, const surface& second)
    : m_meshes{first, second},
      m_firstPoints(first.points.size()),
      m_firstTriangles(static_cast<int>(first.triangles.size())) {
    int bits = 0;
    const double largest = std::max(Largest(first), Largest(second));
    std::frexp(largest, &bits);
    // A power of two, so that scaling itself doesn't round. For a largest coordinate of 100, bits
    // is 7 and the scale is 2^30; for 5000, bits is 13 and the scale 2^27, which keeps coordinates
    // below 2^40.
    m_scale = std::ldexp(1.0, std::min(FinestUnit, GridBits - bits));
    // One grid unit covers rounding to the grid. Coordinates in double also lose digits when boxes
    // store them in single precision, hence the second term.
    m_slack = 1 / m_scale + (first.points.twice.empty() && second.points.twice.empty() ? 0 : largest * 0x1p-23);
}

corners space::plane(long long code) const {
    // Undoes plane_of: 22 is triangle 5 with remainder 2, which means edge 1. Remainder 0 is the
    // triangle's own plane.
    corners t = triangle(static_cast<int>(code / 4));
    const int edge = static_cast<int>(code % 4) - 1;
    if (edge < 0) return t;
    view v;
    find_view(t, v);
    vec3d beyond = t[edge];
    // A whole step along the depth axis stays on the grid and makes the plane appear as the edge's
    // line in the triangle's view. The triangle must have area, or there is no such view.
    beyond[v.depth()] += 0x1p20;
    return {t[edge], t[(edge + 1) % 3], beyond};
}

node space::at_corner(int vertex) const {
    return {corner(vertex), node::kind::corner, {vertex}};
}

node space::on_line(int from, int to, long long code) const {
    // The same edge and plane give the same digits, whichever triangle asks.
    if (from > to) std::swap(from, to);
    const vec3d start = corner(from), end = corner(to);
    const corners f = plane(code);
    // The volumes have opposite signs, so a - b isn't 0 and doesn't cancel. With a = 3 and b = -1
    // the point lies 3/4 of the way. Rounding them here shifts `at` by much less than Off, and
    // exact() computes them again in full.
    const double a = static_cast<double>(Volume(f, start)), b = static_cast<double>(Volume(f, end));
    return {start + (end - start) * (a / (a - b)), node::kind::on_line, {from, to, code}};
}

exact_point space::exact(const node& p) const {
    exact_point result;
    if (p.made == node::kind::corner) {
        result = {p.at, Wide(p.at), wide(1)};
    } else if (p.made == node::kind::on_line) {
        const vec3d from = corner(static_cast<int>(p.of[0])), to = corner(static_cast<int>(p.of[1]));
        const corners f = plane(p.of[2]);
        const __int128 a = Volume(f, from), b = Volume(f, to);
        // The same point as in on_line, start + step * a / (a - b), but with the division left in
        // w.
        result.w = wide(a) - wide(b);
        const auto start = Wide(from), step = Wide(to - from);
        for (int i = 0; i < 3; ++i) result.x[i] = start[i] * result.w + step[i] * wide(a);
    } else {
        result = Crossing(plane(p.of[0]), plane(p.of[1]), plane(p.of[2]));
    }
    // Happens, for instance, when an edge starts behind the plane: a = -1, b = 3 gives w = -4.
    // Turning all the signs leaves the point where it is.
    if (result.w.sign() < 0) {
        result.w = -result.w;
        for (wide& x : result.x) x = -x;
    }
    result.at = p.at;
    return result;
}

exact_point space::inside(const node& p, const node& q, const node& r) const {
    // Any positive weights do; these are equal but for a factor of two, so that slivers keep away from their ends.
    const std::array<exact_point, 3> ends{exact(p), exact(q), exact(r)};
    const int bits = std::max({ends[0].w.bits(), ends[1].w.bits(), ends[2].w.bits()});
    exact_point result;
    std::array<wide, 3> weights;
    for (int i = 0; i < 3; ++i) {
        // Brings the weights to the same number of bits: 5, 3 and 1 become 5, 6 and 4. No weight
        // is then twice another, so each corner's share lies between a fifth and a half.
        const int up = bits - ends[i].w.bits();
        weights[i] = ends[i].w << up;
        result.w = result.w + weights[i];
        for (int axis = 0; axis < 3; ++axis) result.x[axis] = result.x[axis] + (ends[i].x[axis] << up);
    }
    for (int i = 0; i < 3; ++i) result.at += ends[i].at * wide::ratio(weights[i], result.w);
    return result;
}

node space::on_planes(const std::array<long long, 3>& planes) const {
    node result{{}, node::kind::on_planes, planes};
    const exact_point found = exact(result);
    // Planes without a single common point have w = 0. Then `at` keeps its initial value and is no
    // position.
    if (found.w.sign() != 0)
        for (int i = 0; i < 3; ++i) result.at[i] = wide::ratio(found.x[i], found.w);
    return result;
}

int space::side(const corners& f, const node& p) const {
    // Corners are exact, so they take the test with the tighter bound and need no wide numbers.
    if (p.made == node::kind::corner) return exact::side(f, p.at);
    const int near = SideOfNear(f, p.at);
    return near != 0 ? near : ExactSide(f, exact(p));
}

int space::turn(const view& v, const node& p, const node& q, const node& r) const {
    if (const int near = TurnOfNear(v, p.at, q.at, r.at)) return near;
    if (p.made == node::kind::corner && q.made == node::kind::corner && r.made == node::kind::corner)
        return exact::turn(v, p.at, q.at, r.at);
    const exact_point x = exact(p), y = exact(q), z = exact(r);
    // The determinant of the three points written as (u, v, w). It is the turn multiplied by all
    // three w, which are positive, so the sign is the same.
    return (x.x[v.u] * (y.x[v.v] * z.w - z.x[v.v] * y.w) - x.x[v.v] * (y.x[v.u] * z.w - z.x[v.u] * y.w) +
            x.w * (y.x[v.u] * z.x[v.v] - z.x[v.u] * y.x[v.v]))
        .sign();
}

int space::compare(int axis, const node& p, const node& q) const {
    const double apart = p.at[axis] - q.at[axis];
    // Each point is off by at most Off, so a larger gap settles the order.
    if (std::abs(apart) > 2 * Off) return Sign(apart);
    const exact_point x = exact(p), y = exact(q);
    // Compares fractions crosswise: 7/2 against 10/3 gives 7 * 3 - 10 * 2 = 1, so the first is
    // greater.
    return (x.x[axis] * y.w - y.x[axis] * x.w).sign();
}

// Compares positions and not definitions, since different edges and planes can meet in one point.
// The quick test spares most distant pairs the wide numbers.
bool space::same(const node& p, const node& q) const {
    const vec3d apart = p.at - q.at;
    if (std::max({std::abs(apart.x), std::abs(apart.y), std::abs(apart.z)}) > 2 * Off) return false;
    return compare(0, p, q) == 0 && compare(1, p, q) == 0 && compare(2, p, q) == 0;
}

}  // namespace ml::csg::exact
