/*
 * Builds two workflows that go from planned implants to abutments and then to hollow crowns over
 * them, one with library teeth and one with a scanned waxup. Both tables start as a renumbered
 * abutment workflow with a blockout step put in before the crowns. The crowns are made by a guest
 * with a table of its own, whose designs are copied from the host's when it opens. On the way
 * there the direction off the abutments must be found first, then the blockout surface, and last
 * the jaw cut from it. The tables are static, because guests and registrations keep references to
 * them.
 */
#include "VexelCAD/reconstructions/shells/EggShell.h"

#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/shells/ShellCrowns.h"
#include "VexelCAD/reconstructions/waxups/CoverSeats.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using AbutmentWorkflow::Gingiva;
using Roles::BlockoutSurface;
using WaxupWorkflow::Waxup;

namespace {

const WorkflowTable& Shells() {
    static const WorkflowTable table =
        MakeShellCrowns("EggShellCrownReconstruction", "ESCOpposingReconstructionsMap", DesignKind::Of<ShellDesign>());
    return table;
}

// CoverSeats gives back a list of numbers, but an act returns a plain Status, so the list is
// dropped here and a failure is passed on.
Status CoverAbutments(CrownDesign& design, Job& job) {
    const SeatCover how{
        .question = QT_TR_NOOP("The abutments come through the waxup: %1. The crowns will be wider there. To keep "
                               "their shape, make the abutments lower or narrower.\n\nGo on all the same?"),
        .waxEndsAbove = true};
    return CoverSeats(design, how, job).map([](const std::vector<int>&) {});
}

// Differs from Shells in its first step alone, whose way on takes the shapes from the waxup.
const WorkflowTable& WaxupShells() {
    static const WorkflowTable table = [] {
        WorkflowTable own = MakeShellCrowns("EggShellWaxupCrownReconstruction", "ESWCOpposingReconstructionsMap",
                                            DesignKind::Of<ShellDesign>());
        auto& first = own.steps.begin()->second;
        first.makes.insert(Waxup);
        auto& acts = first.ways.front().acts;
        // The last act is replaced, not followed, so the list must not be empty here. The two acts
        // added below run after TakeWaxup, in the order in which they are written.
        acts.back() = Workflow<CrownDesign>::Any(WaxupWorkflow::TakeWaxup);  // which placed crowns
        for (const auto act : {CoverAbutments, WaxupWorkflow::OpenFolded})
            acts.push_back(Workflow<CrownDesign>::Any(act));
        return own;
    }();
    return table;
}

// Gives the guest one design for each host, in the same order. The casts rely on the hosts being
// made by EggShell::Begin, whose designs derive from AbutmentDesign.
std::unique_ptr<xReconstruction> OpenShells(const WorkflowTable& table, const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto shells = std::make_shared<ShellDesign>();
        // Assigns the CrownDesign part alone; what ShellDesign adds keeps its defaults.
        static_cast<CrownDesign&>(*shells) = AbutmentCrowns::Begin(static_cast<const AbutmentDesign&>(*host));
        // Hosts of the library workflow have no waxup, and their shells then begin without that
        // entry.
        if (const MeshPtr waxup = host->Shared(Waxup)) shells->meshes[{Waxup, 0}] = waxup;
        start.push_back(shells);
    }
    return Guests::Open<CrownDesign>(table, start);
}

// Adds up the directions of the plans and scales the sum to length 1, so unit directions count
// alike: (0, 0, 1) and (0, 1, 0) give about (0, 0.71, 0.71). It runs on the way into the blockout
// step, because TakeBlockout reads the result.
Status FindWayOff(EggShellDesign& design, Job&) {
    ml::vec3f up;
    for (const auto& [tooth, plan] : design.plans) up += plan.direction;
    design.up = ml::vec3d(ml::normalized(up));
    return {};
}

