#include "VexelCAD/library/dies/SupportPin.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/models/OrientedBox.h"

using ml::vec3d;
using ml::vec3f;

std::vector<SupportPin> PlaceSupportPins(xPolyData* lower, xPolyData* upper, float radius) {
    constexpr double Clear = 1;
    ml::box3f box;
    for (xPolyData* const jaw : {lower, upper})
        for (const vec3f& p : jaw->Points()) box.add(p);
    const vec3d centre((box.min + box.max) * 0.5f);
    const double height = (lower->GetBounds()[5] + upper->GetBounds()[4]) / 2;
    std::vector<SupportPin> pins;
    for (const vec3d& side : {vec3d(0.77, -0.64, 0), vec3d(-0.77, -0.64, 0), vec3d(1, 0.3, 0), vec3d(-1, 0.3, 0)}) {
        const vec3d out = normalized(side);
        double reach = 0;
        for (xPolyData* const jaw : {lower, upper})
            for (const vec3f& p : jaw->Points()) {
                const vec3d way = vec3d(p) - centre;
                if (std::abs(way.x * out.y - way.y * out.x) < radius + Clear) reach = std::max(reach, dot(way, out));
            }
        vec3d middle = centre + out * (reach + Clear + radius);
        middle.z = height;
        pins.push_back({vec3f(middle), vec3f(-out), radius});
    }
    return pins;
}

Result<xPolyDataPtr> MakeSupportPin(const SupportPin& pin, xPolyData* model, bool isUpper, Job& job) {
    constexpr double AboveBottom = 5, Ledge = 3, IntoWall = 1.5;
    constexpr double Peg = 2, Clearance = 0.1, Narrower = 0.5;
    // The bottom may lie aslant, so only its part beside the pin counts.
    constexpr double Beside = 15;
    const double side = isUpper ? 1 : -1;
    double bottom = std::numeric_limits<double>::lowest();
    for (const vec3f& p : model->Points())
        if (std::hypot(p.x - pin.middle.x, p.y - pin.middle.y) < pin.radius + Beside)
            bottom = std::max(bottom, side * p.z);
    const double level = side * (bottom - AboveBottom);
    const vec3d up(0, 0, 1), inward(pin.inward), middle(pin.middle), from(middle.x, middle.y, level);
    const auto wall = model->polygon_tree()->first_hit({from, inward});
    if (!wall || wall.t > Beside) return Fail(Failure::Kind::BadInput, "it doesn't reach the model.");

    const double radius = pin.radius, end = level - middle.z + (isUpper ? Ledge / 2 : -Ledge / 2);
    const abutments::Frame frame{pin.middle, vec3f(up)};
    const std::vector<std::array<double, 2>> upper{
        {radius - 2 * Narrower, -Peg}, {radius - Narrower, 0}, {radius, 0}, {radius, end}},
        lower{{radius, end},
              {radius, 0},
              {radius - Narrower + Clearance, 0},
              {radius - 2 * Narrower + Clearance, -Peg - Clearance}};
    const std::array<vec3d, 3> axes{inward, cross(up, inward), up};
    const vec3d at(dot(from, axes[0]), dot(from, axes[1]), level);
    const xPolyDataPtr ledge = MakeBoxes(
        {{at - vec3d(0, 0.9 * radius, Ledge / 2), at + vec3d(wall.t + IntoWall, 0.9 * radius, Ledge / 2)}}, axes);
    return SolidChain(MakeRoundBody(frame, isUpper ? upper : lower), 1, job).Unite("Support Pin", ledge.get()).Take();
}
