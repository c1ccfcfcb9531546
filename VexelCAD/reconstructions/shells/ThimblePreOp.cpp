/*
 * Adds the preparation of whole teeth to the shared pre-op steps, and leads from there to crowns,
 * shells, a mock-up or a printable model. Shrink fills the Prepared meshes from the margins;
 * MakeThimble then joins them with the gum to the Thimble jaw and cuts the crowns at their necks.
 * Crowns and shells run as guest workflows on designs that BeginCrowns derives from that jaw, so
 * MakeThimble has to come before them. The model guest starts from the bare Gum instead, and
 * PutOnModel later takes its result back and unites it with the preparations.
 */
#include "VexelCAD/reconstructions/shells/ThimblePreOp.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/thimbles/Preparation.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/shells/PreOpSteps.h"
#include "VexelCAD/reconstructions/shells/ShellCrowns.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using PreOpSteps::Own;
using Roles::Model;
using ThimblePreOp::PrintedModel;

namespace {

/// The jaw without the teeth that get something new.
constexpr Role Gum{"ThimbleGumId", TCADObjectType::Generic, "Gingiva"};

// Passed to Shrink when the wizard leaves the insert directions.
const TAbutmentParams Usual{
    .Kind = TAbutmentKind::Anatomical, .FlatTop = false, .ShrinkValue = 0.8f, .BottomRadius = thimbles::RoundnessOf(3)};

// Needs a margin and a Prepared mesh for each crowned tooth, which is why the wizard runs Shrink
// one step earlier. Failures in cutting are reported with the number of the tooth.
Status MakeThimble(CrownDesign& design, Job& job) {
    auto gum = PreOpSteps::MakeGum(design, job);
    if (!gum) return tl::unexpected(gum.error());
    // These pointers are borrowed from the gum and the design, so the gum may move into the design
    // only after the merge.
    std::vector<xPolyData*> surfaces{gum->get()};
    for (const int tooth : design.Crowned()) surfaces.push_back(design.Mesh(Prepared, tooth));
    xPolyDataPtr jaw = MakePolyData();
    xMeshLibrary::MergePolys(surfaces, jaw.get(), true, false);
    for (const int tooth : design.Crowned()) {
        const xMarginLine& neck = design.margins.at(tooth);
        // Of the two sides of the cut only the outside is kept, as the shape that crowns and
        // shells later start from. Pontics aren't among the crowned teeth and get no Shaped mesh
        // here.
        auto crown = thimbles::CutAtNeck(design.Mesh(Crown, tooth), neck.points, neck.direction, job);
        if (!crown) return OfTooth(tooth, crown.error());
        design.Set(WaxupWorkflow::Shaped, tooth, std::move(crown->outside));
    }
    design.Set(ThimblePreOp::Thimble, 0, std::move(jaw));
    design.Set(Gum, 0, std::move(*gum));
    return {};
}

/// What crowns on prepared teeth begin with. The shapes are there already.
std::shared_ptr<PreOpDesign> BeginCrowns(const PreOpDesign& host) {
    // A copy, so that what the guest changes in its maps and settings leaves the host's design as
    // it is.
    const auto crowns = std::make_shared<PreOpDesign>(host);
    // The copy also took over the host's guest, its used entries and its step, none of which
    // belong to a workflow that is just starting.
    crowns->guest = nullptr;
    crowns->used.clear();
    crowns->step = 0;
    crowns->bottoms[0] = PreOpSteps::FlushBottom;
    crowns->anticipatesThickness = false;  // they are as thick as was taken off
    // Everything else the host made is dropped, its Model too. The next lines put the Thimble jaw
    // in that place, so the crowns are built against teeth that look prepared already.
    std::erase_if(crowns->meshes, [](const auto& mesh) {
        const Role& role = mesh.first.first;
        return !(role == Antagonist || role == Natural || role == Prepared);
    });
    crowns->meshes[{Model, 0}] = host.Shared(ThimblePreOp::Thimble);
    // MakeThimble cut the crowns of crowned teeth only, so a pontic hands on its whole Crown under
    // the Shaped role.
    for (const int tooth : host.Restored())
        crowns->meshes[{WaxupWorkflow::Shaped, tooth}] =
            host.Shared(IsPontic(host, tooth) ? Crown : WaxupWorkflow::Shaped, tooth);
    return crowns;
}

/// They go with the preparations, and keep their shapes.
WorkflowTable WithShapes(WorkflowTable own) {
    // The table is taken by value and altered before it is stored. Its first step must have a way,
    // and that way at least one act, since the last act is replaced below.
    auto& first = own.steps.begin()->second;
    for (const Role& role : {Model, Antagonist, Natural, Prepared, WaxupWorkflow::Shaped}) first.makes.insert(role);
    first.ways.front().acts.back() = Workflow<CrownDesign>::Any(WaxupWorkflow::TakeWaxup);  // which placed crowns
    return own;
}

// Built at the first call and the same object ever after, so Register and OpenCrowns refer to one
// table.
const WorkflowTable& Crowns() {
    static const WorkflowTable table = WithShapes(MakePlainCrowns(
        "ThimbleCrownReconstruction", "ThimbleCrownOpposingReconstructionsMap", DesignKind::Of<PreOpDesign>()));
    return table;
}

const WorkflowTable& Shells() {
    static const WorkflowTable table = WithShapes(MakeShellCrowns(
        "ThimbleShellReconstruction", "ThimbleShellOpposingReconstructionsMap", DesignKind::Of<PreOpDesign>()));
    return table;
}

// Makes one starting design per host, in the same order. The cast relies on the kind that Table
// sets, by which the hosts are PreOpDesigns.
std::unique_ptr<xReconstruction> OpenCrowns(const WorkflowTable& table, const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) start.push_back(BeginCrowns(static_cast<const PreOpDesign&>(*host)));
    return Guests::Open<CrownDesign>(table, start);
}

