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

Status MakeSpacers(CrownDesign& crowns, Job& job) {
    auto& design = static_cast<SpacerBridgeDesign&>(crowns);
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        const abutments::Seat seat{ml::vec3f(found->GetOrigin()), ml::vec3f(found->GetAxis())};
        const auto known = design.margins.find(tooth);
        const auto foot = known == design.margins.end() ? FindFoot(design, seat)
                                                        : Result<ml::vec3f>(abutments::Middle(known->second.points));
        if (!foot) return OfTooth(tooth, foot.error());
        design.Set(Prepared, tooth, bars::MakeCap(ShapeOf(design), abutments::Frame(*foot, seat.axis)));
        design.margins[tooth] = {.tooth = tooth, .points = bars::RimOf(*design.Mesh(Prepared, tooth))};
        design.margins[tooth].direction = seat.axis;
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

/// A crown that grows around its spacer ends there, and not at the gum.
Status CoverSpacers(CrownDesign& design, Job& job) {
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

Result<std::vector<CrownDesign>> BeginOnScans(const WorkflowCase& material) {
    auto start = WaxupWorkflow::Begin(material);
    if (start)
        for (CrownDesign& design : *start) ScanBodies::BeginOnMarkers(design, material);
    return start;
}

}  // namespace

const WorkflowTable& SpacerBridge::Table() {
    enum Own : int { Spacers = 0, CrownBottoms = 1, Modelled = 5, Anatomical = 6, Shrinking = 7, Shrunk = 8 };
    static const WorkflowTable table = [] {
        WorkflowTable own = WaxupWorkflow::MakeTable({{InsideParts, CrownBottoms},
                                                      {Modelation, Modelled},
                                                      {MergedBridge, Anatomical},
                                                      {Shrink, Shrinking},
                                                      {ShrunkCrowns, Shrunk}},
                                                     {"", QT_TR_NOOP("Waxup Edit")});
        own.type = 10;
        own.element = "WaxupBridgeILWithoutBarReconstruction";
        own.name = QT_TR_NOOP("Manual Implant Waxup");
        own.jaws = "WBILOpposingReconstructionsMap";
        own.kind = &DesignKind::Of<SpacerBridgeDesign>();
        own.markers = true;
        auto& scanned = own.steps[Scanned];
        scanned.title = QT_TR_NOOP("Scan Bodies");
        scanned.panel = "ScanBodies";
        scanned.makes = {Roles::ScanBody, Roles::Implant, Roles::JawScan};
        scanned.shows = {{Roles::Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}, {WaxupWorkflow::Waxup, 0}};
        const auto any = &Workflow<CrownDesign>::Any;
        const auto known = &Workflow<Design>::Any;
        scanned.ways = {
            {0,
             Spacers,
             QT_TR_NOOP("Next Step"),
             {known(ScanBodies::NeedImplants), known(ScanBodies::NeedSameScan),
              known(ScanBodies::RemoveMarkersFromAntagonist), known(ScanBodies::TakeJawScan), any(MakeSpacers)},
             {}}};
        auto& spacers = own.steps[Spacers];
        spacers.title = QT_TR_NOOP("Spacer Construction");
        spacers.panel = "WaxupSpacers";
        spacers.makes = {Prepared, ScrewAccess};
        spacers.shows = {{Roles::Model, 1}, {Prepared, 1}, {ScrewAccess, 0.5}};
        spacers.ways = {{0, CrownBottoms, QT_TR_NOOP("Next Step"), {}, {}}};
        own.steps.at(CrownBottoms).makes.erase(Prepared);
        GumSteps::Add(own, CrownBottoms, 3, Modelled);
        for (auto& way : own.steps.at(CrownBottoms).ways) {
            way.acts.insert(way.to == Modelled ? way.acts.end() - 1 : way.acts.end(), any(CoverSpacers));
        }
        WaxupThimbles::AddSteps(own, Modelled, {9, 13, 14});
        WaxupBridge::OpenToScrews(own, Anatomical, Shrunk);
        return own;
    }();
    return table;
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

void SpacerBridge::Register() {
    OfferCrowns<SpacerBridgeDesign>(
        Table(), Scanned, "CustomAbutment",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its implants"
                   "<li>Scan of the waxup, matched to it<li>Scan of the other jaw, for the bite</ul>"),
        BeginOnScans);
}
