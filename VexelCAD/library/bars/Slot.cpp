/*
 * Stacks rings of equal point count from the floor's rounded edge up to the rim, and closes them
 * with a point in the middle of the floor and one in the middle of the top. The round and the
 * cornered form share the same rings; they differ in where the corners' centres lie.
 */
#include "VexelCAD/library/bars/Slot.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/abutments/Rings.h"

namespace bars {

xPolyDataPtr MakeSlot(const TSlotParams& params, const ml::frame& place) {
    constexpr double Pi = std::numbers::pi, Thinnest = 0.05;
    constexpr int Around = 120, Steps = 8;
    const double half = std::max(Thinnest, params.Cylinder ? params.BaseDiameter : params.Width / 2.);
    const double deep = std::max(Thinnest, params.Cylinder ? params.BaseDiameter : params.Depth / 2.);
    const double height = std::max<double>(params.Height, 2 * Thinnest);
    const double angle = std::clamp<double>(params.Angle, 1, 90) * Pi / 180;
    // The least sizes above keep this upper limit over 0.01, which clamp needs.
    const double round = std::clamp<double>(params.BaseRoundness, 0.01, std::min({half, deep, height}) - 0.01);

    abutments::Rings rings;
    // Where its corners are turned about, how far around them, and how high.
    const auto add = [&](double x, double y, double radius, double z) {
        abutments::Ring& ring = rings.emplace_back();
        for (int i = 0; i < Around; ++i) {
            // The half step keeps cosine and sine away from zero, so each point clearly belongs to
            // one corner.
            const double turn = 2 * Pi * (i + 0.5) / Around;
            const double cos = std::cos(turn), sin = std::sin(turn);
            ring.push_back(place.Out({std::copysign(x, cos) + radius * cos, std::copysign(y, sin) + radius * sin, z}));
        }
    };
    // The edge of the floor is round up to where it is as steep as the wall.
    const double x = params.Cylinder ? 0 : half - round, y = params.Cylinder ? 0 : deep - round;
    const double inside = params.Cylinder ? half - round : 0;
    // A cornered slot leaves out step 0, where its radius is zero and 30 points would fall on each
    // corner.
    for (int i = params.Cylinder ? 0 : 1; i <= Steps; ++i) {
        const double turn = angle * i / Steps;
        add(x, y, inside + round * std::sin(turn), round * (1 - std::cos(turn)));
    }
    // With an angle of 60, a height of 5 and a rounding of 0.5 the wall starts at 0.25 and goes
    // out by 4.75 / tan 60 = 2.74.
    const double out = (height - round * (1 - std::cos(angle))) / std::tan(angle);
    if (params.Cylinder)
        add(0, 0, inside + round * std::sin(angle) + out, height);
    else
        add(x + out, y + out, round * std::sin(angle), height);
    const ml::vec3f below = place.Out({}), above = place.Out({0, 0, height});
    return abutments::MakeSurface(rings, &below, &above);
}

}  // namespace bars
