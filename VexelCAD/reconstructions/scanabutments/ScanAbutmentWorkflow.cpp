#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"

#include <numbers>

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using ScanAbutmentWorkflow::Support;
using WaxupBridge::ScrewAccess;

namespace {

constexpr float NoEdge = 0.01f;  ///< the narrowest that can be made

const auto any = &Workflow<CrownDesign>::Any;
const auto known = &Workflow<Design>::Any;

MeshPtr SupportOf(const Design& design, int tooth) {
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    return found ? ScanBodies::Placed(*found, ImplantPart::Support) : nullptr;
}

abutments::Seat SeatOn(const xMarkerRegistration& implant, xPolyData* support) {
    return abutments::SeatOn(support, {ml::vec3f(implant.GetOrigin()), ml::vec3f(implant.GetAxis())});
}

/// The supports in their places, and around each the line on the gum where its tooth comes out.
Status LoadFromImplantLibrary(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        if (job.IsCancelled()) return Cancelled();
        const MeshPtr support = SupportOf(design, tooth);
        if (!support)
            return OfTooth(tooth,
                           {Failure::Kind::BadInput,
                            QT_TR_NOOP("The implant's library has no base for crowns. Choose another implant.")});
        design.meshes[{Support, tooth}] = support;
        const abutments::Seat seat = SeatOn(*design.implants.Registered(tooth), support.get());
        constexpr float BelowGum = 0.5f;
        const auto gum =
            abutments::FindMargin(design.Mesh(Roles::Model), seat, AbutmentWorkflow::NeckRadius(tooth), BelowGum);
        if (!gum) return OfTooth(tooth, gum.error());
        design.margins[tooth] = {.tooth = tooth, .points = abutments::Sample(*gum)};
        design.margins[tooth].direction = seat.axis;
    }
    if (Status prepared = CutPreparedTeeth(design, job); !prepared) return prepared;
    return FindDirections(design, job);
}

Status InitializeSupportBottoms(CrownDesign& design, Job&) {
    PerTooth<TMilledBottomParams> bottoms;
    for (const int tooth : design.Crowned()) bottoms[tooth] = ScanAbutmentWorkflow::UsualBottom(design, tooth);
    bottoms.merge(design.bottoms);
    design.bottoms = std::move(bottoms);
    return {};
}

/// As the implants' libraries have them, along the implants' axes.
Status PlaceScrewAccesses(CrownDesign& design, Job& job) {
    if (Status placed = WaxupBridge::PlaceChannels(design, job); !placed) return placed;
    for (const auto& [tooth, placed] : AbutmentPlans(static_cast<const WaxupBridgeDesign&>(design).channels)) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        const MeshPtr support = SupportOf(design, tooth);
        if (!support) continue;
        abutments::Plan& plan = static_cast<WaxupBridgeDesign&>(design).channels.at(tooth);
        plan.seat = SeatOn(*found, support.get());
        plan.type = found->implant->abutmentType.value_or(0);
        constexpr float Wall = 0.4f;
        const float wanted = found->implant->angulatedScrewChannelDiameter.value_or(0) / 2;
        TPillarParams shape;
        shape.SlotRadii = std::min(wanted > 0 ? wanted : shape.SlotRadii, plan.seat.radius - Wall);
        design.meshes.erase({ScrewAccess, tooth});  // it isn't where the hand has moved it
        if (Status set = WaxupBridge::SetChannel(tooth, shape, plan.type == 0)(design, job); !set) return set;
    }
    return {};
}

/// The first step, and the ways from it: to what is made on the implants, and to a model of the jaw.
void AddMarkerRegistration(WorkflowTable& table, int next, const char* label, int model,
                           const std::vector<WorkflowTable::AnyAct>& more) {
    auto& step = table.steps[0];
    step.title = QT_TR_NOOP("Register Scan Abutment");
    step.panel = "ScanBodies";
    step.makes = {Roles::ScanBody, Roles::Implant, Roles::JawScan};
    step.shows = {{Roles::Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}};
    step.ways = {
        {0,
         next,
         label,
         {known(ScanBodies::NeedImplants), known(ScanBodies::NeedSameScan), known(ScanBodies::RemoveMarkersFromModel),
          known(ScanBodies::TakeJawScan), any(LoadFromImplantLibrary)},
         {}},
        {1, model, QT_TR_NOOP("Model Setup"), {known(ScanBodies::TakeJawScan)}, {}}};
    auto& acts = step.ways.front().acts;
    acts.insert(acts.end(), more.begin(), more.end());
    auto& setup = table.steps[model];
    setup.title = QT_TR_NOOP("Model Setup");
    setup.guest = AbutmentWorkflow::SetUpModel;
    table.markers = true;
    table.kind = &DesignKind::Of<ScanAbutmentDesign>();
}

