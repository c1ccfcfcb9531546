/*
 * Places pins beside a pair of jaw models and builds the half of a pin that belongs to one of
 * them. PlaceSupportPins puts each pin beyond the points that lie in its way from the middle, and
 * stores the direction back. MakeSupportPin finds the model's bottom at the pin, shoots a ray
 * inward to the wall and unites a round body with a ledge. The upper half has a peg and the lower
 * one its hole, so both halves need the same SupportPin to fit.
 */
#include "VexelCAD/library/dies/SupportPin.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/models/OrientedBox.h"

using ml::vec3d;
using ml::vec3f;

vec3d MiddleOfModels(xPolyData* lower, xPolyData* upper) {
    ml::box3f box;
    for (xPolyData* const jaw : {lower, upper})
        for (const vec3f& p : jaw->Points()) box.add(p);
    vec3d middle((box.min + box.max) * 0.5f);
    middle.z = (lower->GetBounds()[5] + upper->GetBounds()[4]) / 2;
    return middle;
}

SupportPin PlaceSupportPin(xPolyData* lower, xPolyData* upper, const vec3d& way, SupportPin like) {
    constexpr double Clear = 1;
    const vec3d centre = MiddleOfModels(lower, upper), flat(way.x, way.y, 0),
                out = length(flat) > 0 ? normalized(flat) : vec3d(0, -1, 0);
    // Only points in a strip as wide as the pin and its clearance count. With a radius of 3 and
    // the farthest point at 30 the pin stands at 30 + 1 + 3 = 34, and without points in the strip
    // at 4.
    double reach = 0;
    for (xPolyData* const jaw : {lower, upper})
        for (const vec3f& p : jaw->Points()) {
            const vec3d from = vec3d(p) - centre;
            if (std::abs(from.x * out.y - from.y * out.x) < like.radius + Clear)
                reach = std::max(reach, dot(vec3d(from.x, from.y, 0), out));
        }
    like.middle = vec3f(centre + out * (reach + Clear + like.radius));
    like.inward = vec3f(-out);
    return like;
}

std::vector<SupportPin> PlaceSupportPins(xPolyData* lower, xPolyData* upper, const SupportPin& like) {
    std::vector<SupportPin> pins;
    for (const vec3d& side : {vec3d(0.77, -0.64, 0), vec3d(-0.77, -0.64, 0), vec3d(1, 0.3, 0), vec3d(-1, 0.3, 0)})
        pins.push_back(PlaceSupportPin(lower, upper, side, like));
    return pins;
}

namespace {

/// How high the model's bottom lies under a round place, where it reaches farthest out of the jaw; `side` is 1 for an
/// upper jaw. A bottom may lie aslant.
double FindBottom(xPolyData* model, const vec3d& place, double radius, double side) {
    constexpr double Level = 0.8, Step = 0.02, Least = 50;
    const auto points = model->Points();
    struct Flat {
        vec3d normal;  ///< as long as its area
        double area = 0;
    };
    // Triangles are grouped by the tilt of their normal in steps of 0.02, so that an aslant bottom
    // can be found as well; a tilt of 0.1 has the key 5.
    std::map<std::array<long, 2>, Flat> sides;
    for (const auto& [a, b, c] : model->Triangles()) {
        const vec3d across = cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])) / 2.;
        const double area = length(across);
        if (area == 0 || side * across.z < Level * area) continue;
        Flat& flat = sides[{std::lround(across.x / area / Step), std::lround(across.y / area / Step)}];
        flat.normal += across;
        flat.area += area;
    }
    const auto largest = std::ranges::max_element(sides, {}, [](const auto& one) { return one.second.area; });
    double bottom = std::numeric_limits<double>::lowest();
    // Without a flat side of at least 50 in area the farthest point gives the height.
    if (largest == sides.end() || largest->second.area < Least) {
        for (const vec3f& p : points) bottom = std::max(bottom, side * p.z);
        return bottom;
    }
    const vec3d out = normalized(largest->second.normal);
    for (const vec3f& p : points) bottom = std::max(bottom, dot(vec3d(p), out));
    // Solves the plane for z at the place, then takes off what the slope costs over the radius: 3
    // for a normal of (0.6, 0, 0.8) and a radius of 4. `side` makes heights count outward for both
    // jaws.
    const double here = (bottom - out.x * place.x - out.y * place.y) / out.z;
    return side * here - radius * std::hypot(out.x, out.y) / std::abs(out.z);
}

}  // namespace

