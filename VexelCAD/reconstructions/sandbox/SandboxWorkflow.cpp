/*
 * Offers a hub from which tools are opened on chosen objects and to which each of them leads back.
 * Tools with a workflow of their own run as guests: an Open function copies the chosen objects
 * into a new design, and what the guest makes is left in the document. Slots and connectors also
 * have to survive going back, so their guests report each change into `placed`, and Choose moves
 * that into the plan with the next choice. Register must make the guests' tables known besides the
 * sandbox's own.
 */
#include "VexelCAD/reconstructions/sandbox/SandboxWorkflow.h"

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/sandbox/NameAfterSource.h"

using Roles::BlockoutSurface;
using Roles::Model;
using namespace SandboxWorkflow;

namespace {

using Hosts = std::vector<SandboxDesign>;

// clang-format off
const Workflow<SandboxBlockoutDesign> Undercuts =
    Workflow<SandboxBlockoutDesign>(-1, "SandboxBlockoutReconstruction", QT_TR_NOOP("Blockout"))
        .step(0, QT_TR_NOOP("Blockout"), "SandboxBlockout").makes({BlockoutSurface})
            .shows({{Model, 1}, {BlockoutSurface, 1}});
// clang-format on

/// Of what a guest has a copy.
constexpr Role Source{"SourceObjectId", TCADObjectType::Generic, "Imported"};

// This step comes first in the carving table although its number is higher than the 17 and 18 that
// follow it.
constexpr int MillingDirection = 19;

/// The last steps of crowns, for any one body.
const WorkflowTable& Carving() {
    using CrownWorkflow::Finished;
    // Static, because the table keeps a pointer to it and lives until the program ends.
    static const DesignKind kind = NameAfterSource(DesignKind::Of<CrownDesign>(), {{Finished, QT_TR_NOOP("Carved")}});
    static const auto table = [] {
        WorkflowTable made = MakeTable({-1,
                                        "SandboxCarvingReconstruction",
                                        QT_TR_NOOP("Carve Object"),
                                        "OpposingReconstructionsMap",
                                        &kind,
                                        0,
                                        {{&Steps::MillingDirection, MillingDirection},
                                         {&Steps::MillingSubtraction, 17},
                                         {&Steps::MillingEnd, 18}}});
        made.uses = {Source};
        return made;
    }();
    return table;
}

// The first chosen object, or null if nothing is chosen or the object is gone from the document.
// Callers then open their guest with an empty design.
xMeshLabel* FindChosen(const SandboxDesign& host) {
    return host.chosen.empty() ? nullptr : xDocument::GetInstance()->GetMeshLabelById(host.chosen[0]);
}

/// A copy of the chosen object, for a guest that makes something else of it.
template <class D>
void Take(const xMeshLabel* object, D& design) {
    // Without an object the design keeps its own jaw and gets no mesh.
    if (!object) return;
    design.jaw = object->GetMaxilla() ? xDocument::Maxilla : xDocument::Mandible;
    design.meshes[{Model, 0}] = PatientMesh(*object);
}

std::unique_ptr<xReconstruction> OpenBlockout(const Hosts& hosts) {
    const auto design = std::make_shared<SandboxBlockoutDesign>();
    if (const xMeshLabel* const object = FindChosen(hosts[0])) {
        Take(object, *design);
        // Reads the mesh that Take has just put into the design, so it has to come after it.
        // NameOf later builds the surface's name from `source`.
        design->up = FindUndercutDirection(*design->Mesh(Model), object->GetMaxilla());
        design->source = object->GetDisplayText();
    }
    return Guests::Open<SandboxBlockoutDesign>(Undercuts, {design});
}

/// The builder of printed models, which knows here what it works on.
const Workflow<ModelBuilderDesign>& Extrusion() {
    static const DesignKind kind =
        NameAfterSource(DesignKind::Of<ModelBuilderDesign>(), {{Model, QT_TR_NOOP("Extrusion")}});
    static const auto table = [] {
        // Changes a copy, so the builder outside the sandbox keeps its own element, kind and uses.
        auto made = ModelBuilderWorkflow::Table;
        made.element = "SandboxModelReconstruction";
        made.kind = &kind;
        made.uses.insert(Source);
        return made;
    }();
    return table;
}

std::unique_ptr<xReconstruction> OpenModel(const Hosts& hosts) {
    const auto model = std::make_shared<ModelBuilderDesign>();
    model->step = ModelBuilderWorkflow::ModelEdit;
    if (const xMeshLabel* const scan = FindChosen(hosts[0])) {
        Take(scan, *model);
        // Number 0 matches the model's part, so its name is made from this scan and gets no number
        // behind it.
        model->used[{Source, 0}] = scan->GetId();
    }
    ModelWorkflow::TakeRemembered(*model, true);
    return Guests::Open<ModelBuilderDesign>(Extrusion(), {model});
}

// Uses the last steps of the crown workflow on any bodies by entering each one as the finished
// crown of some tooth. The first object decides on the jaw and the milling direction for all of
// them.
std::unique_ptr<xReconstruction> OpenCarving(const Hosts& hosts) {
    const auto design = std::make_shared<CrownDesign>();
    design->step = MillingDirection;
    if (const xMeshLabel* const first = FindChosen(hosts[0])) {
        const bool upper = first->GetMaxilla();
        design->jaw = upper ? xDocument::Maxilla : xDocument::Mandible;
        design->millingDirection = ml::vec3f(0, 0, upper ? -1.f : 1.f);
        constexpr int Molar = 2, Jaw = 16;  // each body stands for a tooth
        // A jaw has 16 places, so objects after the sixteenth are left out.
        for (std::size_t i = 0; i < std::min<std::size_t>(hosts[0].chosen.size(), Jaw); ++i) {
            const xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(hosts[0].chosen[i]);
            if (!object) continue;
            // Starts at the third place of the jaw and wraps around, so that 16 objects get 16
            // different places. In the lower jaw the first object gets 16 + 2 = 18, the fourteenth
            // 16 + 15 = 31 and the fifteenth 16 + 0 = 16. An object that is gone leaves its place
            // empty.
            const int place = teeth::NumberOf((upper ? 0 : Jaw) + (Molar + static_cast<int>(i)) % Jaw);
            // The access alone creates the tooth with default values. The mesh and the link to its
            // source use the same number, by which the name is found later.
            design->teeth[place];
            design->meshes[{CrownWorkflow::Finished, place}] = PatientMesh(*object);
            design->used[{Source, place}] = object->GetId();
        }
    }
    return Guests::Open<CrownDesign>(Carving(), {design});
}

/// `count`: of objects.
Act<SandboxDesign> Needs(std::size_t count) {
    // Guards a way out of the hub: with fewer objects the act fails and the tool isn't entered.
    // Connectors ask for two, the other tools that use it for one.
    return [count](SandboxDesign& design, Job&) -> Status {
        if (design.chosen.size() >= count) return {};
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Choose %n object(s) first.", nullptr, static_cast<int>(count)).toStdString());
    };
}

/// What the user places on objects, also when he goes back from there.
struct Placed {
    std::vector<int> split, connected;
    ModelBuilderDesign drawn;
    ConnectorsDesign connectors;
};
// Filled while a guest for slots or connectors is open, and emptied by Choose. It holds the bodies
// along with what was placed, since the choice may have changed by the time it is read.
OfStudy<Placed> placed;

// Copies the drawing alone; the pieces cut by it are not stored in the plan.
void KeepSlots(SandboxDesign& design, const std::vector<int>& bodies, const ModelBuilderDesign& own) {
    design.split = bodies;
    design.lines = own.gingivaSlots;
    design.heights = own.gingivaHeights;
    design.bottoms = own.gingivaBottoms;
}

void KeepConnectors(SandboxDesign& design, const std::vector<int>& bodies, const ConnectorsDesign& own) {
    design.connected = bodies;
    design.connectors = own.connectors;
    ConnectorsWorkflow::CopyShapes(own, design);
}

/// The slots are kept with their pieces.
Status NeedPiece(SandboxDesign& design, Job&) {
    // Null if there is no guest or one of another kind. The loop then has nothing to visit and the
    // way fails like one without a piece.
    const auto* const splitting = dynamic_cast<const Reconstruction<ModelBuilderDesign>*>(design.guest);
    for (const ModelBuilderDesign& own : splitting ? splitting->Take() : std::vector<ModelBuilderDesign>())
        for (const auto& [part, mesh] : own.meshes)
            if (part.first == SplittingWorkflow::Piece) return KeepSlots(design, design.chosen, own), Status();
    return Fail(Failure::Kind::BadInput, QObject::tr("Subtract a slot first.").toStdString());
}

Status KeepMerged(SandboxDesign& design, Job&) {
    // Unlike NeedPiece this asks for no result: the user may leave the tool without merging, and
    // the connectors placed so far are kept.
    if (const auto* const connecting = dynamic_cast<const Reconstruction<ConnectorsDesign>*>(design.guest))
        KeepConnectors(design, design.chosen, connecting->Take().front());
    return {};
}

/// Calls `keep` with the guest's design whenever that has changed.
template <class D>
std::unique_ptr<xReconstruction> Followed(std::unique_ptr<xReconstruction> guest,
                                          const std::function<void(const D&)>& keep) {
    // The guest must be a Reconstruction of D, as the cast isn't checked. The lambda holds it by a
    // raw pointer and is registered on that same guest, whose ownership goes back to the caller.
    auto* const own = dynamic_cast<Reconstruction<D>*>(guest.get());
    own->RegisterLambda(own, [own, keep] { keep(own->Take().front()); });
    return guest;
}

std::unique_ptr<xReconstruction> OpenSplitting(const Hosts& hosts) {
    const SandboxDesign& host = hosts[0];
    // They are drawn on the first one.
    const bool isKnown = !host.split.empty() && !host.chosen.empty() && host.chosen[0] == host.split[0];
    return Followed<ModelBuilderDesign>(
        SplittingWorkflow::Open(host.chosen, isKnown ? static_cast<const DrawnSlots&>(host) : DrawnSlots()),
        [bodies = host.chosen](const ModelBuilderDesign& own) {
            placed->split = bodies;
            placed->drawn = own;
            // Only the lines with their heights and bottoms are read from here, so the meshes
            // needn't be held.
            placed->drawn.meshes.clear();
        });
}

std::unique_ptr<xReconstruction> OpenConnectors(const Hosts& hosts) {
    const SandboxDesign& host = hosts[0];
    // Here the whole list has to match, in its order, as the bodies are numbered by it: connectors
    // for 4 and 7 don't come back for 7 and 4.
    const bool isKnown = host.chosen == host.connected;
    return Followed<ConnectorsDesign>(
        ConnectorsWorkflow::Open(host.chosen, isKnown ? host.connectors : std::vector<PlacedConnector>(), host),
        [bodies = host.chosen](const ConnectorsDesign& own) {
            placed->connected = bodies;
            // Keeps the meshes, unlike the slots above, because KeepConnectors copies the
            // connectors' shapes from them.
            placed->connectors = own;
        });
}

/// What other designs lie on stays out of the plan unless it is changed here.
Result<std::vector<SandboxDesign>> Begin(const WorkflowCase&) {
    // Objects without a hash get one for their present shape, so that a later change can be told
    // from it. One that has a hash keeps it.
    for (const auto& object : FreeObjects::Find())
        if (!object->GetCadMeshHash()) object->SetCadMeshHash(FreeObjects::HashOf(*object));
    // The case isn't used: the sandbox begins with one empty design, and objects come in through
    // Choose.
    return std::vector(1, SandboxDesign());
}

constexpr auto End = QT_TR_NOOP("End Tool");

}  // namespace

