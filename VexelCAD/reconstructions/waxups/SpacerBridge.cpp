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

/// It stands on its flange.
TSpacerParams ShapeOf(const SpacerBridgeDesign& design) {
    constexpr float Flange = 0.3f;
    return {.BottomOffset = Flange,
            .BottomExtRadii = design.spacerRadius,
            .BottomIntRadii = design.spacerRadius,
            .BottomExtension = Flange,
            .Height = design.spacerHeight,
            .TopRadii = design.spacerTop};
}

/// Where a new spacer stands on the gum. The scan loses the scan body there, which the crown takes the place of.
Result<ml::vec3f> FindFoot(SpacerBridgeDesign& design, const abutments::Seat& seat) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    const auto gum = abutments::FindMargin(scan, seat, design.spacerRadius, 0);
    if (!gum) return tl::unexpected(gum.error());
    auto open = abutments::OpenGum(scan, seat, *gum);
    if (!open) return tl::unexpected(open.error());
    design.Set(Roles::Model, 0, std::move(*open));
    float level = 0;
    for (const ml::vec3f& p : *gum) level = std::max(level, dot(p - seat.platform, seat.axis));
    return seat.platform + seat.axis * level;
}

/// Widens all for what stands in the implant.
void MakeRoom(SpacerBridgeDesign& design, xPolyData& locator, const abutments::Frame& foot) {
    constexpr float Room = 0.25f;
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
        const auto known = design.margins.find(tooth);
        const auto foot = known == design.margins.end() ? FindFoot(design, seat)
                                                        : Result<ml::vec3f>(abutments::Middle(known->second.points));
        if (!foot) return OfTooth(tooth, foot.error());
        const abutments::Frame& frame = feet.emplace(tooth, abutments::Frame(*foot, seat.axis)).first->second;
        const MeshPtr locator = ScanBodies::Placed(*found, ImplantPart::Abutment);
        if (!locator) continue;
        design.meshes[{Locator, tooth}] = locator;
        if (known == design.margins.end()) MakeRoom(design, *locator, frame);
    }
    for (const auto& [tooth, frame] : feet) {
        design.Set(Prepared, tooth, bars::MakeCap(ShapeOf(design), frame));
        design.margins[tooth] = {.tooth = tooth, .points = bars::RimOf(*design.Mesh(Prepared, tooth))};
        design.margins[tooth].direction = ml::vec3f(design.implants.Registered(tooth)->GetAxis());
    }
    if (Status found = FindBestDirection({})(design, job); !found) return found;
    if (Status placed = WaxupBridge::PlaceChannels(design, job); !placed) return placed;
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
        design.spacerTop = std::min(top, radius);
        design.spacerHeight = height;
        return MakeSpacers(design, job);
    };
}
