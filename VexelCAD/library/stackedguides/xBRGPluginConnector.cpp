/*
 * Builds the four bodies of a dovetail joint from its sizes, in a frame of their own, and moves
 * them into place together. The body block and the plate come from the same rounded block, while
 * slot and rail come from the same outline, which is widened for the slot alone. The pin is turned
 * from an outline and cut out of the top here, but body, slot and pin stay separate, so whoever
 * uses the body has to cut the other two out of it. Make has to come first, as MoveTo changes the
 * points that it made.
 */
#include "VexelCAD/library/stackedguides/xBRGPluginConnector.h"

#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/stackedguides/GuideLevels.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Pi = std::numbers::pi;
constexpr double Over = 0.0005;  // faces that coincide leave no sound body
const ml::frame Own{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

/// The dovetail's outline, wider by `grow` all around.
std::vector<vec3f> Profile(const TBRGPluginConnectorParams& sizes, double grow) {
    // The outline is cut out of a triangle with equal sides. For the large size, 12 wide and 6
    // deep, the triangle is 10.39 high, and the rail is 5.07 wide at the outer face and 12 at the
    // back, which keeps it from being pulled outwards.
    const double height = sizes.DovetailWidth * std::sqrt(0.75), back = sizes.DovetailDepth + grow;
    const auto half = [&](double y) {
        // The flanks lean by 30 degrees, so a distance of `grow` square to them measures grow /
        // cos(30°) along x.
        return sizes.DovetailWidth / 2 * (height - sizes.DovetailDepth + y) / height + grow / std::sqrt(0.75);
    };
    const double front = grow > 0 ? -1 : 0;  // a slot is open there
    return {vec3f(vec3d(-half(front), front, 0)), vec3f(vec3d(half(front), front, 0)),
            vec3f(vec3d(half(back), back, 0)), vec3f(vec3d(-half(back), back, 0))};
}

/// Where two faces of a block meet, which look along a and b.
void RoundEdge(SolidChain& chain, const vec3d& place, const vec3d& a, const vec3d& b, double radius) {
    // What is subtracted is the corner outside a quarter circle: the arc goes from a to b, and the
    // outline returns around a square of twice the radius. a and b have to be square to each other
    // and of length 1.
    constexpr int Steps = 8;
    constexpr double Long = 100;
    // The centre lies one radius inside both faces, less a trace, so that the arc doesn't end
    // exactly in them.
    const ml::frame frame{place + (a + b) * (Over - radius), a, b, cross(a, b)};
    std::vector<vec3f> outline;
    for (int i = 0; i <= Steps; ++i) {
        const double turn = Pi / 2 * i / Steps;
        outline.push_back(frame.Out({radius * std::cos(turn), radius * std::sin(turn), 0}));
    }
    for (const auto& [x, y] : {std::pair(0., 2.), {2., 2.}, {2., 0.}})
        outline.push_back(frame.Out({radius * x, radius * y, 0}));
    chain.Subtract("Connector", stacked::MakePrism(outline, frame, -Long, Long).get());
}

/// A block behind the outer face, without sharp edges there. `end`: 1 or -1, to the side that is free.
Result<xPolyDataPtr> Block(const TBRGPluginConnectorParams& sizes, double inwards, double low, double high, double end,
                           Job& job) {
    // Four of the edges at the outer face and the free end are rounded along the sides, then the
    // one between those two faces. The edges at the other end stay sharp, where the guides part,
    // and so do those towards the jaw.
    const double side = sizes.DovetailWidth / 2 + sizes.BaseThickness, free = end > 0 ? high : low;
    const double back = sizes.DovetailDepth + sizes.BaseThickness + inwards, radius = sizes.CuttingRoundness;
    SolidChain chain(MakeBoxes({{{-side, 0, low}, {side, back, high}}}, {Own.x, Own.y, Own.z}), 5, job);
    const vec3d out = -Own.y, up = Own.z * end;
    for (const double x : {-1., 1.}) {
        RoundEdge(chain, {x * side, 0, 0}, Own.x * x, out, radius);
        RoundEdge(chain, {x * side, 0, free}, Own.x * x, up, radius);
    }
    RoundEdge(chain, {0, 0, free}, out, up, radius);
    return chain.Take();
}

/// From its foot in the jaw's direction to the head outside.
xPolyDataPtr MakePin(const TBRGPluginConnectorParams& sizes) {
    // The outline holds pairs of radius and height above the foot. In the large size the cone ends
    // at 8.2, the head begins at 8.45 and ends at 9.95.
    const double round = sizes.PinRoundness, through = sizes.DovetailDepth + sizes.PinDepth, neck = through + round;
    const double foot = sizes.PinStartDiameter / 2, end = sizes.PinEndDiameter / 2, head = sizes.PinHeadDiameter / 2;
    const double whole = neck + sizes.PinHeadLength;
    bars::Outline outline{{0, 0}, {foot - round, 0}};
    bars::AddArc(outline, {foot - round, round}, round, -Pi / 2, 0);
    outline.push_back({end, through});
    outline.push_back({end, neck});
    outline.push_back({head - round, neck});
    bars::AddArc(outline, {head - round, neck + round}, round, -Pi / 2, 0);
    outline.push_back({head, whole - round});
    bars::AddArc(outline, {head - round, whole - round}, round, 0, Pi / 2);
    outline.push_back({0, whole});
    // The foot lies `through` deep in the jaw and the axis leads outwards, so the cone ends right
    // at the outer face and the head stays outside. The pin crosses the rail at half its height.
    return bars::Revolve(outline, ml::frame::upright({0, through, -sizes.DovetailHeight / 2}, -Own.y));
}

}  // namespace