void ShowMargins(WorkflowTable::Step& step) {
    step.title = QT_TR_NOOP("Bottom Margin");
    step.panel = "SupportMargins";
    step.shows = {{Roles::Model, 0.5}, {Support, 1}, {Bottom, 1}};
}

Result<std::vector<CrownDesign>> OnMarkers(Result<std::vector<CrownDesign>> start, const WorkflowCase& material) {
    if (start)
        for (CrownDesign& design : *start) ScanBodies::BeginOnMarkers(design, material);
    return start;
}

}  // namespace

Result<xPolyDataPtr> ScanAbutmentDesign::Prepare(int tooth, Job&) const {
    const MeshPtr support = SupportOf(*this, tooth);
    if (!support) return Fail(Failure::Kind::NotFound, QT_TR_NOOP("The implant has no base for crowns."));
    return abutments::MakeBaseStump(support.get(), SeatOn(*implants.Registered(tooth), support.get()));
}

const WorkflowTable& ScanAbutmentWorkflow::Table() {
    enum Own : int {
        Placement = 1,
        SupportBottomsSetup = 2,
        EmergenceProfiles = 4,
        Modelled = 5,
        ScrewAccesses = 6,
        Anatomical = 7,
        Connected = 9,
        CrownShrinking = 10,
        Shrunk = 12,
        Abutments = 14,
        AbutmentOnly = 16,
        AbutmentNotch = 17,
        CrownOnAbutment = 18,
        ShrunkBridged = 24,
        ModelBuilder = 28
    };
    static const WorkflowTable table = [] {
        WorkflowTable own = CrownWorkflow::Table.Renumbered({{TeethPlacement, Placement},
                                                             {InsideParts, SupportBottomsSetup},
                                                             {Modelation, Modelled},
                                                             {MergedBridge, Anatomical},
                                                             {CrownWorkflow::Connectors, 8},
                                                             {ConnectedBridge, Connected},
                                                             {Shrink, CrownShrinking},
                                                             {ShrinkConnectors, 11},
                                                             {ShrunkCrowns, Shrunk},
                                                             {ShrunkBridge, ShrunkBridged},
                                                             {MillingDirection, 23},
                                                             {MillingSubtraction, 20},
                                                             {MillingEnd, 21},
                                                             {Overpress::StandsIn, 27}});
        own.type = 4;
        own.element = "ScanAbutmentReconstruction";
        own.name = QT_TR_NOOP("Scan Abutment Teeth Library");
        AddMarkerRegistration(own, Placement, QT_TR_NOOP("Regular Bridge"), ModelBuilder, {any(PlaceCrowns)});
        auto& placement = own.steps.at(Placement);
        placement.makes = {Support, Prepared, Crown};
        placement.shows = {{Roles::Model, 0.5}, {Antagonist, 1}, {Support, 1}, {Crown, 1}};
        placement.ways = {
            {0, SupportBottomsSetup, QT_TR_NOOP("Next Step"), {any(InitializeSupportBottoms), any(NeedBottoms)}, {}}};
        auto& margins = own.steps.at(SupportBottomsSetup);
        ShowMargins(margins);
        margins.makes = {Bottom};
        margins.ways = {{0,
                         Modelled,
                         QT_TR_NOOP("Modelation"),
                         {any(NeedBottoms), any(ShowMinimalThickness), any(NeedMerged)},
                         {}}};
        own.steps.at(Modelled).makes = {MinimalThickness, Merged};
        WaxupBridge::AddScrewStep(own, Modelled, ScrewAccesses, PlaceScrewAccesses);
        auto& screws = own.steps.at(ScrewAccesses);
        for (auto& way : screws.ways) {
            way.acts.insert(way.acts.begin(), any(WaxupBridge::KeepOpenChannels));
            if (way.to == Anatomical) way.label = QT_TR_NOOP("Anatomical Crowns");
        }
        for (auto& [number, step] : own.steps)
            for (auto& way : step.ways)
                for (const int last : {int{Anatomical}, int{Connected}, int{Shrunk}, int{ShrunkBridged}})
                    if (way.to == last) way.acts.push_back(any(CutScrewAccesses));
        WaxupAbutments::AddSteps(own, ScrewAccesses, {Abutments, AbutmentNotch, AbutmentOnly, CrownOnAbutment});
        for (auto& way : screws.ways) way.acts.insert(way.acts.begin(), any(WaxupBridge::TakeHand));
        GumSteps::Add(own, SupportBottomsSetup, EmergenceProfiles, Modelled);
        own.steps.at(EmergenceProfiles).makes = {GumSteps::Profile};  // the crowns were placed before
        return own;
    }();
    return table;
}