/// Without the base that closes it.
xPolyDataPtr UpperSide(xPolyData& closed, const ml::vec3d& up) {
    // A cosine: triangles stay whose normal is less than 120 degrees from up. An upright wall has
    // 0 and stays, as does one that overhangs by 20 degrees (-0.34), while a flat base has -1 and
    // goes.
    constexpr double Base = -0.5;
    const auto points = closed.Points();
    std::vector<ml::triangle_ids> seen;
    for (const ml::triangle_ids& t : closed.Triangles()) {
        const ml::vec3d a(points[t[0]]), normal = cross(ml::vec3d(points[t[1]]) - a, ml::vec3d(points[t[2]]) - a);
        // Comparing with the length of the normal saves a division. A triangle without area has a
        // zero normal, fails the strict comparison and is dropped too.
        if (dot(normal, up) > Base * length(normal)) seen.push_back(t);
    }
    xPolyDataPtr upper = MakeMesh(points, seen);
    // Leaving triangles out can split the surface, so just its biggest piece is kept, written back
    // into the same mesh.
    xMeshLibrary::ExtractBiggestMesh(upper.get(), upper.get(), nullptr, false);
    return upper;
}

/// Shells come off the jaw without its undercuts, and the abutments stand in it.
Status TakeBlockout(EggShellDesign& design, Job&) {
    // Reads the blockout surface without a check, so the act that provides it has to run before
    // this one. If the jaw can't be opened, the gum that the design had stays in place.
    auto jaw = AbutmentWorkflow::OpenAround(design, UpperSide(*design.Mesh(BlockoutSurface), design.up));
    if (!jaw) return tl::unexpected(jaw.error());
    design.meshes[{Gingiva, 0}] = std::move(*jaw);
    return {};
}

// Keeps a reference to shells in the guest function, so that table must live as long as the one
// returned. Both callers pass a static one.
WorkflowTable MakeTable(int type, const char* element, const char* name, const char* jaws,
                        const WorkflowTable& shells) {
    // The numbers of the steps in these workflows. Blockout alone has no counterpart in the
    // abutment workflow; it is added below, between Freeform and Shell.
    enum Own : int {
        RegisterScanAbutment = 0,
        EditProfile = 4,
        Abutments = 8,
        Freeform = 10,
        Blockout = 11,
        Shell = 12,
        Model = 16
    };
    const auto any = &Workflow<EggShellDesign>::Any;
    WorkflowTable own = AbutmentWorkflow::Table.Renumbered({{AbutmentWorkflow::ScanBodies, RegisterScanAbutment},
                                                            {AbutmentWorkflow::EmergenceProfiles, EditProfile},
                                                            {AbutmentWorkflow::Abutments, Abutments},
                                                            {AbutmentWorkflow::Finished, Freeform},
                                                            {AbutmentWorkflow::Crowns, Shell},
                                                            {AbutmentWorkflow::ModelSetup, Model}});
    own.type = type;
    own.element = element;
    own.name = name;
    own.jaws = jaws;
    own.kind = &DesignKind::Of<EggShellDesign>();
    own.markers = false;  // the plan has the implants
    own.steps.at(RegisterScanAbutment).title = QT_TR_NOOP("Register Scan Abutment");
    auto& freeform = own.steps.at(Freeform);
    freeform.title = QT_TR_NOOP("Abutment Freeform");
    // This way is turned to the new step instead of where it led before. Its own acts stay, and
    // FindWayOff runs after them.
    auto& toBlockout = freeform.ways.front();
    toBlockout.to = Blockout;
    toBlockout.label = QT_TR_NOOP("Next Step");
    toBlockout.acts.push_back(any(FindWayOff));
    auto& blockout = own.steps[Blockout];
    blockout.title = QT_TR_NOOP("Blockout");
    blockout.panel = "ShellBlockout";
    blockout.makes = {AbutmentWorkflow::Stump, BlockoutSurface};
    blockout.shows = {{Roles::Model, 1}, {AbutmentWorkflow::Abutment, 1}, {BlockoutSurface, 1}};
    // The order matters: TakeBlockout uses the surface that the act before it has to provide.
    blockout.ways = {
        {0, Shell, QT_TR_NOOP("Egg Shell"), {any(::Blockout::Need<EggShellDesign>), any(TakeBlockout)}, {}}};
    auto& last = own.steps.at(Shell);
    last.title = QT_TR_NOOP("Egg Shell");
    last.makes = {Gingiva};
    // Runs when the step opens, so the shells start from the abutments as they are then.
    last.guest = [&shells](const auto& hosts) { return OpenShells(shells, hosts); };
    return own;
}