/// Teeth that keep their own shapes have nothing to be tried on.
bool HasNewShapes(const CrownDesign& design) {
    // Compares the points one by one and exactly. A crown in a gap, with no natural tooth to
    // compare with, counts as new; a tooth without a crown doesn't count. One new shape in the jaw
    // is enough.
    return std::ranges::any_of(design.Restored(), [&](int tooth) {
        xPolyData *const crown = design.Mesh(Crown, tooth), *const own = design.Mesh(Natural, tooth);
        return crown && (!own || !std::ranges::equal(crown->Points(), own->Points()));
    });
}

/// The patient tries the new teeth on before his own are prepared.
std::unique_ptr<xReconstruction> OpenMockup(const WorkflowTable::Designs& hosts) {
    // Collects the crowns of all hosts in one map by tooth number, pontics included, and passes
    // over teeth that have none.
    std::map<int, MeshPtr> crowns;
    for (const auto& host : hosts)
        for (const int tooth : static_cast<const CrownDesign&>(*host).Restored())
            if (const MeshPtr crown = host->Shared(Crown, tooth)) crowns[tooth] = crown;
    return MockupWorkflow::OpenOfStanding(hosts, crowns);
}

std::unique_ptr<xReconstruction> OpenModel(const WorkflowTable::Designs& hosts) {
    // The guest enters at this step and not at 0, because its model is there from the start.
    constexpr int Shape = 1;
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto own = std::make_shared<ModelDesign>();
        own->step = Shape;
        own->jaw = host->jaw;
        // The gum without preparations; they are added with their roots in PutOnModel, once the
        // model has its final shape.
        own->meshes[{Model, 0}] = host->Shared(Gum);
        ModelWorkflow::TakeRemembered(*own, hosts.size() == 1);
        start.push_back(own);
    }
    return Guests::Open<ModelDesign>(ModelWorkflow::Table, start);
}

/// Each preparation gets a root, with which it stands in the model.
Status PutOnModel(CrownDesign& design, Job& job) {
    // Works only while the guest that OpenModel made is in place: with any other type the cast
    // throws. The result is held in a local, as the meshes used below belong to it.
    const ModelDesign made = dynamic_cast<const Reconstruction<ModelDesign>&>(*design.guest).TakeJaw(design.jaw);
    SolidChain chain(made.Mesh(Model), static_cast<int>(design.Crowned().size()), job);
    for (const int tooth : design.Crowned()) {
        const auto stump =
            thimbles::RootIn(made.Mesh(Model), design.Mesh(Prepared, tooth), design.DirectionOf(tooth), job);
        if (!stump) return OfTooth(tooth, stump.error());
        chain.Unite(QObject::tr("Abutments").toStdString(), stump->get());
    }
    auto model = chain.Take();
    if (!model) return tl::unexpected(model.error());
    // A stump that touches the model adds no region. If the model has 1 and one of three stumps
    // misses it, the union has 2, and 2 > 1 fails. The count is compared with that of the model
    // itself, which may have come in several pieces.
    if ((*model)->GetNumberOfRegions() > made.Mesh(Model)->GetNumberOfRegions())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("A prepared tooth doesn't reach the model, and would fall out of it. Make the model "
                                "thicker, or without a hollow.")
                        .toStdString());
    design.Set(PrintedModel, 0, std::move(*model));
    return {};
}

}  // namespace

// The parameters are captured by value, since the act runs after this call has returned. A tooth
// that isn't crowned in the design leaves the list empty, so the act can be given to both jaws and
// changes just the one with the tooth.
Act<CrownDesign> ThimblePreOp::Shrink(const TAbutmentParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        std::vector<int> teeth = design.Crowned();
        if (tooth) std::erase_if(teeth, [&](int one) { return one != *tooth; });
        for (const int one : teeth) {
            // Creates the plan if the tooth has none yet. Its profile starts over from the margin
            // alone, so earlier changes to the controls are lost.
            abutments::Plan& plan = Own(design).preparations[one];
            plan.params = params;
            plan.profile.controls = {design.margins.at(one).points};
        }
        return MakeForEach(teeth, design, Prepared, [&](int one) { return design.Prepare(one, job); });
    };
}

