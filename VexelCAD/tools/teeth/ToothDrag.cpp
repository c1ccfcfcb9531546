/*
 * Turns the place of the hand into a change of pose, counted from where the tooth stood when the
 * drag began. To picks the calculation by kind: Shift gives places to subtract, Turn an angle and
 * Roll a free rotation, while the scaling kinds compare distances from the tooth. Only Roll keeps
 * state between calls, so it depends on the places that came before.
 */
#include "VexelCAD/tools/teeth/ToothDrag.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/ml/on_ball.h"

using ml::cross;
using ml::dot;
using ml::vec3d;
using teeth::ToothPose;

namespace {

constexpr double degrees = 180 / std::numbers::pi;
constexpr double least = .1, most = 10;  ///< nothing is scaled away

}  // namespace

// The order of the fields matters: m_radius needs m_neck, and m_last calls OnBall, which reads the
// directions, the centre and the radius.
ToothDrag::ToothDrag(Kind kind, Way way, const teeth::RowTooth& tooth, const Sight& sight, const vec3d& from)
    : m_kind(kind),
      m_way(way),
      m_look(ml::normalized(sight.look)),
      m_up(ml::normalized(sight.up)),
      m_right(cross(m_look, m_up)),
      m_from(from),
      m_centre(tooth.Centre()),
      m_neck(tooth.pose(tooth.hull->Farthest({0, 0, -1}))),
      m_axis(ml::normalized(tooth.pose.z)),
      m_radius(ml::distance(m_neck, tooth.pose(tooth.hull->Farthest({0, 0, 1}))) / 2),
      m_last(OnBall(from)) {}

ToothPose ToothDrag::To(const vec3d& place) {
    constexpr double nearest = 2;  // mm; a place in the very middle tells no scale
    // From 5 mm to 10 mm gives 1 + 5 / 5 = 2. From 0.5 mm to 1.5 mm gives 1 + 1 / 2 = 1.5 and not
    // 3, as the divisor is at least 2 mm.
    const auto grown = [&](double now, double before) {
        return std::clamp(1 + (now - before) / std::max(before, nearest), least, most);
    };
    const vec3d way = place - m_centre;
    const double factor = grown(ml::length(way), ml::distance(m_from, m_centre));
    switch (m_kind) {
        case Kind::Move:
            return ToothPose().Moved(Shift(place) - Shift(m_from));
        case Kind::Rotate:
            if (m_way == Way::Freely) return Roll(place);
            return m_way == Way::Vertical ? teeth::Rotation({0, 0, 1}, Turn(place, {0, 0, 1}), m_centre)
                                          : teeth::Rotation(m_right, Turn(place, m_right), m_centre);
        case Kind::Scale:
            return teeth::About({{factor, 0, 0}, {0, factor, 0}, {0, 0, factor}, {}}, m_centre);
        case Kind::Stretch: {
            const vec3d along = ml::normalized(way);
            // Only the part of v that lies along the drag is scaled; what is square to it stays.
            const auto stretch = [&](const vec3d& v) { return v + along * ((factor - 1) * dot(v, along)); };
            return teeth::About({stretch({1, 0, 0}), stretch({0, 1, 0}), stretch({0, 0, 1}), {}}, m_centre);
        }
        case Kind::Taper: {
            // Measured from the neck along the tooth's axis. The even scale below merely carries
            // this number to the caller.
            const double edge = grown(dot(place - m_neck, m_axis), dot(m_from - m_neck, m_axis));
            return teeth::About({{edge, 0, 0}, {0, edge, 0}, {0, 0, edge}, {}}, m_centre);
        }
    }
    return {};
}

/// Where the hand is, on the plane or the line that the tooth keeps to.
vec3d ToothDrag::Shift(const vec3d& place) const {
    constexpr double edgeOn = .2;
    const double rise = place.z - m_centre.z;
    // The hand moves in the plane that faces the user, where a vertical way looks shorter. With
    // look.z = 0.6, a rise of 0.64 mm stands for 0.64 / (1 - 0.36) = 1 mm.
    if (m_way == Way::Vertical) return {0, 0, rise / std::max(1 - m_look.z * m_look.z, edgeOn)};
    if (m_way == Way::Freely) return place;
    // Follows the line of sight to the height of the centre. In a nearly level view that point
    // would be far off, so the place is taken as it is.
    const vec3d flat = std::abs(m_look.z) > edgeOn ? place - m_look * (rise / m_look.z) : place;
    return {flat.x, flat.y, m_centre.z};
}

vec3d ToothDrag::OnBall(const vec3d& place) const {
    const vec3d way = (place - m_centre) / m_radius, on = ml::on_ball(dot(way, m_right), dot(way, m_up));
    return m_right * on.x + m_up * on.y + m_look * on.z;
}

ToothPose ToothDrag::Roll(const vec3d& place) {
    const vec3d now = OnBall(place), axis = cross(m_last, now);
    // Adds the small turn since the last call in front of those before. A hand that stood still
    // gives no axis and is skipped.
    if (ml::length(axis) > 1e-9)
        m_rolled = teeth::Rotation(axis, degrees * std::atan2(ml::length(axis), dot(m_last, now)), m_centre) * m_rolled;
    m_last = now;
    return m_rolled;
}

/// In degrees, as if the hand rolled the tooth about the axis.
double ToothDrag::Turn(const vec3d& place, const vec3d& axis) const {
    const vec3d across = cross(axis, m_look), from = m_from - m_centre, to = place - m_centre;
    constexpr double endOn = .3;
    // An axis that points at the viewer is turned by circling the centre; otherwise the way across
    // it counts, so with a radius of 5 mm, 5 mm are one radian, or about 57 degrees.
    if (ml::length(across) < endOn) return degrees * std::atan2(dot(cross(from, to), axis), dot(from, to));
    return -degrees * dot(to - from, ml::normalized(across)) / m_radius;
}
