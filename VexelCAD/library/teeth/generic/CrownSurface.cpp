/*
 * Describes a crown by a function that is negative inside and positive outside. operator() joins
 * the sides from Body with the biting surface from Top or FrontTop by a smooth maximum, and a
 * pontic's underside likewise, so that the crown is what lies inside all of them. Top has to run
 * before Body, because it finds the valleys that Body carries over the edge. Project, Cast and
 * Neck search numerically for where these functions become zero.
 */
#include "VexelCAD/library/teeth/generic/CrownSurface.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace generic_teeth {
namespace {

using ml::vec3d;

double Square(double a) {
    return a * a;
}
double Mix(double a, double b, double t) {
    return a + (b - a) * t;
}
// With `low` above `high` it falls instead: Step(3.6, 2.6, x) is 1 up to 2.6 and 0 from 3.6 on.
// The two must differ.
double Step(double low, double high, double x) {
    const double t = std::clamp((x - low) / (high - low), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}
// Equal values are raised by a quarter of the radius, .225 for .9; values a radius or more apart
// give the plain maximum.
double SmoothMax(double a, double b, double radius) {
    const double h = std::max(radius - std::abs(a - b), 0.0) / radius;
    return std::max(a, b) + h * h * radius / 4;
}
/// An absolute value with a round tip.
double Round(double a, double radius) {
    // Taking off the radius keeps 0 at 0: .3 with a radius of .4 gives .5 - .4 = .1.
    return std::sqrt(a * a + radius * radius) - radius;
}
double Bell(double a) {
    return std::exp(-a * a);
}

/// A smooth curve through the values of an outline; t from 0 to 1.
double At(const CrownForm::Outline& o, double t) {
    constexpr int last = std::tuple_size_v<CrownForm::Outline> - 1;
    const double u = std::clamp(t, 0.0, 1.0) * last;
    const int i = std::min(static_cast<int>(u), last - 1);
    const double f = u - i, b = o[i], c = o[i + 1];
    // At either end the missing neighbour is extrapolated in a straight line. The curve gives b at
    // f = 0 and c at f = 1, so it passes through the outline's values.
    const double a = i > 0 ? o[i - 1] : 2 * b - c, d = i + 2 <= last ? o[i + 2] : 2 * c - b;
    return b + f * ((c - a) / 2 + f * (a - 2.5 * b + 2 * c - d / 2 + f * ((d - a) / 2 + 1.5 * (b - c))));
}

}  // namespace

double CrownSurface::NeckHeight(double x) const {
    return m.scallop * (std::min(Square(x / (m.width / 2)), 1.0) - .2);
}

/// The sides. `valley` is 1 in the grooves between cusps, which run out over the edge.
double CrownSurface::Body(const vec3d& q, double valley) const {
    const double t = q.z / m.height, halfWidth = m.width / 2, halfDepth = m.depth / 2;
    const double distal = At(m.distal, t) * halfWidth, mesial = At(m.mesial, t) * halfWidth;
    const double outer = At(m.outer, t) * halfDepth, inner = At(m.inner, t) * halfDepth;
    // With 5 towards the cheek and 4 towards the tongue, the middle moves to .5 and half becomes
    // 4.5, which again reaches from 5 to -4.
    const double middle = (outer - inner) / 2, half = (outer + inner) / 2;
    const double y = q.y - middle;
    const double x = q.x + m.skew * q.y * Step(0, .3, t);
    const double u = x / (x > 0 ? distal : mesial), v = y / half;

    const double uu = u * u, vv = v * v, round = std::sqrt(uu + vv);
    // The axis has no direction outwards, and the divisions below would be by zero.
    if (round < 1e-6) return -std::min(half, halfWidth);
    const double hard = std::sqrt(std::sqrt(uu * uu + vv * vv)), cube = hard * hard * hard;
    const double square = m.square * Step(-.1, .45, t);
    const double k = Mix(round, hard, square);
    const double gx = Mix(u / round, u * uu / cube, square) / halfWidth;
    const double gy = Mix(v / round, v * vv / cube, square) / half;
    // Dividing by the gradient's length turns a ratio into about a distance: 10 % outside a half
    // width of 5 gives .1 / .2 = .5.
    double d = (k - 1) / std::sqrt(gx * gx + gy * gy);

    d += .22 * valley * Step(.45, .85, t);
    // Grooves fade out towards the middle, so that d doesn't jump where y changes its sign.
    for (const CrownForm::Groove& groove : m.grooves)
        if (groove.outer == (y > 0))
            d += groove.depth * Bell((q.x / halfWidth - groove.x) / groove.width) *
                 Step(groove.low, groove.low + .4, t) * Step(.1, .6, std::abs(v));
    return m.cusps.empty() || m.hollow > 0 ? d + FrontRelief(q, t, middle) : d;
}

/// The fossa behind the edge, between two rims, and a canine's ridges.
double CrownSurface::FrontRelief(const vec3d& q, double t, double middle) const {
    const double u = q.x / (m.width / 2);
    // 1 on the tongue's side and 0 on the cheek's, so the fossa is cut behind and the ridge stands
    // out in front.
    const double behind = Step(.3, -.6, q.y - middle);
    const double fossa = std::exp(-Square(Square(u / .66))) * Bell((t - .66) / .24);
    const double spine = m.ridge > 0 ? .6 * Bell(u / .2) : 0;
    double d = m.hollow * fossa * (1 - spine) * behind;
    d -= m.ridge * Bell(u / .35) * Step(.15, .5, t) * (1 - behind);
    return d;
}

double CrownSurface::FrontTop(double x) const {
    const double u = x / (m.width / 2);
    const double corner = u > 0 ? m.distalCorner : m.mesialCorner;
    // The cosine leaves three faint bumps, at the middle and at 2/3 to either side, with dips of
    // .1 at 1/3.
    return m.height - corner * std::pow(std::abs(u), 3.5) - .05 * (1 - std::cos(u * 2 * std::numbers::pi * 1.5));
}

double CrownSurface::Top(double x, double y, double& valley) const {
    // Nothing in a mouth is straight.
    const double bent = x + .16 * std::sin(1.15 * y + 1.1) + .05 * std::sin(2.9 * y);
    // This still needs the x from before the bending, which is why `bent` is kept apart until both
    // are done.
    y += .15 * std::sin(1.05 * x + .6) + .05 * std::sin(2.7 * x + 1);
    x = bent;
    const double halfWidth = m.width / 2, halfDepth = m.depth / 2;
    double first = -1e3, second = -1e3, top = -1e3;
    for (const CrownForm::Cusp& cusp : m.cusps) {
        const double c = std::cos(cusp.turn * std::numbers::pi / 180), s = std::sin(cusp.turn * std::numbers::pi / 180);
        const double dx = x - cusp.x * halfWidth, dy = y - cusp.y * halfDepth;
        const double u = c * dx + s * dy, v = c * dy - s * dx;
        const bool inwards = v * cusp.y < 0;
        // Round towards the next cusp of the row, which makes the valley between them sharp; straight towards the rims.
        const bool next = std::ranges::any_of(
            m.cusps, [&](const CrownForm::Cusp& other) { return other.y * cusp.y > 0 && (other.x - cusp.x) * u > 0; });
        const double across = next ? .4 * Round(u, .4) + .6 * u * u / 2.2 : .9 * Round(u, .6);
        double h = m.height - cusp.drop - cusp.along * across - (inwards ? cusp.inner : cusp.outer) * Round(v, .5);
        if (inwards) {
            const double length = std::abs(v);
            h -= .12 * Bell((std::abs(u) - .4 - .25 * length) / .26) * Step(.7, 2.2, length) * Step(3.6, 2.6, length);
        }
        top = top < -100 ? h : SmoothMax(top, h, .22);
        // Must come before `first` is updated. Heights of 6, 7 and 6.5 leave 7 as first and 6.5 as
        // second.
        second = std::max(second, std::min(first, h));
        first = std::max(first, h);
    }
    // 1 where the two highest cusps are level, .37 where they are .32 apart, and 0 with a single
    // cusp.
    valley = Bell((first - second) / .32);
    for (const CrownForm::Rim& rim : m.rims) {
        const double h = m.height - rim.drop - rim.across * Round(x - rim.x * halfWidth, .35) -
                         rim.along * Round(y - rim.y * halfDepth, .8);
        // The valley ends where a rim rises .1 above the highest cusp, and is left whole where the
        // rim stays .5 below it.
        valley *= Step(.1, -.5, h - first);
        top = SmoothMax(top, h, .7);
    }
    return top - .22 * valley;
}

double CrownSurface::operator()(const vec3d& q) const {
    double valley = 0, over;
    const bool front = m.hollow > 0;
    if (m.cusps.empty())
        over = q.z - FrontTop(q.x);
    else
        over = (q.z - Top(q.x, q.y, valley)) * .85;
    double d = Body(q, front ? 0 : valley);
    d = SmoothMax(d, over, front ? .45 : .9);
    if (!m_pontic) return d;
    // Bulges towards the gum.
    const double below = -.8 + 1.6 * (Square(q.x / (m.width / 2)) + Square(q.y / (m.depth / 2))) - q.z;
    return SmoothMax(d, below * .8, 1.2);
}

vec3d CrownSurface::Project(vec3d q) const {
    for (int n = 0; n < 5; ++n) {
        constexpr double e = 1e-4;
        const double d = (*this)(q);
        if (std::abs(d) < 2e-5) break;
        const vec3d g{((*this)({q.x + e, q.y, q.z}) - d) / e, ((*this)({q.x, q.y + e, q.z}) - d) / e,
                      ((*this)({q.x, q.y, q.z + e}) - d) / e};
        // A Newton step along the gradient. The floor of .05 and the limit of .5 keep it short
        // where the function is nearly flat.
        const vec3d step = g * (d / std::max(ml::length2(g), .05));
        q -= step * std::min(1.0, .5 / std::max(ml::length(step), 1e-9));
    }
    return q;
}

vec3d CrownSurface::Middle() const {
    const double t = .35;
    return {0, (At(m.outer, t) - At(m.inner, t)) * m.depth / 4, t * m.height};
}

vec3d CrownSurface::Cast(const vec3d& direction) const {
    const vec3d from = Middle();
    double inside = 0, outside = m.height + m.depth;
    // Walks outwards in steps of .2 to the first change of sign, which the halving below then
    // narrows down. `direction` must have length 1. If the sign doesn't change, the result lies
    // near the outer limit.
    for (double r = .2; r < outside; r += .2) {
        if ((*this)(from + direction * r) > 0)
            outside = r;
        else
            inside = r;
    }
    for (int n = 0; n < 20; ++n) {
        const double r = (inside + outside) / 2;
        ((*this)(from + direction * r) < 0 ? inside : outside) = r;
    }
    return from + direction * inside;
}

vec3d CrownSurface::Neck(double cosine, double sine) const {
    const double middle = Middle().y;
    double inside = 0, outside = std::max(m.width, m.depth);
    // The height follows x, so each trial already lies at the neck's height. Only the sides matter
    // here, hence Body alone and no valley.
    auto at = [&](double r) { return vec3d{r * cosine, middle * .3 + r * sine, NeckHeight(r * cosine)}; };
    for (int n = 0; n < 30; ++n) {
        const double r = (inside + outside) / 2;
        (Body(at(r), 0) < 0 ? inside : outside) = r;
    }
    return at(inside);
}

}  // namespace generic_teeth
