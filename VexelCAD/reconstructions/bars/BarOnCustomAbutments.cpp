/*
 * Derives the table of this workflow from that of waxups on bases, and adds two steps that open a
 * bar or a telescopic bar as a guest. On the way there MakeRooms and OpenGum leave a room for each
 * crowned tooth and an opened gum in the host design. Start then builds one BarDesign per jaw from
 * these, so both acts have to run before it. StartUnderWaxup also hands on the waxup, for either
 * kind of bar.
 */
#include "VexelCAD/reconstructions/bars/BarOnCustomAbutments.h"

#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/reconstructions/bars/BarWaxup.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

// Keys of the table's steps. Those that come from the waxup table get their numbers through
// Renumbered; BarStep and Telescopic are added in Table, and Edited and Designed are passed to
// BarWaxup::AddSteps.
enum Own : int {
    Margins = 0,
    CrownBottoms = 2,
    EditEmergenceProfile = 5,
    ScrewAccesses = 6,
    Abutments = 8,
    BarStep = 9,
    Telescopic = 25,
    Edited = 27,
    Designed = 32,
    ModelBuilder = 33
};

}  // namespace

Status BarOnCustomAbutments::MakeRooms(CrownDesign& design, Job& job) {
    constexpr float Wider = 1.02f, Deep = 5;
    for (const int tooth : design.Crowned()) {
        xPolyDataPtr room = MakePolyData();
        // A copy, because the room is scaled and extruded in place and the tooth's Bottom has to
        // keep its size.
        xMeshLibrary::CopyMesh(design.Mesh(Bottom, tooth), room.get(), false, false);
        const ml::vec3f middle = abutments::Middle(design.margins.at(tooth).points);
        // Scales about the middle of the margin, so the gap grows with the distance from it: a
        // point 3 mm away moves to 3.06 mm, one at the middle stays.
        for (ml::vec3f& p : room->Points()) p = middle + (p - middle) * Wider;
        room->PointsModified();
        xMeshLibrary::ExtrudeMesh(room.get(), Deep, design.DirectionOf(tooth).data(), true, true, 1);
        // Comes after the extrusion, so that the lengthened shape is what gets closed; a room has
        // to be a closed body. A failure ends the loop, with the rooms of earlier teeth already
        // set.
        if (Status closed = xMeshLibrary::FillAllHoles(room.get(), {.taut = true}, job); !closed)
            return OfTooth(tooth, closed.error());
        design.Set(BarRoles::Room, tooth, std::move(room));
    }
    return {};
}

/// Without the scanned bases, which are within the abutments now.
static Status OpenGum(CrownDesign& design, Job&) {
    // Each tooth's opening is cut into the result of the one before, so the last mesh has them
    // all. Roles::Model keeps the uncut scan; without channels, Gum is that same mesh.
    MeshPtr gum = design.Shared(Roles::Model);
    for (const auto& [tooth, plan] : static_cast<const WaxupBridgeDesign&>(design).channels) {
        // The last control ring of the profile serves as the margin, so a profile without controls
        // can't be used here. Its middle and the plan's direction give the axis of the cut.
        const abutments::Ring margin = abutments::Sample(plan.profile.controls.back());
        auto open = abutments::OpenGum(gum.get(), {abutments::Middle(margin), plan.direction}, margin);
        if (!open) return OfTooth(tooth, open.error());
        gum = MeshPtr(std::move(*open));
    }
    design.meshes[{BarRoles::Gum, 0}] = gum;
    return {};
}