Result<xPolyDataPtr> MakeSupportPin(const SupportPin& pin, xPolyData* model, bool isUpper, Job& job) {
    constexpr double AboveBottom = 2, IntoWall = 1.5;
    constexpr double Shoulder = 0.5, Slope = 2;  // of the peg
    constexpr double Beside = 15;
    const double side = isUpper ? 1 : -1;
    const double bottom = FindBottom(model, vec3d(pin.middle), 2. * pin.radius, side);
    // The ledge's outer face lies 2 inside the bottom. For a lower jaw with `bottom` at 20 and a
    // ledge 6 high, the ledge's middle is at -15 and its face at -18, where the pin ends too.
    const double height = pin.ledgeHeight, level = side * (bottom - AboveBottom - height / 2);
    const vec3d up(0, 0, 1), inward(pin.inward), middle(pin.middle), from(middle.x, middle.y, level);
    const auto wall = model->polygon_tree()->first_hit({from, inward});
    if (!wall || wall.t > Beside) return Fail(Failure::Kind::BadInput, "it doesn't reach the model.");

    // The peg tapers from its shoulder to its end; its hole has room on all sides.
    const double radius = pin.radius, split = middle.z - pin.bulgeHeight, room = pin.coneOffset,
                 peg = std::max(1. + pin.bulgeOffset, 0.),
                 top = std::min(radius - Shoulder + pin.bulgeOffset, radius - 0.1), tip = top - peg / Slope,
                 end = level - split + side * height / 2;
    // With a radius of 3 and a bulge offset of 0 the peg is 1 long and tapers from a radius of 2.5
    // to 2. A lower half has to go on below the hole's floor, or the hole would break through.
    if (tip - room <= 0 || (isUpper ? end <= 0 : end >= -peg - room))
        return Fail(Failure::Kind::BadInput, "it has no room for its peg.");
    const abutments::Frame frame{vec3f(vec3d(middle.x, middle.y, split)), vec3f(up)};
    const double hole = std::min(top + room, radius - 0.05);
    std::vector<std::array<double, 2>> profile;
    if (isUpper)
        profile = {{radius, 0}, {radius, end}};
    else
        profile = {{radius, end}, {radius, 0}};
    if (peg > 0 && isUpper) profile.insert(profile.begin(), {{tip, -peg}, {top, 0}});
    // The profile turns inward and back down here, so the point with which MakeBody closes the
    // last level becomes the middle of the hole's floor.
    if (peg > 0 && !isUpper) profile.insert(profile.end(), {{hole, 0}, {hole - (peg + room) / Slope, -peg - room}});
    const std::array<vec3d, 3> axes{inward, cross(up, inward), up};
    // These are coordinates along the axes, which need `inward` to be level and of length 1, as
    // PlaceSupportPin makes it. The box runs from the pin's axis to 1.5 behind the wall's surface,
    // so that it overlaps both.
    const vec3d at(dot(from, axes[0]), dot(from, axes[1]), level);
    const xPolyDataPtr ledge = MakeBoxes(
        {{at - vec3d(0, 0.9 * radius, height / 2), at + vec3d(wall.t + IntoWall, 0.9 * radius, height / 2)}}, axes);
    return SolidChain(MakeRoundBody(frame, profile), 1, job).Unite("Support Pin", ledge.get()).Take();
}
