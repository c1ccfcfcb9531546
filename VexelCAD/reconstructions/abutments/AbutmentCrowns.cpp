#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/engine/Guests.h"

namespace {

/// The steps of crowns under the numbers that projects know. Their margins are there already, and every finished crown
/// is open to its screw.
const WorkflowTable& Table() {
    enum Own : int {
        CrownBottoms = 1,
        Modelled = 2,
        Merged = 3,
        Connected = 5,
        Reduced = 9,
        Milling = 10,
        ReducedBridge = 13,
        Placement = 16
    };
    static const WorkflowTable table = [] {
        using namespace CrownWorkflow;
        WorkflowTable crowns = CrownWorkflow::Table.Renumbered({{InsideParts, CrownBottoms},
                                                                {TeethPlacement, Placement},
                                                                {Modelation, Modelled},
                                                                {MergedBridge, Own::Merged},
                                                                {CrownWorkflow::Connectors, 4},
                                                                {ConnectedBridge, Connected},
                                                                {CrownWorkflow::Shrink, 6},
                                                                {ShrinkConnectors, 7},
                                                                {ShrunkCrowns, Reduced},
                                                                {ShrunkBridge, ReducedBridge},
                                                                {MillingDirection, 12},
                                                                {MillingSubtraction, Milling},
                                                                {MillingEnd, 11},
                                                                {Overpress::StandsIn, 14}});
        crowns.type = 8;
        crowns.element = "CrownBridgeAbutmentReconstruction";
        crowns.jaws = "CBAOpposingReconstructionsMap";
        crowns.steps.at(CrownBottoms).makes.insert(ScrewAccess);
        // Implants and abutments have directions of their own, but a bridge comes off along one.
        for (auto& way : crowns.steps.at(CrownBottoms).ways)
            way.acts.insert(way.acts.begin(), Workflow<CrownDesign>::Any(FindDirections));
        for (const int step : {Modelled, Placement}) crowns.steps.at(step).shows[ScrewAccess] = 0.5;
        for (const int last : {int{Own::Merged}, int{Connected}, int{Reduced}, int{ReducedBridge}}) {
            crowns.steps.at(last).ends = true;
            for (auto& [number, step] : crowns.steps)
                for (auto& way : step.ways)
                    if (way.to == last) way.acts.push_back(Workflow<CrownDesign>::Any(CutScrewAccesses));
        }
        return crowns;
    }();
    return table;
}

/// Around the screw, level with the platform.
xPolyDataPtr MakePlatform(const abutments::Seat& seat) {
    const abutments::Frame frame(seat.platform, seat.axis);
    std::vector<ml::vec3f> points{seat.platform};
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < abutments::Columns; ++i) {
        const double angle = 2 * std::numbers::pi * i / abutments::Columns;
        points.push_back(frame.Out({seat.radius * std::cos(angle), seat.radius * std::sin(angle), 0}));
        triangles.push_back({0, i + 1, (i + 1) % abutments::Columns + 1});
    }
    return MakeMesh(points, triangles);
}

struct ImplantCrownDesign : CrownDesign {
    AbutmentPlans profiles;  ///< only their seats and profiles count
    PerTooth<int> bases;     ///< 1 where the implant has one

    Result<xPolyDataPtr> LeadOn(int tooth, xPolyDataPtr inside, Job& job) const override {
        const auto plan = profiles.find(tooth);
        if (plan == profiles.end()) return inside;
        if (!bases.count(tooth)) inside = MakePlatform(plan->second.seat);
        return waxups::LeadToGum(plan->second.profile, inside.get(), DirectionOf(tooth), job);
    }
    static void Fields(auto&& field) {
        CrownDesign::Fields(field);
        field("EmergencyProfiles", &ImplantCrownDesign::profiles);
        field("ImplantBases", &ImplantCrownDesign::bases);
    }
};

const WorkflowTable& ImplantTable() {
    static const WorkflowTable table = [] {
        WorkflowTable crowns = Table();
        crowns.element = "ImplantCrownReconstruction";
        crowns.jaws = "ImplantCrownOpposingReconstructionsMap";
        crowns.kind = &DesignKind::Of<ImplantCrownDesign>();
        return crowns;
    }();
    return table;
}

/// Without the teeth's own surfaces.
void StartJaw(const AbutmentDesign& host, CrownDesign& crowns) {
    crowns.step = Table().steps.begin()->first;
    crowns.jaw = host.jaw;
    crowns.teeth = host.teeth;
    crowns.material = host.material;
    if (const MeshPtr other = host.Shared(AbutmentCrowns::Antagonist))
        crowns.meshes[{AbutmentCrowns::Antagonist, 0}] = other;
}

