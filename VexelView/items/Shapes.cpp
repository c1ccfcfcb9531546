/*
 * Builds closed triangle meshes for the parametric parts of a plan. A shape adds rings of corners
 * to a RingBody in the order in which a finger would follow its outline: up the outside and, where
 * it is hollow, down the inside. Capped or Joined then lays walls between neighbouring rings and
 * closes the ends. Corners run counterclockwise seen from above, so walls between rising rings
 * face outwards and those between falling ones face the axis. Two rings at the same height make a
 * flat step.
 */
#include "VexelView/items/Shapes.h"

#include <algorithm>
#include <cmath>

using ml::vec3d;
using ml::vec3f;

void RingBody::Ring(const Corner& corner) {
    for (int i = 0; i < m_sides; ++i) m_points.emplace_back(corner(2 * M_PI * i / m_sides));
}

void RingBody::Circle(double radius, double z) {
    Ring([=](double a) { return vec3d(radius * std::cos(a), radius * std::sin(a), z); });
}

/// The walls between neighbouring rings.
void RingBody::Sides(std::vector<ml::triangle_ids>& triangles, int count) const {
    // Corner i of ring k has the index k * m_sides + i, so with 4 sides ring 1 holds 4 to 7. This
    // breaks if a ring gets another number of corners.
    const int rings = int(m_points.size()) / m_sides;
    for (int ring = 0; ring < count; ++ring) {
        // The remainder matters just for Joined, which asks for as many walls as there are rings:
        // its last wall leads from the last ring to ring 0.
        const long long low = (long long)(ring)*m_sides, high = (long long)((ring + 1) % rings) * m_sides;
        for (int i = 0; i < m_sides; ++i) {
            const int next = (i + 1) % m_sides;
            triangles.push_back({low + i, low + next, high + next});
            triangles.push_back({low + i, high + next, high + i});
        }
    }
}

ItemMeshPtr RingBody::Capped() const {
    const int rings = int(m_points.size()) / m_sides;
    std::vector<vec3f> points = m_points;
    std::vector<ml::triangle_ids> triangles;
    Sides(triangles, rings - 1);
    // Adds the mean of a ring's corners as a further point and returns its index. It works on the
    // copy, so the body itself stays unchanged.
    const auto centre = [&](int ring) {
        vec3d sum;
        for (int i = 0; i < m_sides; ++i) sum += vec3d(m_points[std::size_t(ring) * m_sides + i]);
        points.emplace_back(sum / double(m_sides));
        return (long long)(points.size()) - 1;
    };
    const long long bottom = centre(0), top = centre(rings - 1), last = (long long)(rings - 1) * m_sides;
    for (int i = 0; i < m_sides; ++i) {
        const int next = (i + 1) % m_sides;
        // The corners run the other way round than at the top, so that this cap faces down.
        triangles.push_back({bottom, next, i});
        triangles.push_back({top, last + i, last + next});
    }
    return std::make_shared<ItemMesh>(points, triangles);
}

ItemMeshPtr RingBody::Joined() const {
    std::vector<ml::triangle_ids> triangles;
    Sides(triangles, int(m_points.size()) / m_sides);
    return std::make_shared<ItemMesh>(m_points, triangles);
}

namespace {

/// Distance from the centre to the rim of a hexagon whose flats are `flat` away.
double Hexagon(double flat, double angle) {
    // The remainder lies within 30 degrees of the middle of a flat. There the distance is `flat`;
    // at a corner it is flat / cos(30°), about 1.155 times as much.
    return flat / std::cos(std::remainder(angle, M_PI / 3));
}

/// How far out the surface of a screw lies within one turn of the thread: a sharp crest, a rounded valley.
double Thread(double phase) {
    // Keeps the fraction, for negative phases too: -0.25 becomes 0.75. Phase 0.5 then gives 1,
    // 0.25 gives 0.65 and 0 gives 0.
    phase -= std::floor(phase);
    const double fromCrest = std::abs(phase - 0.5) * 2;
    return std::clamp((1 - fromCrest) * 1.6 - 0.15, 0., 1.);
}

}  // namespace

