/*
 * Leads from implants with scan bodies to a bar, on a renumbered copy of the abutment table. Begin
 * makes an AbutmentDesign per jaw and adds a waxup if there is one; the abutment acts and
 * MakeRooms complete it, and Start turns it into a BarDesign for the guest that opens. A waxup can
 * also be designed on the way, on a second model of the jaw that TakeScanBodiesOff stores beside
 * the scan. That act has to run before DesignWaxup, which reads its result.
 */
#include "VexelCAD/reconstructions/bars/BarOnScanAbutments.h"

#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/bars/BarWaxup.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

namespace {

/// New teeth are placed on it, where the scan bodies would be in their way.
constexpr Role BareJaw{"BareJawId", TCADObjectType{15}, "Jaw Without Scan Bodies"};

/// The profiles follow the gum as it was scanned, so the scan itself stays.
Status TakeScanBodiesOff(AbutmentDesign& design, Job& job) {
    // Works on a copy of the design and takes only its model back, so that a failed removal leaves
    // the design as it was.
    AbutmentDesign bare = design;
    if (Status removed = ScanBodies::RemoveMarkersFromModel(bare, job); !removed) return removed;
    design.meshes[{BareJaw, 0}] = bare.Shared(Roles::Model);
    return {};
}

std::unique_ptr<xReconstruction> DesignWaxup(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs bare;
    for (const auto& host : hosts) {
        // Takes just the Design part of the host. Exchanging the model in this copy leaves the
        // scan in the host, where the profiles still need it.
        const auto own = std::make_shared<Design>(*host);
        own->meshes[{Roles::Model, 0}] = host->Shared(BareJaw);
        bare.push_back(own);
    }
    return BarWaxup::Open(bare);
}

/// Where the implant's base stands in the abutment, a little wider, so that the bar keeps clear of it.
Status MakeRooms(AbutmentDesign& design, Job& job) {
    constexpr float Wider = 1.02f;
    for (const auto& [tooth, plan] : design.plans) {
        xPolyData* const base = design.Mesh(AbutmentWorkflow::Base, tooth);
        // A tooth without a base mesh gets no room, which isn't treated as a failure.
        if (!base) continue;
        xPolyDataPtr room = abutments::MakeBaseStump(base, plan.seat);
        // Scales about the platform of the seat, which stays where it is: a point 2 mm from it
        // moves to 2.04 mm.
        for (ml::vec3f& p : room->Points()) p = plan.seat.platform + (p - plan.seat.platform) * Wider;
        room->PointsModified();
        // Closes the stump after it has been widened; the error names the tooth at which it
        // stopped.
        if (Status closed = xMeshLibrary::FillAllHoles(room.get(), {.taut = true}, job); !closed)
            return OfTooth(tooth, closed.error());
        design.Set(BarRoles::Room, tooth, std::move(room));
    }
    return {};
}

/// No crown stands on their margins. A shoulder there would be a groove at the gum, and the pillar's weakest place.
/// Those that the user has shaped before keep their form.
Status DropShoulders(AbutmentDesign& design, Job& job) {
    // Goes through a copy of the plans, because ShapePosts is given the design itself and may
    // change them during the loop.
    for (const auto& [tooth, plan] : AbutmentPlans(design.plans)) {
        TAbutmentParams params = plan.params;
        // A shrink value that still equals the default counts as untouched by the user. Other
        // kinds of abutment are passed over too.
        if (params.Kind != TAbutmentKind::Waxup || params.ShrinkValue != TAbutmentParams().ShrinkValue) continue;
        params.ShrinkValue = 0;
        // ShapePosts returns an act for this one tooth, which is run at once. The first failure
        // ends the loop, and teeth before it keep their new form.
        if (Status shaped = AbutmentWorkflow::ShapePosts(params, tooth)(design, job); !shaped) return shaped;
    }
    return {};
}

}  // namespace

// Casts each host to AbutmentDesign unchecked. The gum, abutments and rooms are read from it, so
// the acts that make them have to be through.
std::vector<BarDesign> BarOnScanAbutments::Start(const WorkflowTable::Designs& hosts) {
    std::vector<BarDesign> start;
    for (const auto& one : hosts) {
        const auto& host = static_cast<const AbutmentDesign&>(*one);
        BarDesign& bar = start.emplace_back();
        bar.jaw = host.jaw;
        bar.teeth = host.teeth;
        bar.implants = host.implants;
        bar.material = host.material;
        bar.meshes[{Roles::Model, 0}] = host.Shared(AbutmentWorkflow::Gingiva);
        if (const MeshPtr other = host.Shared(AbutmentCrowns::Antagonist))
            bar.meshes[{AbutmentCrowns::Antagonist, 0}] = other;
        // The waxup is handed on here already, so Open and OpenTelescopic can use the result as it
        // is.
        BarWaxup::HandOn(host, bar);
        for (const auto& [tooth, plan] : host.plans) {
            BarWorkflow::AddAbutment(bar, tooth, plan, host.Shared(AbutmentWorkflow::Abutment, tooth),
                                     host.Shared(BarRoles::Room, tooth));
            // Bases are optional, as in MakeRooms: without one the bar has no entry for the tooth.
            if (const MeshPtr base = host.Shared(AbutmentWorkflow::Base, tooth))
                bar.meshes[{BarRoles::Base, tooth}] = base;
        }
    }
    return start;
}

namespace {

std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts) {
    return BarWorkflow::Open(BarOnScanAbutments::Start(hosts));
}

std::unique_ptr<xReconstruction> OpenTelescopic(const WorkflowTable::Designs& hosts) {
    return TelescopicBar::Open(BarOnScanAbutments::Start(hosts));
}

