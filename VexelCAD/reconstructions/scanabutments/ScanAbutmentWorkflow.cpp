#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"

#include <numbers>

#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using Roles::Support;
using ScanAbutmentWorkflow::InitializeSupportBottoms;
using ScanAbutmentWorkflow::LoadFromImplantLibrary;
using ScanAbutmentWorkflow::PlaceScrewAccesses;
using ScanAbutmentWorkflow::TakeShapes;
using WaxupBridge::ScrewAccess;

namespace {

/// Beside the scan body and the implant itself.
const std::array<std::pair<Role, ImplantPart>, 4> LibraryParts{
    {{Support, ImplantPart::Support},
     {{"AbutmentId", TCADObjectType{16}, "Abutment"}, ImplantPart::Abutment},
     {{"ScrewId", TCADObjectType{18}, "Screw"}, ImplantPart::Screw},
     {{"InterfaceId", TCADObjectType{99}, "Interface"}, ImplantPart::Interface}}};

constexpr float NoEdge = 0.01f;  ///< the narrowest that can be made

const auto any = &Workflow<CrownDesign>::Any;
const auto known = &Workflow<Design>::Any;

/// What stands in an implant, and carries the crown.
abutments::Seat SeatOf(const Design& design, int tooth) {
    const xMarkerRegistration& implant = *design.implants.Registered(tooth);
    const abutments::Seat seat{ml::vec3f(implant.GetOrigin()), ml::vec3f(implant.GetAxis())};
    xPolyData* const support = design.Mesh(Support, tooth);
    return support ? abutments::SeatOn(support, seat) : seat;
}

Status PrepareTeeth(CrownDesign& design, const std::vector<int>& teeth, Job& job) {
    const Status prepared = MakeForEach(teeth, design, Prepared, [&](int tooth) { return design.Prepare(tooth, job); });
    if (!prepared) return prepared;
    for (const int tooth : teeth) {
        xMarginLine& margin = design.margins[tooth];
        margin.tooth = tooth;
        margin.points = crowns::BorderOf(design.Mesh(Prepared, tooth));
    }
    return {};
}

}  // namespace

Status ScanAbutmentWorkflow::LoadFromImplantLibrary(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration& implant = *design.implants.Registered(tooth);
        for (const auto& [role, part] : LibraryParts)
            if (const MeshPtr body = ScanBodies::Placed(implant, part)) design.meshes[{role, tooth}] = body;
        if (!design.Mesh(Support, tooth))
            return OfTooth(tooth,
                           {Failure::Kind::BadInput,
                            QT_TR_NOOP("The implant's library has no base for crowns. Choose another implant.")});
    }
    if (Status prepared = PrepareTeeth(design, design.Crowned(), job); !prepared) return prepared;
    for (const int tooth : design.Crowned()) design.margins.at(tooth).direction = SeatOf(design, tooth).axis;
    return FindDirections(design, job);
}

Status ScanAbutmentWorkflow::TakeShapes(CrownDesign& design, Job&) {
    for (const int tooth : design.Restored())
        if (const MeshPtr shaped = design.Shared(WaxupWorkflow::Shaped, tooth)) {
            design.meshes[{Crown, tooth}] = shaped;
            design.meshes.erase({WaxupWorkflow::Shaped, tooth});
        }
    return {};
}

namespace {

Status MakeSpacers(CrownDesign& design, Job& job) {
    const auto& own = static_cast<const SpacerBridgeDesign&>(design);
    return SpacerBridge::SetSpacers(own.spacerRadius, own.spacerTop, own.spacerHeight)(design, job);
}

}  // namespace

Status ScanAbutmentWorkflow::InitializeSupportBottoms(CrownDesign& design, Job&) {
    PerTooth<TMilledBottomParams> bottoms;
    for (const int tooth : design.Crowned()) bottoms[tooth] = ScanAbutmentWorkflow::UsualBottom(design, tooth);
    bottoms.merge(design.bottoms);
    design.bottoms = std::move(bottoms);
    return {};
}

Status ScanAbutmentWorkflow::PlaceScrewAccesses(CrownDesign& design, Job& job) {
    if (Status placed = WaxupBridge::PlaceChannels(design, job); !placed) return placed;
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        abutments::Plan& plan = static_cast<WaxupBridgeDesign&>(design).channels.at(tooth);
        const abutments::Seat seat = SeatOf(design, tooth);
        if (design.Mesh(Support, tooth)) plan.seat = seat;
        plan.type = found->implant->abutmentType.value_or(0);
        constexpr float Wall = 0.4f;
        const float wanted = found->implant->angulatedScrewChannelDiameter.value_or(0) / 2;
        TPillarParams shape;
        shape.SlotRadii = std::min(wanted > 0 ? wanted : shape.SlotRadii, plan.seat.radius - Wall);
        design.meshes.erase({ScrewAccess, tooth});  // it isn't where the hand has moved it
        if (Status set = WaxupBridge::SetChannel(tooth, shape, plan.type == 0, seat.axis)(design, job); !set)
            return set;
    }
    return {};
}