QString SandboxBlockoutDesign::NameOf(const Part& part) const {
    // Other parts get an empty name from here.
    return part.first == BlockoutSurface ? source + ' ' + QObject::tr("Blockout") : QString();
}

// clang-format off
const Workflow<SandboxDesign> SandboxWorkflow::Table =
    Workflow<SandboxDesign>(32, "SandboxReconstruction", QT_TR_NOOP("SandBox"))
        .step(Hub, QT_TR_NOOP("SandBox™"), "Sandbox").hub()
            .next(Primitives, Primitives, QT_TR_NOOP("Geometric Primitives"))
            .next(CustomBar, CustomBar, QT_TR_NOOP("Custom Bar"))
            .next(CreateModel, CreateModel, QT_TR_NOOP("Model From Scan"), {Needs(1)})
            .next(VolumeFromContact, VolumeFromContact, QT_TR_NOOP("Volume From Contact Surface"))
            .next(Contouring, Contouring, QT_TR_NOOP("Volume From Manual Contours"))
            .next(BlockoutStep, BlockoutStep, QT_TR_NOOP("Blockout Surface"), {Needs(1)})
            .next(CrownRootMerge, CrownRootMerge, QT_TR_NOOP("Crown and Root Merging"))
            .next(MergeTeeth, MergeTeeth, QT_TR_NOOP("Merge Teeth"))
            .next(Boolean, Boolean, QT_TR_NOOP("Boolean Operations"))
            .next(VolumeSplitting, VolumeSplitting, QT_TR_NOOP("Volume Splitting"), {Needs(1)})
            .next(Connectors, Connectors, QT_TR_NOOP("Add Connectors"), {Needs(2)})
            .next(EditObject, EditObject, QT_TR_NOOP("Edit Object"))
            .next(EditAsVolume, EditAsVolume, QT_TR_NOOP("Edit STL As Volume"))
            .next(CarveObject, CarveObject, QT_TR_NOOP("Carve Object"), {Needs(1)})
            .next(Alignment, Alignment, QT_TR_NOOP("Object Placement"))
            .next(Text, Text, QT_TR_NOOP("Add Text"))
        .step(Boolean, QT_TR_NOOP("Boolean Operations"), "SandboxBoolean").next(0, Hub, End)
        .step(CrownRootMerge, QT_TR_NOOP("Crown and Root Merge"), "SandboxCrownRootMerge")
            .next(0, MergedTeeth, QT_TR_NOOP("Edit Model"))
        .step(MergedTeeth, QT_TR_NOOP("Edit Model"), "SandboxMergedTeeth").next(0, Hub, End)
        .step(Primitives, QT_TR_NOOP("Geometric Primitives"), "SandboxPrimitives").next(0, Hub, End)
        .step(BlockoutStep, QT_TR_NOOP("Blockout"), "").guest(OpenBlockout).leaves({BlockoutSurface}).next(0, Hub, End)
        .step(Text, QT_TR_NOOP("Text"), "SandboxText").next(0, Hub, End)
        .step(Alignment, QT_TR_NOOP("Alignment"), "SandboxAlignment").next(0, Hub, End)
        .step(MergeTeeth, QT_TR_NOOP("Merge Teeth"), "SandboxMergeTeeth").next(0, Hub, End)
        .step(VolumeSplitting, QT_TR_NOOP("Volume Splitting"), "")
            .guest(OpenSplitting)
            .leaves({SplittingWorkflow::Rest, SplittingWorkflow::Piece, SplittingWorkflow::Slot}).next(0, Hub, End, {NeedPiece})
        .step(CreateModel, QT_TR_NOOP("Create Model"), "").guest(OpenModel)
            .leaves({Model, ModelBuilderWorkflow::Die, ModelBuilderWorkflow::Replica, ModelBuilderWorkflow::Gingiva,
                     ModelBuilderWorkflow::Fixation, ModelBuilderWorkflow::OcclusorPart}).next(0, Hub, End)
        .step(EditObject, QT_TR_NOOP("Edit Object"), "SandboxEdit").next(0, Hub, End)
        .step(CustomBar, QT_TR_NOOP("Custom Bar"), "SandboxBar").next(0, Hub, End)
        .step(Contouring, QT_TR_NOOP("Contouring"), "SandboxContouring").next(0, Hub, End)
        .step(EditAsVolume, QT_TR_NOOP("Free Form Modeling"), "SandboxVolumes").next(0, Hub, End)
        .step(Connectors, QT_TR_NOOP("Connectors"), "")
            .guest(OpenConnectors).makes({ConnectorsWorkflow::Lower, ConnectorsWorkflow::Upper})
            .leaves({ConnectorsWorkflow::Merged}).next(0, Hub, End, {KeepMerged})
        .step(CarveObject, QT_TR_NOOP("Carve Object"), "").guest(OpenCarving).leaves({CrownWorkflow::Finished})
            .next(0, Hub, End)
        .step(VolumeFromContact, QT_TR_NOOP("Volume Generation"), "")
            .guest([](const Hosts&) { return GraftWorkflow::OpenVolume(); }).leaves({GraftWorkflow::Volume})
            .next(0, Hub, End);