Result<std::vector<AbutmentDesign>> Begin(const WorkflowCase& material) {
    auto start = AbutmentWorkflow::Begin(material);
    if (start)
        for (AbutmentDesign& design : *start) {
            // One jaw that fails this check fails the start for all jaws.
            if (const Status several = BarWorkflow::NeedSeveral(design); !several)
                return tl::unexpected(several.error());
            // A missing waxup is no error: the role stays empty, and one can be designed later.
            // The number of jaws is passed along with the jaw to find the right one.
            if (const MeshPtr waxup = WaxupWorkflow::WaxupOf(material, design.jaw, start->size()))
                design.meshes[{WaxupWorkflow::Waxup, 0}] = waxup;
        }
    return start;
}

}  // namespace

const WorkflowTable& BarOnScanAbutments::Table() {
    // Built once, at the first call, and kept until the program ends, so the pointer that Register
    // passes on stays valid.
    static const WorkflowTable table = [] {
        using Own = AbutmentWorkflow::Step;
        const auto& abutments = AbutmentWorkflow::Table;
        WorkflowTable own = abutments.Renumbered({{Own::ScanBodies, RegisterScanAbutment},
                                                  {Own::EmergenceProfiles, EditEmergenceProfile},
                                                  {Own::Abutments, Abutments},
                                                  {Own::ModelSetup, ModelBuilder}});
        own.type = 17;
        own.element = "BarScanAbutmentReconstruction";
        own.name = QT_TR_NOOP("Scan Abutment Bar");
        own.jaws = "BSAOpposingReconstructionsMap";
        own.pontics = false;
        own.waxup = own.waxes = true;
        own.steps.at(RegisterScanAbutment).shows[WaxupWorkflow::Waxup] = 0;
        // The acts that finish the abutments, with MakeRooms after them. Both ways to a bar need
        // this list.
        std::vector<WorkflowTable::AnyAct> make = abutments.steps.at(Own::Abutments).ways.front().acts;
        make.push_back(Workflow<AbutmentDesign>::Any(MakeRooms));
        // Its pillars are within the band, and needn't be shaped.
        auto& profiles = own.steps.at(EditEmergenceProfile).ways;
        profiles.front().acts.push_back(Workflow<AbutmentDesign>::Any(DropShoulders));
        const auto isTelescopic = [](const auto& way) { return way.choice == 1; };
        // The table has to have a way with choice 1, since the result of the search isn't checked.
        // Its acts are copied and extended; the way itself stays in the list.
        std::vector<WorkflowTable::AnyAct> within = std::ranges::find_if(profiles, isTelescopic)->acts;
        // The telescopic way skips the step Abutments, so it has to finish the abutments itself.
        // `make` is copied here before it is moved into that step's way below; the other way
        // round, nothing would be left to copy.
        within.insert(within.end(), make.begin(), make.end());
        profiles.push_back({4, Telescopic, QT_TR_NOOP("Telescopic Bar"), std::move(within), {}});
        own.steps.at(Abutments).ways = {{0, BarStep, QT_TR_NOOP("Next Step"), std::move(make), {}}};
        auto& bar = own.steps[BarStep];
        bar.title = QT_TR_NOOP("Bar Construction");
        bar.makes = {AbutmentWorkflow::Gingiva, AbutmentWorkflow::Abutment, BarRoles::Room};
        bar.guest = Open;
        // Copies what the bar's step makes, so going by either step deals with the same roles;
        // title and guest are then replaced.
        auto& telescopic = own.steps[Telescopic] = bar;
        telescopic.title = QT_TR_NOOP("Telescopic Bar");
        telescopic.guest = OpenTelescopic;
        // Counted before AddSteps gets the table: all acts of the first way but the last, so three
        // acts give 2. The list must not be empty, or the unsigned difference wraps round.
        const auto checks = own.steps.at(RegisterScanAbutment).ways.front().acts.size() - 1;
        BarWaxup::AddSteps(own, RegisterScanAbutment, checks, WaxupEdit, Step::DigitalWaxup, DesignWaxup);
        // Has to come after AddSteps: `at` throws if the step isn't there yet.
        own.steps.at(Step::DigitalWaxup).makes.insert(BareJaw);
        // Each way into the digital waxup gets the act at its end, so the bare jaw is ready when
        // DesignWaxup opens; ways that lead elsewhere don't spend time on it.
        for (auto& way : own.steps.at(RegisterScanAbutment).ways)
            if (way.to == Step::DigitalWaxup) way.acts.push_back(Workflow<AbutmentDesign>::Any(TakeScanBodiesOff));
        return own;
    }();
    return table;
}

void BarOnScanAbutments::Register() {
    BarWorkflow::Register();
    Workflows::Register({&Table(),
                         [](const WorkflowCase& material) {
                             // On success each design is copied into a shared pointer, as the
                             // table's acts and guests take them; an error passes through `map`
                             // unchanged.
                             return Begin(material).map([](const std::vector<AbutmentDesign>& start) {
                                 WorkflowTable::Designs designs;
                                 for (const AbutmentDesign& one : start)
                                     designs.push_back(std::make_shared<AbutmentDesign>(one));
                                 return designs;
                             });
                         },
                         "Bar",
                         QT_TR_NOOP("<b>IMPLANT LIBRARY</b> workflow that includes:<ul>"
                                    "<li>Embedded Digital Waxup feature, in case not already present a waxup scan"
                                    "<li>Conventional Bar structures (pillars & beams based)"
                                    "<li>Innovative Telescopical Bar structures (profile extrusion based)"
                                    "<li>Direct overdenture creation based on waxup</ul>"),
                         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<AbutmentDesign>>(t); }});
}