namespace {

/// The first step, and the ways from it: to what is made on the implants, and to a model of the jaw.
void AddMarkerRegistration(WorkflowTable& table, int next, const char* label, int model,
                           const std::vector<WorkflowTable::AnyAct>& more) {
    auto& step = table.steps[0];
    step.title = QT_TR_NOOP("Register Scan Abutment");
    step.panel = "ScanBodies";
    step.makes = {Roles::ScanBody, Roles::Implant, Roles::JawScan, WaxupWorkflow::Shaped};
    step.shows = {{Roles::Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}};
    step.ways = {
        {0,
         next,
         label,
         {known(ScanBodies::NeedImplants), known(ScanBodies::NeedSameScan), known(ScanBodies::RemoveMarkersFromModel),
          known(ScanBodies::RemoveMarkersFromAntagonist), known(ScanBodies::TakeJawScan), any(LoadFromImplantLibrary)},
         {}},
        {1, model, QT_TR_NOOP("Model Setup"), {known(ModelWorkflow::NeedsScan), known(ScanBodies::TakeJawScan)}, {}}};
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
    xPolyData* const support = Mesh(Support, tooth);
    if (!support)
        return Fail(Failure::Kind::NotFound,
                    QT_TR_NOOP("Nothing stands on its implant. Go back to the scan bodies, and on from there."));
    return abutments::MakeBaseStump(support, SeatOf(*this, tooth));
}

Result<std::vector<ml::vec3f>> ScanAbutmentDesign::NeckOf(int tooth) const {
    constexpr float BelowGum = 0.5f;
    if (!Mesh(Support, tooth)) return SpacerBridgeDesign::NeckOf(tooth);
    return abutments::FindMargin(Mesh(Roles::Model), SeatOf(*this, tooth), AbutmentWorkflow::NeckRadius(tooth),
                                 BelowGum)
        .map([](const abutments::Ring& ring) { return abutments::Sample(ring); });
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
        AddMarkerRegistration(own, Placement, QT_TR_NOOP("Regular Bridge"), ModelBuilder,
                              {any(PlaceCrowns), any(TakeShapes)});
        auto& placement = own.steps.at(Placement);
        placement.makes = {Prepared, Crown};
        placement.shows = {{Roles::Model, 0.5}, {Antagonist, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}, {Crown, 1}};
        for (const auto& [role, part] : LibraryParts) {
            placement.makes.insert(role);
            placement.shows[role] = part == ImplantPart::Interface ? 0.5 : 1;
        }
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

namespace {

void Name(WorkflowTable& table, int type, const char* element, const char* name, const char* jaws) {
    table.type = type, table.element = element, table.name = name, table.jaws = jaws;
}

/// The steps of a waxup on implants under the numbers that projects know.
struct WaxupSteps {
    int supports, profiles, modelled, screws, anatomical, shrink, shrunk, milling, subtraction, end, overpress, model;
};

WorkflowTable MakeWaxupTable(const WaxupSteps& own) {
    WorkflowTable table = WaxupWorkflow::MakeTable({{InsideParts, own.supports},
                                                    {Modelation, own.modelled},
                                                    {MergedBridge, own.anatomical},
                                                    {Shrink, own.shrink},
                                                    {ShrunkCrowns, own.shrunk},
                                                    {MillingDirection, own.milling},
                                                    {MillingSubtraction, own.subtraction},
                                                    {MillingEnd, own.end},
                                                    {Overpress::StandsIn, own.overpress}},
                                                   {"", QT_TR_NOOP("Modelation")});
    AddMarkerRegistration(table, own.supports, QT_TR_NOOP("Regular Waxup"), own.model,
                          {any(InitializeSupportBottoms), any(NeedBottoms)});
    table.steps.at(0).shows[WaxupWorkflow::Waxup] = 0;
    auto& margins = table.steps.at(own.supports);
    ShowMargins(margins);
    margins.makes = {Prepared, Bottom};
    for (const auto& [role, part] : LibraryParts) margins.makes.insert(role);
    WaxupBridge::AddScrewStep(table, own.modelled, own.screws, PlaceScrewAccesses);
    GumSteps::Add(table, own.supports, own.profiles, own.modelled);
    return table;
}

/// Once all ways lead from there.
void FinishScrewStep(WorkflowTable& table, const WaxupSteps& own) {
    WaxupBridge::OpenToScrews(table, own.anatomical, own.shrunk);
    for (auto& way : table.steps.at(own.screws).ways) way.acts.insert(way.acts.begin(), any(WaxupBridge::TakeHand));
}

}  // namespace

const WorkflowTable& ScanAbutmentWorkflow::WaxupTable() {
    static const WorkflowTable table = [] {
        constexpr WaxupSteps steps{1, 3, 4, 5, 6, 12, 13, 17, 14, 15, 20, 23};
        WorkflowTable own = MakeWaxupTable(steps);
        Name(own, 7, "ScanAbutmentWaxupReconstruction", QT_TR_NOOP("Scan Abutment Waxup"),
             "SAWOpposingReconstructionsMap");
        WaxupAbutments::AddSteps(own, steps.screws, {8, 9, 10, 11});
        WaxupThimbles::AddSteps(own, steps.screws, {21, 26, 27});
        FinishScrewStep(own, steps);
        return own;
    }();
    return table;
}

namespace {

constexpr int Overpressed = 14;

/// The usual way leads over spacers; the other one to what the libraries have.
WorkflowTable MakeSpacerTable() {
    constexpr WaxupSteps steps{3, 5, 6, 7, 8, 9, 10, 13, 11, 12, Overpressed, 17};
    constexpr int Spacers = 2;
    WorkflowTable own = MakeWaxupTable(steps);
    FinishScrewStep(own, steps);
    auto& ways = own.steps.at(0).ways;
    WorkflowTable::Way direct = ways.front();
    direct.choice = 1;
    direct.label = QT_TR_NOOP("Supports");
    ways.back().choice = 2;
    ways.front().to = Spacers;
    ways.front().label = QT_TR_NOOP("Spacers");
    auto& acts = ways.front().acts;
    acts.erase(acts.end() - 3, acts.end());
    acts.push_back(any(MakeSpacers));
    ways.insert(ways.begin() + 1, direct);
    auto& spacers = own.steps[Spacers];
    spacers.title = QT_TR_NOOP("Spacers");
    spacers.panel = "WaxupSpacers";
    spacers.makes = {Prepared, ScrewAccess};
    spacers.shows = {{Roles::Model, 1}, {Prepared, 1}};
    spacers.ways = {
        {0, steps.supports, QT_TR_NOOP("Next Step"), {any(InitializeSupportBottoms), any(NeedBottoms)}, {}}};
    own.steps.at(steps.supports).makes.erase(Prepared);
    own.steps.at(steps.supports).shows[Prepared] = 1;
    return own;
}

}  // namespace

const WorkflowTable& ScanAbutmentWorkflow::ImplantWaxupTable() {
    static const WorkflowTable table = [] {
        const WorkflowTable whole = MakeSpacerTable();
        std::map<int, int> numbers;  // nothing is pressed over a provisional
        for (const auto& [number, step] : whole.steps)
            if (number != Overpressed) numbers[number] = number;
        WorkflowTable own = whole.Renumbered(numbers);
        Name(own, 27, "ScanAbutmentImplantWaxupReconstruction", QT_TR_NOOP("Parametric Provisional Waxup Post-Surgery"),
             "SAIWOpposingReconstructionsMap");
        return own;
    }();
    return table;
}

const WorkflowTable& ScanAbutmentWorkflow::LocatorWaxupTable() {
    static const WorkflowTable table = [] {
        WorkflowTable own = MakeSpacerTable();
        Name(own, 26, "ScanAbutmentLocatorWaxupReconstruction", QT_TR_NOOP("Locator Overdenture"),
             "SALWOpposingReconstructionsMap");
        return own;
    }();
    return table;
}

bool ScanAbutmentWorkflow::IsKnown(const WorkflowTable& table) {
    return std::ranges::any_of(table.steps,
                               [](const auto& step) { return step.second.panel == QString("SupportMargins"); });
}

Status ScanAbutmentWorkflow::TurnSupports(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const implant = design.implants.Registered(tooth);
        xPolyData* const before = design.Mesh(Support, tooth);
        const MeshPtr support = implant ? ScanBodies::Placed(*implant, ImplantPart::Support) : nullptr;
        if (!before || !support || std::ranges::equal(before->Points(), support->Points())) continue;
        for (const auto& [role, part] : LibraryParts)
            if (const MeshPtr body = ScanBodies::Placed(*implant, part)) design.meshes[{role, tooth}] = body;
        if (Status prepared = PrepareTeeth(design, {tooth}, job); !prepared) return prepared;
        if (!design.Mesh(Bottom, tooth)) continue;
        if (Status made = MakeBottoms(design.BottomOf(tooth), tooth)(design, job); !made) return made;
    }
    return {};
}

Act<CrownDesign> ScanAbutmentWorkflow::KeepShapes(const std::vector<CrownDesign>& before) {
    return [=](CrownDesign& design, Job&) -> Status {
        for (const CrownDesign& own : before) {
            if (own.jaw != design.jaw) continue;
            for (const int tooth : own.Restored())
                if (const MeshPtr shape = own.Shared(own.Mesh(Merged, tooth) ? Merged : Crown, tooth))
                    design.meshes[{WaxupWorkflow::Shaped, tooth}] = shape;
        }
        return {};
    };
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
    for (const auto& [table, picture] : {std::pair(&WaxupTable(), "ScanAbutment"),
                                         {&ImplantWaxupTable(), "ImmediateLoadProvisional"},
                                         {&LocatorWaxupTable(), "ImmediateLoadProvisional"}})
        OfferCrowns<ScanAbutmentDesign>(
            *table, 0, picture,
            QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its "
                       "implants<li>Scan of the waxup, matched to it"
                       "<li>Scan of the other jaw, for the bite</ul>"),
            [](const WorkflowCase& material) { return OnMarkers(WaxupWorkflow::Begin(material), material); });
}