const WorkflowTable& ScanAbutmentWorkflow::WaxupTable() {
    enum Own : int {
        SupportBottomsSetup = 1,
        EmergenceProfiles = 3,
        Modelled = 4,
        ScrewAccesses = 5,
        FullyAnatomical = 6,
        WaxupShrinking = 12,
        ShrunkWaxup = 13,
        ModelBuilder = 23
    };
    static const WorkflowTable table = [] {
        WorkflowTable own = WaxupWorkflow::MakeTable({{InsideParts, SupportBottomsSetup},
                                                      {Modelation, Modelled},
                                                      {MergedBridge, FullyAnatomical},
                                                      {Shrink, WaxupShrinking},
                                                      {ShrunkCrowns, ShrunkWaxup},
                                                      {MillingDirection, 17},
                                                      {MillingSubtraction, 14},
                                                      {MillingEnd, 15},
                                                      {Overpress::StandsIn, 20}},
                                                     {"", QT_TR_NOOP("Modelation")});
        own.type = 7;
        own.element = "ScanAbutmentWaxupReconstruction";
        own.name = QT_TR_NOOP("Scan Abutment Waxup");
        own.jaws = "SAWOpposingReconstructionsMap";
        AddMarkerRegistration(own, SupportBottomsSetup, QT_TR_NOOP("Regular Waxup"), ModelBuilder,
                              {any(InitializeSupportBottoms), any(NeedBottoms)});
        own.steps.at(0).shows[WaxupWorkflow::Waxup] = 0;
        ShowMargins(own.steps.at(SupportBottomsSetup));
        own.steps.at(SupportBottomsSetup).makes = {Support, Prepared, Bottom};
        WaxupBridge::AddScrewStep(own, Modelled, ScrewAccesses, PlaceScrewAccesses);
        WaxupAbutments::AddSteps(own, ScrewAccesses, {8, 9, 10, 11});
        GumSteps::Add(own, SupportBottomsSetup, EmergenceProfiles, Modelled);
        WaxupBridge::OpenToScrews(own, FullyAnatomical, ShrunkWaxup);
        for (auto& way : own.steps.at(ScrewAccesses).ways)
            way.acts.insert(way.acts.begin(), any(WaxupBridge::TakeHand));
        return own;
    }();
    return table;
}

bool ScanAbutmentWorkflow::AllowsBorder(const CrownDesign& design, int tooth) {
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    return !found || found->implant->enableBorder;
}

bool ScanAbutmentWorkflow::HasBorder(const TMilledBottomParams& params) {
    return std::max({params.HorizontalOffset, params.AngledLength, params.VerticalOffset}) > NoEdge;
}

TMilledBottomParams ScanAbutmentWorkflow::WithoutBorder(TMilledBottomParams params) {
    params.HorizontalOffset = params.AngledLength = params.VerticalOffset = NoEdge;
    return params;
}

TMilledBottomParams ScanAbutmentWorkflow::UsualBottom(const CrownDesign& design, int tooth) {
    constexpr float Degree = std::numbers::pi_v<float> / 180;
    TMilledBottomParams params;
    params.HorizontalOffset = 0.05f;
    params.VerticalOffset = 0.1f;
    if (const auto preSet = design.bottoms.find(0); preSet != design.bottoms.end()) params = preSet->second;
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    if (!found) return params;
    const auto& border = found->implant->border;
    const auto take = [&](const char* name, float& value, float unit) {
        if (const auto own = border.find(name); own != border.end()) value = own->second.value * unit;
    };
    take("Horizontal", params.HorizontalOffset, 1);
    take("Angle", params.Angle, Degree);
    take("Angled", params.AngledLength, 1);
    take("Vertical", params.VerticalOffset, 1);
    return AllowsBorder(design, tooth) ? params : WithoutBorder(params);
}

void ScanAbutmentWorkflow::Register() {
    OfferCrowns<ScanAbutmentDesign>(
        Table(), 0, "ScanAbutment",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its "
                   "implants<li>Scan of the other jaw, for the bite</ul>"),
        [](const WorkflowCase& material) { return OnMarkers(CrownWorkflow::Begin(material), material); });
    OfferCrowns<ScanAbutmentDesign>(
        WaxupTable(), 0, "ScanAbutment",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its "
                   "implants<li>Scan of the waxup, matched to it"
                   "<li>Scan of the other jaw, for the bite</ul>"),
        [](const WorkflowCase& material) { return OnMarkers(WaxupWorkflow::Begin(material), material); });
}