// Casts each host to WaxupBridgeDesign unchecked, so it takes no other kind. The bars come out in
// the order of the hosts.
std::vector<BarDesign> BarOnCustomAbutments::Start(const WorkflowTable::Designs& hosts) {
    std::vector<BarDesign> start;
    for (const auto& one : hosts) {
        const auto& host = static_cast<const WaxupBridgeDesign&>(*one);
        BarDesign& bar = start.emplace_back();
        bar.jaw = host.jaw;
        bar.teeth = host.teeth;
        bar.implants = host.implants;
        bar.material = host.material;
        // The opened gum becomes the model of the bar, so that later steps work on a jaw without
        // the scanned bases.
        bar.meshes[{Roles::Model, 0}] = host.Shared(BarRoles::Gum);
        if (const MeshPtr other = host.Shared(Antagonist)) bar.meshes[{Antagonist, 0}] = other;
        for (const auto& [tooth, channel] : host.channels) {
            // With bottoms filled, MakeBarInfo writes the parameters of the inside instead of the
            // material's usual minimal thickness.
            bar.bottoms[tooth] = host.BottomOf(tooth);
            // Copied, as the host is const and keeps its own type; only the bar's plan may be
            // closed.
            abutments::Plan plan = channel;
            constexpr int Closed = 1;
            if (!plan.params.ExtendTube) plan.type = Closed;
            BarWorkflow::AddAbutment(bar, tooth, plan, host.Shared(WaxupAbutments::Abutment, tooth),
                                     host.Shared(BarRoles::Room, tooth));
        }
    }
    return start;
}

namespace {

/// With the waxup of what the patient will wear over the bar.
std::vector<BarDesign> StartUnderWaxup(const WorkflowTable::Designs& hosts) {
    std::vector<BarDesign> start = BarOnCustomAbutments::Start(hosts);
    // Pairing by index holds because Start makes exactly one bar for each host, in the same order.
    for (std::size_t i = 0; i < start.size(); ++i) BarWaxup::HandOn(*hosts[i], start[i]);
    return start;
}

std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts) {
    return BarWorkflow::Open(StartUnderWaxup(hosts));
}

std::unique_ptr<xReconstruction> OpenTelescopic(const WorkflowTable::Designs& hosts) {
    return TelescopicBar::Open(StartUnderWaxup(hosts));
}

/// Abutments can follow what was placed over them.
bool HasToothOverEach(const Design& design) {
    // A single crowned tooth without a mesh withholds the way that uses this test; with no crowned
    // teeth it passes.
    return std::ranges::all_of(static_cast<const CrownDesign&>(design).Crowned(),
                               [&](int tooth) { return design.Mesh(BarWaxup::Tooth, tooth); });
}

Status TakeTeeth(CrownDesign& design, Job&) {
    // The waxup's teeth stand in the role of finished crowns, where the acts that follow in the
    // same way can find them. The meshes are shared, not copied.
    for (const int tooth : design.Crowned()) design.meshes[{Merged, tooth}] = design.Shared(BarWaxup::Tooth, tooth);
    return {};
}

Result<std::vector<CrownDesign>> BeginOnBases(const WorkflowCase& material) {
    auto start = WaxupWorkflow::BeginAnyhow(material);
    // One jaw that doesn't pass NeedSeveral fails the whole start, even if the other would do. An
    // error of BeginAnyhow is returned as it is.
    if (start)
        for (const CrownDesign& design : *start)
            if (Status enough = BarWorkflow::NeedSeveral(design); !enough) return tl::unexpected(enough.error());
    return start;
}

}  // namespace