// Does nothing, and succeeds, in a jaw that has no margin for the tooth. Unlike Shrink it writes
// no parameters, so teeth keep those they were prepared with.
Act<CrownDesign> ThimblePreOp::Redirect(int tooth, const ml::vec3f& direction) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (!design.margins.count(tooth)) return {};
        if (Status turned = SetDirection(direction, {tooth})(design, job); !turned) return turned;
        // The direction has to be set first. Then the crowned teeth left without a Prepared mesh
        // are prepared again, which can be more than the one asked for when it is part of a
        // bridge.
        return MakeForEach(Without(design, design.Crowned(), Prepared), design, Prepared,
                           [&](int one) { return design.Prepare(one, job); });
    };
}

// The numbers identify the steps and go on after those of PreOpSteps.
const WorkflowTable& ThimblePreOp::Table() {
    enum Step : int {
        Abutments = 4,
        Modelled = 5,
        OnCrowns = 6,
        OnShells = 7,
        ModelShape = 10,
        Printed = 11,
        Mockup = 12
    };
    static const WorkflowTable table = [] {
        Workflow<CrownDesign> own(31, "ThimblePreOpReconstruction", QT_TR_NOOP("Thimble Pre-Op"),
                                  "ThimblePreOpOpposingReconstructionsMap");
        // Has to come first, because the chain below continues from one of the steps added here.
        PreOpSteps::Add(own);
        // clang-format off
        own.from(PreOpSteps::InsertDirections)
                .next(0, Abutments, QT_TR_NOOP("Next Step"), {Shrink(Usual)})
            .step(Abutments, QT_TR_NOOP("Abutments"), "PreOpAbutments").shows({{Model, 0}, {Prepared, 1}, {Crown, 0.1}})
                .next(0, Modelled, QT_TR_NOOP("Next Step"), {MakeThimble})
            .step(Modelled, QT_TR_NOOP("Thimble Modelation"), "ThimbleModelation").makes({Thimble, Gum, WaxupWorkflow::Shaped}).shows({{Thimble, 1}})
                .next(0, OnCrowns, QT_TR_NOOP("Crown && Bridge"))
                .next(1, OnShells, QT_TR_NOOP("Egg Shell"))
                .next(2, ModelShape, QT_TR_NOOP("Model"))
                .next(3, Mockup, QT_TR_NOOP("Mock-up")).when(HasNewShapes)
            .step(OnCrowns, QT_TR_NOOP("Crown & Bridge"), "")
            .step(OnShells, QT_TR_NOOP("Egg Shell"), "")
            .step(Mockup, QT_TR_NOOP("Mock-up"), "")
            .step(ModelShape, QT_TR_NOOP("Model"), "").shows({{Prepared, 1}})
                .next(0, Printed, QT_TR_NOOP("Next Step"), {PutOnModel})
            .step(Printed, QT_TR_NOOP("Free Form Modeling"), "ThimbleModel").makes({PrintedModel}).shows({{PrintedModel, 1}});
        // clang-format on
        own.steps.at(OnCrowns).guest = [](const auto& hosts) { return OpenCrowns(Crowns(), hosts); };
        // The guests can be set only after the chain above, since at() throws for a step that
        // doesn't exist yet.
        own.steps.at(OnShells).guest = [](const auto& hosts) { return OpenCrowns(Shells(), hosts); };
        own.steps.at(ModelShape).guest = OpenModel;
        own.steps.at(Mockup).guest = OpenMockup;
        // The workflow is typed for CrownDesign, but its designs must be made as PreOpDesign:
        // BeginCrowns casts to it without a check.
        own.kind = &DesignKind::Of<PreOpDesign>();
        return own;
    }();
    return table;
}

void ThimblePreOp::Register() {
    // Registers the two guest tables built here, apart from the workflow itself, which is offered
    // below.
    for (const WorkflowTable* const table : {&Crowns(), &Shells()}) Guests::Register<CrownDesign>(*table);
    OfferCrowns<PreOpDesign>(Table(), PreOpSteps::CrownSegmentation, "ThimblePreOp",
                             QT_TR_NOOP("<b>TEETH LIBRARY AND SEGMENTATION BASED</b> workflow that includes:<ul>"
                                        "<li>Egg-shell pre-op based on teeth library and/or segmented model crowns"
                                        "<li>Fully anatomical pre-op based on teeth library and/or segmented model "
                                        "crowns<li>Additional model option with virtual preparations</ul>"),
                             CrownWorkflow::Begin);
}