TBRGPluginConnectorParams::TBRGPluginConnectorParams(Size size) {
    constexpr float Factors[]{0.6f, 0.8f, 1, 1.2f}, LeastWall = 0.5f;
    // Pin, tolerance and roundness keep their size. The small rail is 3 high, which limits the pin
    // to 2 so that 0.5 remains above and below it; the medium one, 4 high, keeps the full 2.7.
    const float factor = Factors[size];
    for (float* const length : {&DovetailHeight, &DovetailWidth, &DovetailDepth, &BaseThickness}) *length *= factor;
    // Otherwise it would cut the rail of a small one in two.
    PinEndDiameter = std::min(PinEndDiameter, DovetailHeight - 2 * LeastWall);
}

Result<xBRGPluginConnector> xBRGPluginConnector::Make(const TBRGPluginConnectorParams& sizes, float inwards, Job& job) {
    constexpr double Open = 10;
    const std::string step = "Connector";
    const double gap = sizes.AssemblyTolerance, deep = sizes.DovetailHeight, wall = sizes.BaseThickness;
    xBRGPluginConnector made;
    made.Pin = MakePin(sizes);
    auto body = Block(sizes, inwards, -deep - wall, 0, -1, job);
    if (!body) return tl::unexpected(body.error());
    made.Body = std::move(*body);
    // The slot is deeper than the rail by the tolerance and goes on far above z = 0, so that the
    // rail can slide out upwards.
    made.Slot = stacked::MakePrism(Profile(sizes, gap), Own, -deep - gap, Open);
    // The plate begins one tolerance above the body, so the two don't touch when the guides are
    // stacked.
    const auto plate = Block(sizes, inwards, gap, wall, 1, job);
    if (!plate) return tl::unexpected(plate.error());
    // The rail goes up through the plate and ends just below its upper face, which gives the two a
    // real overlap to unite. The pin is taken out last, so that its way goes through whatever was
    // united.
    auto top = SolidChain(stacked::MakePrism(Profile(sizes, 0), Own, -deep, wall - Over), 2, job)
                   .Unite(step, plate->get())
                   .Subtract(step, made.Pin.get())
                   .KeepLargest(step)
                   .Take();
    if (!top) return tl::unexpected(top.error());
    made.Top = std::move(*top);
    return made;
}

// The points are changed in place, so a second call starts from where the first one left them.
void xBRGPluginConnector::MoveTo(const ml::frame& place) {
    for (const xPolyDataPtr* const part : {&Body, &Slot, &Top, &Pin}) {
        for (vec3f& p : (*part)->Points()) p = place.Out(vec3d(p));
        (*part)->PointsModified();
    }
}