const WorkflowTable& BarOnCustomAbutments::Table() {
    static const WorkflowTable table = [] {
        const auto any = &Workflow<CrownDesign>::Any;
        // As waxups on such bases begin, only that no crown is needed.
        const WorkflowTable& waxup = Restorations::Table(Restorations::WaxedOnBases);
        WorkflowTable own = waxup.Renumbered({{0, Margins},
                                              {2, CrownBottoms},
                                              {4, EditEmergenceProfile},
                                              {6, ScrewAccesses},
                                              {9, Own::Abutments},
                                              {23, ModelBuilder}});
        own.type = 16;
        own.element = "BarCustomAbutmentReconstruction";
        own.name = QT_TR_NOOP("Scanned TiBase Bar");
        own.jaws = "BCAOpposingReconstructionsMap";
        own.pontics = false;
        own.steps.at(Margins).ways.front().label = QT_TR_NOOP("Bar");
        BarWaxup::AddSteps(own, Margins, 1, Edited, Designed, WaxupWorkflow::DesignWaxup);
        // Read from the waxup table under its old number 2, by position: it has to stay the first
        // act of the first way there.
        const auto needBottoms = waxup.steps.at(2).ways.front().acts.front();
        // Both ways check the bottoms first. Choice 0 places the channels at once and skips the
        // profiles; choice 1 leaves the channels to the way out of EditEmergenceProfile, so they
        // are there in either case when ScrewAccesses opens.
        own.steps.at(CrownBottoms).ways = {
            {0, ScrewAccesses, QT_TR_NOOP("Screw Access"), {needBottoms, any(WaxupBridge::PlaceChannels)}, {}},
            {1,
             EditEmergenceProfile,
             QT_TR_NOOP("Emergence Profile"),
             {needBottoms, any(GumSteps::ProposeProfiles)},
             {}}};
        own.steps.at(EditEmergenceProfile).ways = {
            {0,
             ScrewAccesses,
             QT_TR_NOOP("Next Step"),
             {any(WaxupLimits::NeedProfiles), any(GumSteps::LeadInsides), any(WaxupBridge::PlaceChannels)},
             {}}};
        own.steps.at(ScrewAccesses).shows = {{Roles::Model, 1}, {Bottom, 1}, {ScrewAccess, 1}};
        own.steps.at(Own::Abutments).ways = {{0, BarStep, QT_TR_NOOP("Next Step"), {any(MakeRooms), any(OpenGum)}, {}}};
        // Its pillars are within the band, and needn't be shaped.
        auto& screws = own.steps.at(ScrewAccesses).ways;
        // Relies on at least two ways, the anatomical one last. It is taken off, the way before it
        // is copied for the telescopic bar, and both are put back, which leaves the anatomical way
        // at the end.
        WorkflowTable::Way anatomical = screws.back();
        screws.pop_back();
        WorkflowTable::Way within = screws.back();
        within.choice += 1;
        within.to = Telescopic;
        within.label = QT_TR_NOOP("Telescopic Bar");
        // This way goes past the step Own::Abutments, whose way would otherwise make the rooms and
        // the gum that Start needs.
        for (const auto& act : {any(MakeRooms), any(OpenGum)}) within.acts.push_back(act);
        screws.push_back(within);
        // Put in front, so that the teeth are in place before the acts that were there already
        // run.
        anatomical.acts.insert(anatomical.acts.begin(), any(TakeTeeth));
        anatomical.when = HasToothOverEach;
        screws.push_back(anatomical);
        own.steps.at(Own::Abutments).makes.insert(Merged);
        auto& bar = own.steps[BarStep];
        bar.title = QT_TR_NOOP("Bar Construction");
        bar.makes = {BarRoles::Room, BarRoles::Gum};
        bar.guest = Open;
        // Starts as a copy of the bar's step, so it has to follow the settings above; then title
        // and guest are replaced. It also lists the abutments among what it makes, as its way
        // doesn't stop at their own step.
        auto& telescopic = own.steps[Telescopic] = bar;
        telescopic.title = QT_TR_NOOP("Telescopic Bar");
        telescopic.makes.insert({WaxupAbutments::Abutment, WaxupAbutments::Top});
        telescopic.guest = OpenTelescopic;
        return own;
    }();
    return table;
}

void BarOnCustomAbutments::Register() {
    // The design type has to match the casts in OpenGum and Start.
    OfferCrowns<WaxupBridgeDesign>(
        Table(), Margins, "Bar",
        QT_TR_NOOP("<b>SCANNED TiBase/Abutments</b> workflow that includes:<ul>"
                   "<li>Embedded Digital Waxup feature, in case not already present a waxup scan"
                   "<li>Conventional Bar structures (pillars & beams based)"
                   "<li>Innovative Telescopical Bar structures (profile extrusion based)"
                   "<li>Direct overdenture creation based on waxup</ul>"),
        BeginOnBases);
}
