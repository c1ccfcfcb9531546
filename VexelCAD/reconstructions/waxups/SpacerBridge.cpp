#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"

#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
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

std::vector<ml::vec3f> BorderOf(xPolyData* surface) {
    const crowns::sheet open(surface);
    return open.At(crowns::LongestBorder(open));
}

/// By how much a spacer, which has such a wall around it, comes through the wax.
float FindBare(xPolyData* wax, xPolyData* wall, const ml::vec3f& up, float thickness) {
    constexpr float Foot = 0.7f;
    constexpr double Far = 25;
    const abutments::Frame frame(abutments::Middle(BorderOf(wall)), up);
    const auto surface = wax->polygon_tree();
    float most = 0;
    for (const ml::vec3f& p : wall->Points()) {
        const ml::vec3d place = frame.In(p);
        const float bare = place.z > Foot ? std::sqrt(surface->closest(p).distance2) - thickness : 0;
        if (bare <= most) continue;
        const ml::vec3d from(p), aside = frame.x * place.x + frame.y * place.y;
        const auto isCovered = [&](const ml::vec3d& way) { return bool(surface->first_hit({from, way * Far}, 0, 1)); };
        if (!isCovered(frame.z) || (length(aside) > 1 && !isCovered(ml::normalized(aside)))) most = bare;
    }
    return most;
}

/// An implant may stand beside the middle of its crown, which grows around the spacer there.
Status CoverSpacers(CrownDesign& design, Job& job) {
    constexpr float Spare = 0.1f, Seen = 0.3f;
    std::map<int, xPolyDataPtr> walls;
    std::vector<int> changed;
    for (const int tooth : design.Crowned()) {
        const float thickness = design.BottomOf(tooth).MinimalThickness + Spare;
        auto wall = crowns::MakeMinimalThickness(design.Mesh(Bottom, tooth), design.DirectionOf(tooth), thickness, job);
        if (!wall) return OfTooth(tooth, wall.error());
        const float bare = FindBare(design.Mesh(Crown, tooth), wall->get(), design.DirectionOf(tooth), thickness);
        // A little is covered when the crown is finished, also where it goes on through the gum.
        const bool toGum = static_cast<const WaxupBridgeDesign&>(design).profiles.count(tooth);
        if (bare > (toGum ? Seen : 0)) walls[tooth] = std::move(*wall);
        if (bare > Seen) changed.push_back(tooth);
    }
    if (!changed.empty())
        if (Status agreed = design.Confirm(
                QObject::tr("The spacers come through the waxup: %1. The crowns will be wider there. To keep their "
                            "shape, make the spacers lower or narrower.\n\nGo on all the same?")
                    .arg(TeethName(changed))
                    .toStdString());
            !agreed)
            return agreed;
    for (const auto& [tooth, wall] : walls) {
        if (Status closed = xMeshLibrary::FillAllHoles(wall.get(), 0, true, false, false, job); !closed)
            return OfTooth(tooth, closed.error());
        auto wider =
            SolidChain(design.Mesh(Crown, tooth), 1, job).Unite(QObject::tr("Spacer").toStdString(), wall.get()).Take();
        if (!wider) return OfTooth(tooth, wider.error());
        design.Set(Crown, tooth, std::move(*wider));
        static_cast<WaxupBridgeDesign&>(design).profiles.erase(tooth);  // it ends where the spacer does
        design.meshes.erase({GumSteps::Profile, tooth});
    }
    return {};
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
