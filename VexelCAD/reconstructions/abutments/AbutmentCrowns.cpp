/*
 * Turns designs of abutments into starting designs for crowns, and reads the crowns back when they
 * are made. Begin puts crowns on abutments: their stumps are the prepared teeth and are merged
 * with the gum into the model. StartOnImplants leaves the abutment out: the crown sits on the base
 * or platform, and LeadOn later brings its inside up through the gum. Both take the margin from
 * the last contour of the emergence profile. Finished, Bridges and Layers look up the results by
 * jaw and tooth.
 */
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

/// Around the screw, level with the platform.
xPolyDataPtr MakePlatform(const abutments::Seat& seat) {
    const abutments::Frame frame(seat.platform, seat.axis);
    std::vector<ml::vec3f> points{seat.platform};
    std::vector<ml::triangle_ids> triangles;
    // A fan around point 0, the platform's centre. The remainder closes it: the last triangle ends
    // at point 1 again.
    for (int i = 0; i < abutments::Columns; ++i) {
        const double angle = 2 * std::numbers::pi * i / abutments::Columns;
        points.push_back(frame.Out({seat.radius * std::cos(angle), seat.radius * std::sin(angle), 0}));
        triangles.push_back({0, i + 1, (i + 1) % abutments::Columns + 1});
    }
    return MakeMesh(points, triangles);
}

/// Without the teeth's own surfaces.
void StartJaw(const AbutmentDesign& host, CrownDesign& crowns) {
    crowns.jaw = host.jaw;
    crowns.teeth = host.teeth;
    crowns.material = host.material;
    // Without an antagonist no entry is made, rather than one that holds null.
    if (const MeshPtr other = host.Shared(AbutmentCrowns::Antagonist))
        crowns.meshes[{AbutmentCrowns::Antagonist, 0}] = other;
}

std::shared_ptr<ImplantCrownDesign> StartOnImplants(const AbutmentDesign& host) {
    constexpr float ThroughBase = 1;
    auto crowns = std::make_shared<ImplantCrownDesign>();
    StartJaw(host, *crowns);
    // The gum is shared with the host and must exist, as `at` throws otherwise. It is the whole
    // model here; there are no stumps to merge into it.
    crowns->meshes[{Roles::Model, 0}] = host.meshes.at({AbutmentWorkflow::Gingiva, 0});
    // It ends flush with its base.
    crowns->bottoms[0] = {.HorizontalOffset = 0.01f, .AngledLength = 0.01f};
    for (const auto& [tooth, plan] : host.plans) {
        xMarginLine& margin = crowns->margins[tooth];
        margin.tooth = tooth;
        margin.points = abutments::Sample(plan.profile.controls.back());
        // The implant's axis, where Begin takes the plan's own direction: without an abutment
        // between them the crown follows the implant.
        margin.direction = plan.seat.axis;
        // LeadOn needs the seat and the profile again when the host is no longer at hand.
        crowns->profiles[tooth] = plan;
        // Teeth without a base get no entry at all, since LeadOn asks whether there is one and not
        // for its value.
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
    // Plain pointers: the meshes stay owned by the host and by `crowns`, and both outlive the
    // merging below.
    std::vector<xPolyData*> surfaces{host.Mesh(AbutmentWorkflow::Gingiva)};
    for (const auto& [tooth, plan] : host.plans) {
        xMarginLine& margin = crowns.margins[tooth];
        margin.tooth = tooth;
        margin.points = abutments::Sample(plan.profile.controls.back());
        margin.direction = plan.direction;
        crowns.meshes[{CrownWorkflow::Prepared, tooth}] = host.meshes.at({AbutmentWorkflow::Stump, tooth});
        surfaces.push_back(crowns.Mesh(CrownWorkflow::Prepared, tooth));
        // Only type 0 has a screw channel, and the crown is opened for it only where the tube is
        // to be extended.
        if (plan.params.ExtendTube && plan.type == 0)
            crowns.Set(CrownWorkflow::ScrewAccess, tooth, MakeScrewAccess(plan));
    }
    xPolyDataPtr jaw = MakePolyData();
    xMeshLibrary::MergePolys(surfaces, jaw.get(), true, false);
    crowns.Set(Roles::Model, 0, std::move(jaw));
    return crowns;
}

// A tooth without a plan, such as a pontic, gets its inside back unchanged. Without a base the
// given inside is dropped for a flat platform, and from there or from the base the surface is led
// along the profile to the gum.
Result<xPolyDataPtr> ImplantCrownDesign::LeadOn(int tooth, xPolyDataPtr inside, Job& job) const {
    const auto plan = profiles.find(tooth);
    if (plan == profiles.end()) return inside;
    if (!bases.count(tooth)) inside = MakePlatform(plan->second.seat);
    return waxups::LeadToGum(plan->second.profile, inside.get(), DirectionOf(tooth), job);
}

std::unique_ptr<xReconstruction> AbutmentCrowns::Open(const std::vector<AbutmentDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const AbutmentDesign& host : hosts) start.push_back(std::make_shared<CrownDesign>(Begin(host)));
    return Guests::Open<CrownDesign>(Guests::Get("CrownBridgeAbutmentReconstruction"), start);
}

std::unique_ptr<xReconstruction> AbutmentCrowns::OpenOnImplants(const std::vector<AbutmentDesign>& hosts) {
    WorkflowTable::Designs start;
    // The pointer is handed on as it is. A copy into a plain CrownDesign, as Open makes from
    // Begin, would lose the profiles, the bases and the override of LeadOn.
    for (const AbutmentDesign& host : hosts) start.push_back(StartOnImplants(host));
    return Guests::Open<CrownDesign>(Guests::Get("ImplantCrownReconstruction"), start);
}

// The tooth must have a plan, as `at` throws otherwise.
xPolyDataPtr AbutmentCrowns::MakeSeat(const AbutmentDesign& host, int tooth) {
    const abutments::Seat& seat = host.plans.at(tooth).seat;
    xPolyData* const base = host.Mesh(AbutmentWorkflow::Base, tooth);
    return base ? abutments::MakeBaseStump(base, seat) : MakePlatform(seat);
}

namespace {

// The cast throws std::bad_cast for a reconstruction that doesn't hold crown designs. A bridge has
// its body under one of its teeth only; Bridges tells which.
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
    // Pressing over the crowns makes a later reconstruction the current one. If the crowns are
    // still current themselves, nothing lies over them and the result is empty.
    const xReconstruction& last = crowns.GetCurrent();
    return &last == &crowns ? std::map<int, MeshPtr>() : BodiesOf(last, jaw);
}
