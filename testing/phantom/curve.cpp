#include "testing/phantom/curve.h"

#include <algorithm>
#include <cmath>

namespace phantom {
namespace {
constexpr double kStep = 0.5;
constexpr double kCell = 1;
constexpr int kWide = 90, kDeep = 140;
constexpr double kFront = -30;
}  // namespace

Curve::Curve(const std::vector<std::array<double, 2>>& through) {
    // Catmull-Rom through the given points, mirrored at the midline, then cut in equal steps.
    auto at = [&](int i) {
        if (i < 0) return std::array{-through[-i][0], through[-i][1]};
        const int last = static_cast<int>(through.size()) - 1;
        if (i <= last) return through[i];
        return std::array{2 * through[last][0] - through[last - 1][0], 2 * through[last][1] - through[last - 1][1]};
    };
    m_points = {through[0]};
    std::array<double, 2> before = through[0];
    double rest = kStep;
    for (int i = 0; i + 1 < static_cast<int>(through.size()); ++i) {
        for (int n = 1; n <= 400; ++n) {
            const double t = n / 400.0;
            std::array<double, 2> p;
            for (int c = 0; c < 2; ++c) {
                const double a = at(i - 1)[c], b = at(i)[c], d = at(i + 1)[c], e = at(i + 2)[c];
                p[c] = b + 0.5 * t * (d - a + t * (2 * a - 5 * b + 4 * d - e + t * (3 * (b - d) + e - a)));
            }
            rest -= std::hypot(p[0] - before[0], p[1] - before[1]);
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
    auto distance = [&](int i) { return std::hypot(m_points[i][0] - x, m_points[i][1] - y); };
    const int count = static_cast<int>(m_points.size());
    int best = 0;
    for (int i = 0; i < count; i += 8)
        if (distance(i) < distance(best)) best = i;
    for (int i = std::max(best - 8, 0), end = std::min(best + 9, count); i < end; ++i)
        if (distance(i) < distance(best)) best = i;

    // On the better of the two pieces that meet there; the last one goes on for ever.
    Place place{0, 1e9};
    for (int i = std::max(best - 1, 0); i <= std::min(best, count - 2); ++i) {
        const double dx = m_points[i + 1][0] - m_points[i][0], dy = m_points[i + 1][1] - m_points[i][1];
        const double length = std::hypot(dx, dy), px = x - m_points[i][0], py = y - m_points[i][1];
        const double t = std::clamp((px * dx + py * dy) / (length * length), 0.0, i == count - 2 ? 1e3 : 1.0);
        const double out = std::hypot(px - t * dx, py - t * dy);
        if (out < std::abs(place.out)) place = {(i + t) * kStep, px * dy - py * dx >= 0 ? out : -out};
    }
    return place;
}

Curve::Place Curve::At(double x, double y) const {
    const double u = std::min(std::abs(x) / kCell, kWide - 1.001);
    const double v = std::clamp((y - kFront) / kCell, 0.0, kDeep - 1.001);
    const int i = static_cast<int>(u), j = static_cast<int>(v);
    const double a = u - i, b = v - j;
    const Place* p = &m_table[static_cast<std::size_t>(j) * kWide + i];
    auto mix = [&](double Place::*m) {
        return (1 - b) * ((1 - a) * p[0].*m + a * p[1].*m) + b * ((1 - a) * p[kWide].*m + a * p[kWide + 1].*m);
    };
    return {mix(&Place::along), mix(&Place::out)};
}

Curve::Spot Curve::On(double along) const {
    const double t = std::clamp(along / kStep, 0.0, m_points.size() - 1.001);
    const int i = static_cast<int>(t);
    const double dx = m_points[i + 1][0] - m_points[i][0], dy = m_points[i + 1][1] - m_points[i][1];
    const double length = std::hypot(dx, dy);
    return {m_points[i][0] + (t - i) * dx, m_points[i][1] + (t - i) * dy, dx / length, dy / length};
}

}  // namespace phantom