// One function serves both workflows: whether a waxup is asked for is read from the table when a
// case begins. The table is held by reference and must therefore be static.
void Offer(const WorkflowTable& table, const char* picture, const char* description) {
    Workflows::Register(
        {&table, [&table](const WorkflowCase& material) { return EggShell::Begin(material, table.waxup); }, picture,
         description, [](const WorkflowTable& t) { return std::make_unique<Reconstruction<AbutmentDesign>>(t); }});
}

}  // namespace

const WorkflowTable& EggShell::FromLibrary() {
    static const WorkflowTable table =
        MakeTable(12, "EggShellReconstruction", QT_TR_NOOP("Healing Abutment + Egg Shell"),
                  "ESOpposingReconstructionsMap", Shells());
    return table;
}

const WorkflowTable& EggShell::FromWaxup() {
    static const WorkflowTable table = [] {
        WorkflowTable own =
            MakeTable(18, "EggShellWaxupReconstruction", QT_TR_NOOP("Healing Abutment + Egg Shell Waxup"),
                      "ESWOpposingReconstructionsMap", WaxupShells());
        // Lists the waxup in the first step with 0, where parts shown in full have 1.
        own.steps.begin()->second.shows[Waxup] = 0;
        // Offer hands this flag to Begin, which then refuses a case without a waxup.
        own.waxup = true;
        return own;
    }();
    return table;
}

// The first failure ends it and no design is returned, even if another jaw was already done.
Result<WorkflowTable::Designs> EggShell::Begin(const WorkflowCase& material, bool fromWaxup) {
    const auto planned = ProvisionalWorkflow::OnPlannedImplants(material);
    if (!planned) return tl::unexpected(planned.error());
    auto start = AbutmentWorkflow::Begin(*planned);
    if (!start) return tl::unexpected(start.error());
    WorkflowTable::Designs designs;
    for (const AbutmentDesign& one : *start) {
        const auto design = std::make_shared<EggShellDesign>();
        // Copies the abutment part; up and blockout keep their defaults until their steps.
        static_cast<AbutmentDesign&>(*design) = one;
        for (const auto& [tooth, kind] : design->teeth) {
            // Pontics have no implant of their own, and looking one up in the plan would throw.
            if (kind.type == Tooth::Type::Pontic) continue;
            // A reference into the design, so what Remember does to the registration is kept
            // there.
            xMarkerRegistration& implant = design->implants[tooth] = planned->implants.at(tooth);
            ScanBodies::Remember(implant, *design->Mesh(Roles::Model));
            if (const MeshPtr body = ScanBodies::Placed(implant, ImplantPart::Implant))
                design->meshes[{Roles::Implant, tooth}] = body;
        }
        if (fromWaxup) {
            const MeshPtr waxup = WaxupWorkflow::WaxupOf(material, design->jaw, start->size());
            // With two jaws, one lacking waxup is enough to refuse the case.
            if (!waxup)
                return Fail(Failure::Kind::BadInput, QObject::tr("Choose the scan of the waxup.").toStdString());
            design->meshes[{Waxup, 0}] = waxup;
        }
        designs.push_back(design);
    }
    return designs;
}

void EggShell::Register() {
    // The guests' tables are registered apart from the two workflows that are offered, since they
    // are tables of their own.
    for (const WorkflowTable* const table : {&Shells(), &WaxupShells()}) Guests::Register<CrownDesign>(*table);
    Offer(FromLibrary(), "HealingAbutmentEggShell",
          QT_TR_NOOP("<b>GUIDED SURGERY PLANNING BASED</b> prosthetic workflow that includes:<ul>"
                     "<li>Definitive healing custom abutments based virtual scanbodies (from planning) and implant "
                     "libraries<li>Direct egg - shell overlay relining Crowns & Bridges, based on teeth "
                     "libraries</ul>"));
    Offer(FromWaxup(), "HealingAbutmentEggShellWaxup",
          QT_TR_NOOP("<b>GUIDED SURGERY PLANNING BASED</b> prosthetic workflow that includes:<ul>"
                     "<li>Definitive healing custom abutments based virtual scanbodies (from planning) and implant "
                     "libraries<li>Direct egg - shell overlay relining Crowns & Bridges, based on template waxup "
                     "scans</ul>"));
}
