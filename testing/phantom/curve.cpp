/*
 * Gives places in a plane as a distance along a curve and a distance out from it. The constructor
 * cuts the curve into points of equal spacing, then fills a table by calling `Nearest`, which in
 * turn uses `On`; so the points have to be complete before the table is begun. `At` only blends
 * table entries and never searches. One half of the curve is stored, and the other is its mirror
 * image in x.
 */
#include "testing/phantom/curve.h"

#include "testing/phantom/vec.h"

namespace phantom {
namespace {
constexpr double kStep = 0.2;
constexpr double kCell = 1;
// The table covers x from 0 to 89 and y from -30 to 109, row by row; negative x is read from the
// mirrored side.
constexpr int kWide = 90, kDeep = 140;
constexpr double kFront = -30;
}  // namespace

// Needs at least two points, as both ends are continued from their neighbours.
Curve::Curve(const std::vector<std::array<double, 2>>& through) {
    // Catmull-Rom through the given points, mirrored at the midline, then cut in equal steps.
    auto at = [&](int i) {
        if (i < 0) return std::array{-through[-i][0], through[-i][1]};
        const int last = static_cast<int>(through.size()) - 1;
        if (i <= last) return through[i];
        // Carries the end on straight: after (8, 4) and (10, 5) comes (12, 6).
        return std::array{2 * through[last][0] - through[last - 1][0], 2 * through[last][1] - through[last - 1][1]};
    };
    m_points = {through[0]};
    std::array<double, 2> before = through[0];
    double rest = kStep;
    for (int i = 0; i + 1 < static_cast<int>(through.size()); ++i) {
        for (int n = 1; n <= 400; ++n) {
            const double t = n / 400.0;
            std::array<double, 2> p;
            for (int c = 0; c < 2; ++c) p[c] = Spline(at(i - 1)[c], at(i)[c], at(i + 1)[c], at(i + 2)[c], t);
            rest -= Hypot(p[0] - before[0], p[1] - before[1]);
            // Adding to `rest` instead of resetting it keeps the overshoot from piling up: .03
            // left and a piece of .05 leave .18 to the next cut. A piece makes at most one cut, so
            // it has to be shorter than `kStep`.
            if (rest <= 0) {
                m_points.push_back(p);
                rest += kStep;
            }
            before = p;
        }
    }
    m_table.reserve(static_cast<std::size_t>(kWide) * kDeep);
    for (int j = 0; j < kDeep; ++j)
        for (int i = 0; i < kWide; ++i) m_table.push_back(Nearest(i * kCell, kFront + j * kCell));
}

Curve::Place Curve::Nearest(double x, double y) const {
    const int count = static_cast<int>(m_points.size()), stride = 20;
    int best = 0;
    double least = 1e18;
    auto look = [&](int i) {
        const double d = Square(m_points[i][0] - x) + Square(m_points[i][1] - y);
        if (d < least) least = d, best = i;
    };
    // Looks at every 20th point first, then at each one around the best of these.
    for (int i = 0; i < count; i += stride) look(i);
    for (int i = std::max(best - stride, 0), end = std::min(best + stride, count); i < end; ++i) look(i);

    // From the nearest corner to the foot on the smooth curve; past its end it goes on straight.
    double along = best * kStep;
    const double end = (count - 1) * kStep;
    for (int n = 0; n < 12; ++n) {
        const Spot s = On(along);
        const double past = std::max(along - end, 0.0);
        // Goes .6 of the remaining way each time. Past the end `On` stands still, so `past` is
        // taken off: for a point 10 beyond, `along` passes the end by 6, 8.4, 9.36 and so on
        // towards 10.
        along = std::max(along + .6 * ((x - s.x) * s.tx + (y - s.y) * s.ty - past), 0.0);
    }
    const Spot s = On(along);
    // Positive on the side of smaller y in front, where the tangent is (1, 0).
    return {along, (x - s.x) * s.ty - (y - s.y) * s.tx};
}

// Places outside the table take the values at its border. The limits leave room for a neighbour on
// each side.
Curve::Place Curve::At(double x, double y) const {
    // Quadratic splines: surfaces that are made from these coordinates have no facets.
    const double u = std::clamp(std::abs(x) / kCell, 0.0, kWide - 2.0),
                 v = std::clamp((y - kFront) / kCell, 1.0, kDeep - 2.0);
    const int i = static_cast<int>(u + .5), j = static_cast<int>(v + .5);
    // The weights add up to 1: .125, .75, .125 on a node, and 0, .5, .5 halfway to the next, where
    // the next node takes over with the same values.
    auto weights = [](double t) { return std::array{(.5 - t) * (.5 - t) / 2, .75 - t * t, (.5 + t) * (.5 + t) / 2}; };
    const std::array<double, 3> a = weights(u - i), b = weights(v - j);
    Place place{0, 0};
    for (int row = 0; row < 3; ++row) {
        const Place* p = &m_table[static_cast<std::size_t>(j + row - 1) * kWide];
        // At the midline, column -1 is read as column 1, its mirror image.
        const Place &l = p[std::abs(i - 1)], &m = p[i], &r = p[i + 1];
        place.along += b[row] * (a[0] * l.along + a[1] * m.along + a[2] * r.along);
        place.out += b[row] * (a[0] * l.out + a[1] * m.out + a[2] * r.out);
    }
    return place;
}

Curve::Spot Curve::On(double along) const {
    const int last = static_cast<int>(m_points.size()) - 1;
    // Stays just short of the last point, so that `i + 1` exists.
    const double t = std::clamp(along / kStep, 0.0, last - .001);
    const int i = static_cast<int>(t);
    const double f = t - i;
    // Tangents at the corners, from their neighbours; the curve is mirrored in front.
    auto tangent = [&](int n) {
        const auto &a = m_points[std::max(n - 1, 0)], &b = m_points[std::min(n + 1, last)];
        return n == 0 ? std::array{1.0, 0.0} : std::array{b[0] - a[0], b[1] - a[1]};
    };
    const std::array<double, 2> a = tangent(i), b = tangent(i + 1);
    const double la = Hypot(a[0], a[1]), lb = Hypot(b[0], b[1]);
    // Blending the tangents of both corners lets the direction turn gradually, though the position
    // runs straight between them.
    const double tx = Mix(a[0] / la, b[0] / lb, f), ty = Mix(a[1] / la, b[1] / lb, f), length = Hypot(tx, ty);
    return {Mix(m_points[i][0], m_points[i + 1][0], f), Mix(m_points[i][1], m_points[i + 1][1], f), tx / length,
            ty / length};
}

}  // namespace phantom
