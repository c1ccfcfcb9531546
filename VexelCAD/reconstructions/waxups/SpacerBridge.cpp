/*
 * Builds the round caps that stand over implants, and the margins that their crowns start from.
 * This takes two passes: the first finds each foot on the gum and lets new locators widen the
 * dimensions that all caps share, the second shapes the caps from the final dimensions and takes
 * their rims as margins. From then on the margin is the record of where a cap stands, as its foot
 * is worked out again from the middle of that line. New dimensions and a moved margin line both
 * end in the same rebuild.
 */
#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"

#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/CoverSeats.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

constexpr int Scanned = 12;  ///< the step that it begins with

constexpr float Room = 0.25f;  ///< around locators, in mm

/// It stands on its flange.
TSpacerParams ShapeOf(const SpacerBridgeDesign& design) {
    constexpr float Flange = 0.3f;
    // Both bottom radii are the same here. They differ only for a cap that ends on its locator,
    // which MakeSpacer sees to.
    return {.BottomOffset = Flange,
            .BottomExtRadii = design.spacerRadius,
            .BottomIntRadii = design.spacerRadius,
            .BottomExtension = Flange,
            .Height = design.spacerHeight,
            .TopRadii = design.spacerTop};
}

// 0 stands for a cap that ends on the gum, so FindFoot and SetMargin need no case of their own for
// it.
float LineHeight(const SpacerBridgeDesign& design, int tooth) {
    const auto known = design.lineHeights.find(tooth);
    return known == design.lineHeights.end() ? 0 : known->second;
}

/// One that ends on its locator is as wide there, and has room for what is above. `foot`: on the gum.
xPolyDataPtr MakeSpacer(const SpacerBridgeDesign& design, int tooth, abutments::Frame foot) {
    constexpr float Lowest = 0.5f;
    TSpacerParams shape = ShapeOf(design);
    const auto radius = design.lineRadii.find(tooth);
    xPolyData* const locator = design.Mesh(SpacerBridge::Locator, tooth);
    if (radius != design.lineRadii.end() && locator) {
        const float height = LineHeight(design, tooth);
        float wall = 0;
        // Only what rises above the line counts, as the cap covers nothing below it. A point 1.75
        // from the axis gives a wall of 2.
        for (const ml::vec3f& p : locator->Points())
            if (const ml::vec3d own = foot.In(p); own.z > height)
                wall = std::max(wall, static_cast<float>(std::hypot(own.x, own.y)) + Room);
        shape.TopRadii = wall;
        // Keeps the taper of the design: with a wall of 2 and the default radii of 2.75 and 2.25,
        // the bottom is 2.5 wide inside.
        shape.BottomIntRadii = wall + design.spacerRadius - design.spacerTop;  // the crown still has to come off
        shape.BottomExtRadii = std::max(shape.BottomIntRadii, radius->second);
        // The top stays where it was, because the foot goes up by what the height loses. With 4.4
        // in all and a line at 1 that leaves 3.4, and a line close to the top still leaves 0.5.
        shape.Height = std::max(Lowest, shape.Height - height);
        foot.origin += foot.z * static_cast<double>(height);
    }
    return bars::MakeCap(shape, foot);
}

/// Where a new spacer stands on the gum. The scan loses the scan body there, which the crown takes the place of.
Result<ml::vec3f> StandOnGum(SpacerBridgeDesign& design, const abutments::Seat& seat) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    const auto gum = abutments::FindMargin(scan, seat, design.spacerRadius, 0);
    if (!gum) return tl::unexpected(gum.error());
    auto open = abutments::OpenGum(scan, seat, *gum);
    if (!open) return tl::unexpected(open.error());
    design.Set(Roles::Model, 0, std::move(*open));
    // Measured from the platform to the highest point of the gum's line. As it starts at 0, the
    // foot never goes below the platform, even if the whole line does.
    float level = 0;
    for (const ml::vec3f& p : *gum) level = std::max(level, dot(p - seat.platform, seat.axis));
    return seat.platform + seat.axis * level;
}

/// Widens all for what stands in the implant.
void MakeRoom(SpacerBridgeDesign& design, xPolyData& locator, const abutments::Frame& foot) {
    for (const ml::vec3f& p : locator.Points()) {
        const ml::vec3d own = foot.In(p);
        if (own.z < 0) continue;  // in the gum
        const auto radius = static_cast<float>(std::hypot(own.x, own.y)) + Room;
        design.spacerRadius = std::max(design.spacerRadius, radius);
        design.spacerTop = std::max(design.spacerTop, radius);
        design.spacerHeight = std::max(design.spacerHeight, static_cast<float>(own.z) + Room);
    }
}

}  // namespace