ItemMeshPtr shapes::Implant(double diameter, double length, double apex) {
    constexpr double Pitch = 0.8, Step = Pitch / 6;
    // The tip is held to the radius, so that a large `apex` can't make the screw widen downwards.
    const double radius = diameter / 2, tip = std::min(apex / 2, radius), low = -length / 2, high = length / 2;
    const double depth = std::min(0.35, 0.16 * radius), collar = std::min(1.6, length / 4);
    RingBody body(36);
    // Six rows for each turn of the thread, but at least 8: a length of 10 gives 75.
    const int rows = std::max(8, int(std::lround(length / Step)));
    for (int row = 0; row <= rows; ++row) {
        const double up = length * row / rows, below = length - up;
        // Straight in its upper half, tapering towards the tip, whose end is round.
        const double taper = std::min(1., up / (0.6 * length));
        // At the very tip the factor is about 0.28 and not 0, so the first ring keeps a width;
        // from 0.9 mm up it is 1.
        const double round = std::sqrt(std::max(0.08, 1 - std::pow(std::max(0., 1 - up / 0.9), 2)));
        const double outer = (tip + (radius - tip) * taper * (2 - taper)) * round;
        // The thread fades out over one pitch below the smooth collar, and towards the tip down to
        // a fifth of its depth.
        const double cut = depth * std::clamp((below - collar) / Pitch, 0., 1.) * std::clamp(up / 0.6, 0.2, 1.);
        body.Ring([=](double a) {
            // Once around, the angle shifts the phase by exactly 1, which makes the helix and lets
            // the last corner meet the first without a seam.
            const double r = outer - cut * (1 - Thread(up / Pitch - a / (2 * M_PI)));
            return vec3d(r * std::cos(a), r * std::sin(a), low + up);
        });
    }
    // The platform, and in it the socket for the abutment with the bore for its screw.
    const double socket = std::min(1.25, 0.62 * radius), bore = 0.6 * socket;
    // With 36 sides there is a corner every 10 degrees, so the hexagon's edges at 30, 90 and so on
    // are met exactly.
    const auto hexagon = [&](double z) {
        body.Ring([=](double a) {
            const double r = Hexagon(socket * 0.87, a);
            return vec3d(r * std::cos(a), r * std::sin(a), z);
        });
    };
    body.Circle(socket * 1.12, high);
    hexagon(high - 0.25);
    hexagon(high - std::min(2., length / 4));
    body.Circle(bore, high - std::min(2., length / 4));
    body.Circle(bore, high - std::min(3.5, length / 2.5));
    return body.Capped();
}

ItemMeshPtr shapes::Pin(double diameter, double length) {
    const double r = diameter / 2, low = -length / 2, high = length / 2, head = std::min(2., length / 5);
    RingBody body(32);
    body.Circle(0.15 * r, low);
    body.Circle(r, low + std::min(1.5 * diameter, length / 4));
    body.Circle(r, high - head);
    // Same height as the ring before, which gives the flat underside of the head.
    body.Circle(1.7 * r, high - head);
    body.Circle(1.7 * r, high - 0.2);
    body.Circle(1.5 * r, high);
    return body.Capped();
}

ItemMeshPtr shapes::Sleeve(double outer, double inner, double length, double lip, double hexagon) {
    RingBody body(60);
    // The bore is held to 98% of the outside, so that a wall remains: 5 outside and 5 inside give
    // a bore of 4.9. A lip longer than the sleeve counts as the whole length.
    const double r = outer / 2, bore = std::min(inner, outer * 0.98) / 2, neck = length - std::min(lip, length);
    body.Circle(r, 0);
    body.Circle(r, neck);
    if (lip > 0) {
        const double collar = hexagon != 0 ? std::abs(hexagon) / 2 : r * 1.15;  // negative: a round one
        const auto ring = [&](double z) {
            body.Ring([=](double a) {
                // A positive `hexagon` is measured across the corners: 7 puts them at 3.5 and the
                // flats at about 3.03.
                const double at = hexagon > 0 ? Hexagon(collar * std::cos(M_PI / 6), a) : collar;
                return vec3d(at * std::cos(a), at * std::sin(a), z);
            });
        };
        ring(neck);
        ring(length);
    }
    body.Circle(bore, length);
    body.Circle(bore, 0);
    return body.Joined();
}