std::shared_ptr<ImplantCrownDesign> StartOnImplants(const AbutmentDesign& host) {
    constexpr float ThroughBase = 1;
    auto crowns = std::make_shared<ImplantCrownDesign>();
    StartJaw(host, *crowns);
    crowns->meshes[{Roles::Model, 0}] = host.meshes.at({AbutmentWorkflow::Gingiva, 0});
    // It ends flush with its base.
    crowns->bottoms[0] = {.HorizontalOffset = 0.01f, .AngledLength = 0.01f};
    for (const auto& [tooth, plan] : host.plans) {
        xMarginLine& margin = crowns->margins[tooth];
        margin.tooth = tooth;
        margin.points = abutments::Sample(plan.profile.controls.back());
        margin.direction = plan.seat.axis;
        crowns->profiles[tooth] = plan;
        if (host.Mesh(AbutmentWorkflow::Base, tooth)) crowns->bases[tooth] = 1;
        crowns->Set(CrownWorkflow::Prepared, tooth, AbutmentCrowns::MakeSeat(host, tooth));
        if (plan.type == 0) crowns->Set(CrownWorkflow::ScrewAccess, tooth, MakeScrewAccess(plan, ThroughBase));
    }
    return crowns;
}

}  // namespace

CrownDesign AbutmentCrowns::Begin(const AbutmentDesign& host) {
    CrownDesign crowns;
    StartJaw(host, crowns);
    std::vector<xPolyData*> surfaces{host.Mesh(AbutmentWorkflow::Gingiva)};
    for (const auto& [tooth, plan] : host.plans) {
        xMarginLine& margin = crowns.margins[tooth];
        margin.tooth = tooth;
        margin.points = abutments::Sample(plan.profile.controls.back());
        margin.direction = plan.direction;
        crowns.meshes[{CrownWorkflow::Prepared, tooth}] = host.meshes.at({AbutmentWorkflow::Stump, tooth});
        surfaces.push_back(crowns.Mesh(CrownWorkflow::Prepared, tooth));
        if (plan.params.ExtendTube && plan.type == 0)
            crowns.Set(CrownWorkflow::ScrewAccess, tooth, MakeScrewAccess(plan));
    }
    xPolyDataPtr jaw = MakePolyData();
    xMeshLibrary::MergePolys(surfaces, jaw.get(), true, false);
    crowns.Set(Roles::Model, 0, std::move(jaw));
    return crowns;
}

const WorkflowTable& AbutmentCrowns::CrownTable() {
    return Table();
}

std::unique_ptr<xReconstruction> AbutmentCrowns::Open(const std::vector<AbutmentDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const AbutmentDesign& host : hosts) start.push_back(std::make_shared<CrownDesign>(Begin(host)));
    return Guests::Open<CrownDesign>(Table(), start);
}

std::unique_ptr<xReconstruction> AbutmentCrowns::OpenOnImplants(const std::vector<AbutmentDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const AbutmentDesign& host : hosts) start.push_back(StartOnImplants(host));
    return Guests::Open<CrownDesign>(ImplantTable(), start);
}

xPolyDataPtr AbutmentCrowns::MakeSeat(const AbutmentDesign& host, int tooth) {
    const abutments::Seat& seat = host.plans.at(tooth).seat;
    xPolyData* const base = host.Mesh(AbutmentWorkflow::Base, tooth);
    return base ? abutments::MakeBaseStump(base, seat) : MakePlatform(seat);
}

namespace {

std::map<int, MeshPtr> BodiesOf(const xReconstruction& crowns, int jaw) {
    std::map<int, MeshPtr> made;
    for (const auto& [part, mesh] : dynamic_cast<const Reconstruction<CrownDesign>&>(crowns).TakeJaw(jaw).meshes)
        if (part.first == CrownWorkflow::Finished) made[part.second] = mesh;
    return made;
}

}  // namespace

std::map<int, MeshPtr> AbutmentCrowns::Finished(const xReconstruction& crowns, int jaw) {
    return BodiesOf(crowns, jaw);
}

PerTooth<int> AbutmentCrowns::Bridges(const xReconstruction& crowns, int jaw) {
    return dynamic_cast<const Reconstruction<CrownDesign>&>(crowns).TakeJaw(jaw).bodies;
}

std::map<int, MeshPtr> AbutmentCrowns::Layers(const xReconstruction& crowns, int jaw) {
    const xReconstruction& last = crowns.GetCurrent();
    return &last == &crowns ? std::map<int, MeshPtr>() : BodiesOf(last, jaw);
}

void AbutmentCrowns::Register() {
    Guests::Register<CrownDesign>(Table());
    Guests::Register<CrownDesign>(ImplantTable());
}