Status SpacerBridge::MakeSpacers(CrownDesign& crowns, Job& job) {
    auto& design = static_cast<SpacerBridgeDesign&>(crowns);
    std::map<int, abutments::Frame> feet;
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        const abutments::Seat seat{ml::vec3f(found->GetOrigin()), ml::vec3f(found->GetAxis())};
        // A tooth that has its margin keeps its foot. Only a new one looks for the gum, since that
        // also cuts the scan open.
        const auto known = FindFoot(design, tooth);
        const auto foot = known ? Result<ml::vec3f>(known->origin) : StandOnGum(design, seat);
        if (!foot) return OfTooth(tooth, foot.error());
        const abutments::Frame& frame = feet.emplace(tooth, abutments::Frame(*foot, seat.axis)).first->second;
        const MeshPtr locator = ScanBodies::Placed(*found, ImplantPart::Abutment);
        if (!locator) continue;
        design.meshes[{Locator, tooth}] = locator;
        // Not for known feet: dimensions that SetSpacers has just stored would otherwise be
        // widened again.
        if (!known) MakeRoom(design, *locator, frame);
    }
    // A second loop, because each new locator may still have widened the dimensions for the caps
    // before it.
    for (const auto& [tooth, frame] : feet) {
        design.Set(Prepared, tooth, MakeSpacer(design, tooth, frame));
        design.margins[tooth] = {.tooth = tooth, .points = bars::RimOf(*design.Mesh(Prepared, tooth))};
        design.margins[tooth].direction = ml::vec3f(design.implants.Registered(tooth)->GetAxis());
    }
    if (Status found = FindBestDirection({})(design, job); !found) return found;
    if (Status placed = WaxupBridge::PlaceChannels(design, job); !placed) return placed;
    // PlaceChannels lets them run along the margin's direction, but a screw has to follow its own
    // implant. The loop goes over a copy, as SetChannel changes the plans in the design.
    for (const auto& [tooth, plan] : AbutmentPlans(design.channels))
        if (Status turned = WaxupBridge::SetChannel(
                tooth, plan.channel, true, ml::vec3f(design.implants.Registered(tooth)->GetAxis()))(design, job);
            !turned)
            return turned;
    return {};
}

Status SpacerBridge::CoverSpacers(CrownDesign& design, Job& job) {
    AbutmentPlans& profiles = static_cast<WaxupBridgeDesign&>(design).profiles;
    const SeatCover how{
        .question = QT_TR_NOOP("The spacers come through the waxup: %1. The crowns will be wider there. To keep their "
                               "shape, make the spacers lower or narrower.\n\nGo on all the same?"),
        .sparesLittle = [&](int tooth) { return profiles.count(tooth) > 0; }};
    // Runs only if the covering went well. Where a crown has grown around its cap, the profile
    // through the gum no longer fits, so its plan and its mesh go together.
    return CoverSeats(design, how, job).map([&](const std::vector<int>& grown) {
        for (const int tooth : grown) {
            profiles.erase(tooth);
            design.meshes.erase({GumSteps::Profile, tooth});
        }
    });
}

Act<CrownDesign> SpacerBridge::SetSpacers(float radius, float top, float height) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        auto& design = static_cast<SpacerBridgeDesign&>(crowns);
        design.spacerRadius = radius;
        // A top wider than the bottom would keep the crown from coming off: a radius of 2.5 with a
        // top of 3 becomes 2.5 for both.
        design.spacerTop = std::min(top, radius);
        design.spacerHeight = height;
        return MakeSpacers(design, job);
    };
}

std::optional<ml::frame> SpacerBridge::FindFoot(const SpacerBridgeDesign& design, int tooth) {
    const auto line = design.margins.find(tooth);
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    if (line == design.margins.end() || !found) return {};
    const ml::vec3f axis(found->GetAxis());
    // The line lies higher than the foot by its stored height, so that is taken off again. Both
    // have to change together, or the foot wanders with each rebuild.
    return abutments::Frame(abutments::Middle(line->second.points) - axis * LineHeight(design, tooth), axis);
}

Act<CrownDesign> SpacerBridge::SetMargin(int tooth, const ml::vec3f& on) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        auto& design = static_cast<SpacerBridgeDesign&>(crowns);
        const auto foot = FindFoot(design, tooth);
        if (!foot) return {};  // it's of the other jaw
        constexpr double Least = 0.5;
        const ml::vec3d own = foot->In(on);
        // So close to the axis the click is on top of the locator and says nothing about a radius.
        if (std::hypot(own.x, own.y) < Least)
            return OfTooth(tooth, {Failure::Kind::BadInput,
                                   QObject::tr("the margin line has to run around it. Click its side.").toStdString()});
        if (own.z < 0)
            return OfTooth(tooth, {Failure::Kind::BadInput,
                                   QObject::tr("the margin line has to run above the gum.").toStdString()});
        const auto height = static_cast<float>(own.z);
        // Has to come before the new height is stored, as LineHeight still gives the old one here.
        // From 0.5 to 1.5 the points go up by 1, and FindFoot then takes off 1.5 instead of 0.5,
        // which leaves the foot in its place.
        for (ml::vec3f& p : design.margins.at(tooth).points)
            p += ml::vec3f(foot->z) * (height - LineHeight(design, tooth));
        design.lineHeights[tooth] = height;
        design.lineRadii[tooth] = static_cast<float>(std::hypot(own.x, own.y));
        return MakeSpacers(design, job);
    };
}
