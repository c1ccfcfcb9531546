/*
 * Works out where the condyles of the lower jaw get to in a movement and turns that into a pose.
 * FindCondylarPath samples the guide surfaces into paths, with heights counted from rest; Move
 * reads them through OnPath, applies the guides' angles and gives both condyles; Excursion::At
 * makes the pose for an opening. CloseJaw stands apart and searches for the opening at which the
 * caller's test stops colliding. x runs from the left condyle to the right, y ahead and z up.
 */
#include "VexelCAD/library/articulator/Excursion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace articulator {

using ml::vec3d;
using ml::vec3f;
using teeth::Rotation;
using teeth::ToothPose;

namespace {

constexpr vec3d Sideways(1, 0, 0), Ahead(0, 1, 0), Up(0, 0, 1);

/// How far a ball that is pushed that way gets, until it touches the surface; 0 when it doesn't within `Most`.
double FindContact(xPolyData* surface, const vec3d& ball, double radius, const vec3d& push) {
    // Starts 5 mm back against the push, so the way may come out negative, and gives 0 if the ball
    // touches even there. After the first step of 0.5 that touches, nine halvings narrow the gap
    // to under 0.001, and the end still free is returned.
    constexpr double Most = 5, Step = 0.5, Exact = 0.001;  // thinner guides than the ball is thick aren't jumped over
    const auto tree = surface->polygon_tree();
    const auto touches = [&](double way) {
        return bool(tree->closest(vec3f(ball + push * way), static_cast<float>(radius * radius)));
    };
    double free = -Most, held = free;
    if (touches(free)) return 0;
    while (!touches(held)) {
        free = held;
        if ((held += Step) > Most) return 0;
    }
    while (held - free > Exact) {
        const double middle = (free + held) / 2;
        (touches(middle) ? held : free) = middle;
    }
    return free;
}

vec3d OnPath(const std::vector<vec3d>& path, double amount) {
    if (path.empty()) return Ahead * amount;
    // Amounts below 0 or beyond the end stay at the first or last place. With steps of 0.05, 0.12
    // gives 2.4, four tenths of the way from place 2 to place 3.
    const double at = std::clamp(amount / CondylarPath::Step, 0., static_cast<double>(path.size() - 1));
    const auto before = static_cast<std::size_t>(at), after = std::min(before + 1, path.size() - 1);
    return path[before] + (path[after] - path[before]) * (at - static_cast<double>(before));
}

}  // namespace

CondylarPath FindCondylarPath(xPolyData* roof, xPolyData* wall, const vec3d& condyle) {
    constexpr double Least = 1, Most = 5;  // radius
    CondylarPath path;
    if (!roof || !roof->HasPointsPolys()) return path;
    const auto nearest = roof->polygon_tree()->closest(vec3f(condyle));
    const double radius = std::clamp<double>(std::sqrt(nearest.distance2), Least, Most);
    const double rest = FindContact(roof, condyle, radius, Up);
    const vec3d middle = condyle.x < 0 ? Sideways : -Sideways;
    for (int i = 0; i * CondylarPath::Step <= CondylarPath::Longest; ++i) {
        const vec3d ahead = Ahead * (i * CondylarPath::Step);
        path.straight.push_back(ahead + Up * (FindContact(roof, condyle + ahead, radius, Up) - rest));
        // The first place gets no way aside, so the path starts at rest. The height is sought only
        // after the move aside, as the roof may differ there.
        const vec3d aside = ahead + (wall && i ? middle * FindContact(wall, condyle + ahead, radius, middle) : vec3d());
        path.sideways.push_back(aside + Up * (FindContact(roof, condyle + aside, radius, Up) - rest));
    }
    return path;
}

ToothPose Excursion::At(double opening) const {
    const vec3d middle = (left + right) * 0.5, axis = normalized(right - left), across = cross(Sideways, axis);
    const double degrees = std::atan2(length(across), dot(Sideways, axis)) * 180 / std::numbers::pi;
    // When the condyles lie along x the cross product is zero and gives no axis to turn about.
    const ToothPose turned = length(across) > 0 ? Rotation(across, degrees, {}) : ToothPose();
    return Rotation(axis, -opening, middle) * turned.Moved(middle);
}

Excursion Move(const Joints& joints, TMovementMode mode, double amount) {
    const std::array rest{Sideways * (-joints.width / 2), Sideways * (joints.width / 2)};
    const auto inclined = [&](int side, const vec3d& way) {
        return Rotation(Sideways, -joints.guides[side].inclination, {})(way);
    };
    if (mode == TMovementMode::Protrusion || mode == TMovementMode::Retrusion) {
        std::array<vec3d, 2> at;
        for (const int side : {0, 1})
            at[side] = rest[side] + inclined(side, mode == TMovementMode::Retrusion
                                                       ? Ahead * -amount
                                                       : OnPath(joints.guides[side].path.straight, amount));
        return {at[0], at[1]};
    }
    // The condyle of the side to which the jaw moves only turns, and gives way along the line between both.
    const int stays = mode == TMovementMode::LaterotrusionLeft ? 0 : 1, travels = 1 - stays;
    const CondylarGuide& guide = joints.guides[travels];
    const vec3d outwards = stays == 0 ? -Sideways : Sideways;
    // With a side shift of 0.5, amounts from -0.5 to 0 move both condyles by 0 to 0.5 mm; beyond
    // that the shift stays whole.
    const vec3d shift = outwards * (std::min(amount, 0.) + guide.sideShift);
    std::array at{rest[0] + shift, rest[1] + shift};
    if (amount > 0) {
        const auto turned = [&](const vec3d& way) {
            return Rotation(Up, stays == 0 ? guide.bennettAngle : -guide.bennettAngle, {})(way);
        };
        const vec3d way = OnPath(guide.path.sideways, amount);
        at[travels] += joints.inclinesFirst ? turned(inclined(travels, way)) : inclined(travels, turned(way));
        // Puts the other condyle back at the full width, as the travelling one has changed the
        // distance between them.
        at[stays] = at[travels] + normalized(at[stays] - at[travels]) * joints.width;
    }
    return {at[0], at[1]};
}

double CloseJaw(const std::function<bool(double)>& collides, double near) {
    constexpr double Exact = 0.01, Step = 2.5, Most = 27.5, Close = 0.3;
    double shut = near - Close, open = near + Close;
    // The narrow range around `near` serves only if it collides at its lower end and not at its
    // upper; otherwise the search starts again from wider ends.
    if (!collides(shut) || collides(open)) {
        for (open = Step; open < Most && collides(open);) open += Step;
        shut = -open;
        if (!collides(shut)) return 0;
    }
    while (open - shut > Exact) {
        const double middle = (shut + open) / 2;
        (collides(middle) ? shut : open) = middle;
    }
    return open;
}

}  // namespace articulator