ItemMeshPtr shapes::SafetyZone(double diameter, double length, double bodyLength, double margin) {
    RingBody body(48);
    const double r = diameter / 2 + margin, tip = -length / 2;
    // A narrow ring instead of a point, `margin` below the tip; nothing is added at the top.
    // Diameter 4, length 10 and margin 1.5 give a radius of 3.5 and a cone from -6.5 to -5.
    body.Circle(0.02 * r, tip - margin);
    body.Circle(r, tip);
    body.Circle(r, tip + bodyLength);
    return body.Capped();
}

ItemMeshPtr shapes::Ball(double diameter) {
    constexpr int rings = 12;
    RingBody body(24);
    // The poles are left out, as a ring there would have no width; the caps close the small gaps.
    for (int i = 1; i < rings; ++i) {
        const double angle = M_PI * i / rings;
        body.Circle(diameter / 2 * std::sin(angle), -diameter / 2 * std::cos(angle));
    }
    return body.Capped();
}

ItemMeshPtr shapes::Cylinder(double diameter, double bottom, double top, int sides) {
    RingBody body(sides);
    // `bottom` has to lie below `top`, or the walls would face inwards.
    body.Circle(diameter / 2, bottom);
    body.Circle(diameter / 2, top);
    return body.Capped();
}

ItemMeshPtr shapes::Tube(std::span<const vec3d> line, double radius) {
    std::vector<vec3d> way;
    for (const vec3d& p : line) {
        // Repeated points would leave no direction to normalize below.
        if (way.empty() || distance(way.back(), p) > 1e-6) way.push_back(p);
    }
    if (way.size() < 2) return nullptr;
    // The rings are carried along without turning about the line, so that the wall doesn't twist.
    vec3d side(1, 0, 0);
    RingBody body(18);
    for (std::size_t i = 0; i < way.size(); ++i) {
        // The direction runs from the previous point to the next, which halves the angle at even
        // bends; the ends use their one neighbour.
        const vec3d along = normalized(way[std::min(i + 1, way.size() - 1)] - way[i > 0 ? i - 1 : 0]);
        side = side - along * dot(side, along);
        // The carried side has vanished because it lay along the line, as at the start of a tube
        // along x. The helper axis is chosen well away from `along`, so the cross product can't
        // vanish too.
        if (length(side) < 1e-3) side = cross(along, std::abs(along.z) < 0.9 ? vec3d(0, 0, 1) : vec3d(0, 1, 0));
        side = normalized(side);
        const vec3d other = cross(along, side), centre = way[i];
        body.Ring([=](double a) { return centre + (side * std::cos(a) + other * std::sin(a)) * radius; });
    }
    return body.Capped();
}

ItemMeshPtr shapes::Abutment(double diameter, double height, double angle) {
    const double lean = std::tan(angle * M_PI / 180), r = diameter / 2, shoulder = std::min(1.5, height / 4);
    RingBody body(48);
    const auto ring = [&](double radius, double z) {
        // The lean starts at the shoulder, so the foot stays upright. At 15 degrees and height 8
        // the top moves by tan(15°) * 6.5, about 1.74.
        const double shift = lean * std::max(0., z - shoulder);
        body.Ring([=](double a) { return vec3d(shift + radius * std::cos(a), radius * std::sin(a), z); });
    };
    ring(0.72 * r, 0);
    ring(r, shoulder);
    ring(0.78 * r, shoulder + 0.05);
    ring(0.55 * r, height);
    ring(0.3 * r, height);
    // The bore ends at half height, where the top cap becomes its floor. It leans along, as its
    // shift comes from the same z.
    ring(0.3 * r, height / 2);
    return body.Capped();
}