// clang-format on

Act<SandboxDesign> SandboxWorkflow::Choose(const std::vector<int>& objects) {
    // Runs when Choose is called, not when the act does. The act holds its own copy of what was
    // placed, and the emptied store can't bring the same slots or connectors into a later choice.
    const Placed before = std::exchange(*placed, {});
    return [=](SandboxDesign& design, Job&) -> Status {
        design.chosen = objects;
        // Stored with the bodies they were placed on, not with the new choice. OpenSplitting and
        // OpenConnectors compare the two to decide whether to show them again. An empty list means
        // that nothing was placed, and the plan keeps what it has.
        if (!before.split.empty()) KeepSlots(design, before.split, before.drawn);
        if (!before.connected.empty()) KeepConnectors(design, before.connected, before.connectors);
        return {};
    };
}

void SandboxWorkflow::Register() {
    Guests::Register<SandboxBlockoutDesign>(Undercuts);
    Guests::Register<ConnectorsDesign>(ConnectorsWorkflow::Table);
    TreeGroups::Register(ConnectorsWorkflow::Table.element, [](const Role& role, const Design&) {
        // Both halves of every connector come under one heading; other roles, such as the merged
        // bodies, get null.
        const bool isHalf = role == ConnectorsWorkflow::Lower || role == ConnectorsWorkflow::Upper;
        return isHalf ? QT_TR_NOOP("Connectors") : nullptr;
    });
    Guests::Register<ModelBuilderDesign>(SplittingWorkflow::Table());
    // Carving and Extrusion build their tables on the first call and return the same object
    // afterwards, so the guests opened later use the tables registered here.
    Guests::Register<CrownDesign>(Carving());
    Guests::Register<ModelBuilderDesign>(Extrusion());
    Workflows::Register<SandboxDesign>(
        Table, "Sandbox",
        QT_TR_NOOP("<b>Requirements:<ul><li>Any objects, from files, from the plan or from other "
                   "reconstructions</ul>"),
        Begin);
}
