/*
 * Builds a closed triangle mesh by stitching rings of 48 points together. m_last holds the ring
 * where the surface currently ends: a start method sets it, Append joins the next ring to it and
 * replaces it, and Cut lays a helical surface between two level rings and leaves the upper one
 * there. So a start has to come first, and an end closes the body.
 */
#include "stllib/generator/Lathe.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace generic {

namespace {

double Angle(int side) {
    return 2 * M_PI * side / Lathe::kSides;
}

stllib::StlPoint Point(double radius, int side, double z) {
    return {static_cast<float>(radius * std::cos(Angle(side))), static_cast<float>(radius * std::sin(Angle(side))),
            static_cast<float>(z)};
}

}  // namespace

Lathe::Ring Lathe::MakeRing(const Radius& radius, double z) {
    Ring ring(kSides);
    for (int i = 0; i < kSides; ++i) ring[static_cast<std::size_t>(i)] = Point(radius(Angle(i)), i, z);
    return ring;
}

Lathe::Ring Lathe::Circle(double radius, double z) {
    return MakeRing([radius](double) { return radius; }, z);
}

/// Rings may touch, and threads run out, so some triangles have no area.
void Lathe::Add(const stllib::StlPoint& a, const stllib::StlPoint& b, const stllib::StlPoint& c) {
    if (a != b && b != c && c != a) triangles.push_back({a, b, c});
}

void Lathe::Append(Ring ring) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const std::size_t next = (i + 1) % ring.size();
        Add(m_last[i], m_last[next], ring[next]);
        Add(m_last[i], ring[next], ring[i]);
    }
    m_last = std::move(ring);
}

void Lathe::StartClosed(double radius, double z) {
    // A ring of radius 0 is 48 equal points on the axis, so half of the band's triangles drop out
    // in Add and the rest form the fan.
    m_last = Circle(0, z);
    To(radius, z);
}

void Lathe::EndClosed(double z) {
    To(0., z);
}

void Lathe::Cut(const Thread& thread) {
    // Across one turn: how far up, and how much of the thread's depth stands there.
    constexpr std::array<std::array<double, 2>, 5> kProfile = {{{0, 0}, {0.22, 0}, {0.5, 1}, {0.64, 1}, {0.82, 0.3}}};
    const auto point = [&](int step, std::size_t k) {
        // k may be 5, one past the profile: that is point 0 one turn further on, so neighbouring
        // turns share their edge.
        step += kSides * static_cast<int>(k / kProfile.size());
        const auto [up, stands] = kProfile[k % kProfile.size()];
        const double unlimited = thread.low + thread.pitch * (static_cast<double>(step) / kSides + up);
        // The clamp flattens what would run past either end, so the helix starts and finishes on a
        // level ring.
        const double z = std::clamp(unlimited, thread.low, thread.high);
        // The thread grows out of the core at its lower end; at the upper end its valley rises to the surface.
        const double grown = std::min(1., (z - thread.low) / thread.pitch);
        const double left = std::min(1., (thread.high - z) / thread.pitch);
        const double height = std::max(stands * grown, 1 - left);
        // Steps start at -96 and % keeps the sign, so -1 needs the added 48 to become side 47.
        const int side = ((step % kSides) + kSides) % kSides;
        double r = thread.core(z) + (thread.outer(z) - thread.core(z)) * height;
        if (thread.cut) r = thread.cut(r, Angle(side), z);
        return Point(r, side, z);
    };
    const int turns = static_cast<int>(std::ceil((thread.high - thread.low) / thread.pitch));
    Ring low(kSides), high(kSides);
    for (int i = 0; i < kSides; ++i) {
        low[static_cast<std::size_t>(i)] = point(i - 2 * kSides, 0);
        high[static_cast<std::size_t>(i)] = point(i + (turns + 1) * kSides, 0);
    }
    Append(low);
    for (int step = -kSides; step < turns * kSides; ++step)
        for (std::size_t k = 0; k < kProfile.size(); ++k) {
            Add(point(step, k), point(step + 1, k), point(step + 1, k + 1));
            Add(point(step, k), point(step + 1, k + 1), point(step, k + 1));
        }
    m_last = std::move(high);
}

Lathe::Radius Hexagon(double flat) {
    // The remainder lies within 30 degrees of a flat's middle, so the radius runs from `flat`
    // there to 1.155 times that at a corner.
    return [flat](double angle) { return flat / std::cos(std::remainder(angle, M_PI / 3)); };
}

}  // namespace generic
