/*
 * Sets up the crown steps for teeth that sit in a cavity. The table is built once from the shared
 * steps and then altered: its step for inside parts also offers teeth from a plan or a smile
 * setup, where the design has them. Registering ties the table to the function that begins a case,
 * which refuses one without teeth and marks its designs as seated in a cavity.
 */
#include "VexelCAD/reconstructions/inlays/InlayWorkflow.h"

#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

using namespace CrownWorkflow;

namespace {

// Numbers of steps in the table below. They are used both to build it and to find its steps again,
// so the two uses must agree.
enum Own : int { MarginLines = 0, InsideParts = 2 };

/// Teeth that were there when the work began: the plan's, and those of a setup in the same project.
constexpr Role Planned = SetupWorkflow::Planned, SetUp = MockupWorkflow::SetUp;

Result<std::vector<CrownDesign>> BeginInlays(const WorkflowCase& material) {
    if (material.teeth.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose the teeth that get an inlay.").toStdString());
    auto start = CrownWorkflow::Begin(material);
    if (!start) return start;
    for (CrownDesign& design : *start) {
        design.seat = crowns::Seat::Cavity;
        DigitalWaxup::KeepStanding(design, material);
    }
    return start;
}

/// In the place of those from the library, where there are any.
WorkflowTable::AnyAct Stand(const Role& role) {
    // Teeth without a mesh in that role keep the crown they have. The first failure ends the act
    // and is passed on. The role is captured by value, as the act is kept in the table long after
    // this call.
    return Workflow<CrownDesign>::Any([role](CrownDesign& design, Job& job) -> Status {
        for (const int tooth : design.Restored())
            if (const MeshPtr own = design.Shared(role, tooth))
                if (Status stood = ReplaceCrown(tooth, own)(design, job); !stood) return stood;
        return {};
    });
}

// Makes two more ways out of the one from the library. They lead to the same step and differ in
// label, condition and one further act.
void AddStandingTeeth(WorkflowTable& table) {
    auto& ways = table.steps.at(InsideParts).ways;
    // A copy, because the list grows below and may move its elements. It also keeps the way as it
    // was before the new label.
    const WorkflowTable::Way library = ways.front();
    ways.front().label = QT_TR_NOOP("Teeth From Library");
    const auto add = [&](const Role& role, const char* label) {
        WorkflowTable::Way& way = ways.emplace_back(library);
        // The choice is the position in the list: if the library's way is alone at first, the
        // added ones get 1 and 2.
        way.choice = static_cast<int>(ways.size()) - 1;
        way.label = label;
        // Goes last, so the acts copied from the library's way have run before crowns are
        // replaced.
        way.acts.push_back(Stand(role));
        // Offered as soon as one tooth has a mesh in that role; the others then stay with the
        // library's.
        way.when = [role](const Design& design) {
            return std::ranges::any_of(design.meshes, [&](const auto& own) { return own.first.first == role; });
        };
        table.steps.at(MarginLines).shows[role] = 0;
    };
    add(Planned, QT_TR_NOOP("Teeth From Planner"));
    add(SetUp, QT_TR_NOOP("Teeth From Smile Setup"));
}

}  // namespace

const WorkflowTable& InlayWorkflow::Table() {
    static const WorkflowTable table = [] {
        WorkflowTable own = MakeTable({20,
                                       "InlayOnlayReconstruction",
                                       QT_TR_NOOP("Inlay/Onlay/Veneer/Richmond"),
                                       "OpposingReconstructionsMap",
                                       &DesignKind::Of<WaxupBridgeDesign>(),
                                       0,
                                       {{&Steps::MarginLines, MarginLines},
                                        {&Steps::InsideParts, InsideParts},
                                        {&Steps::TeethPlacement, 3},
                                        {&Steps::Modelation, 4},
                                        {&Steps::Anatomical, 5},
                                        {&Steps::Connectors, 6},
                                        {&Steps::ConnectedBridge, 7},
                                        {&Steps::Shrink, 8},
                                        {&Steps::ShrinkConnectors, 9},
                                        {&Steps::ShrunkBridge, 10},
                                        {&Steps::ShrunkCrowns, 11},
                                        {&Steps::Abutments, 13},
                                        {&Steps::AbutmentNotches, 14},
                                        {&Steps::FinishedAbutments, 16},
                                        {&Steps::CrownsOnAbutments, 17}}});
        own.byTooth = false;
        // Another margin is another preparation.
        own.steps.at(MarginLines).ways.front().acts.push_back(Workflow<CrownDesign>::Any(SetPostCore(false, {})));
        // Needs the finished steps of the table, since it copies the first way of one of them.
        AddStandingTeeth(own);
        return own;
    }();
    return table;
}

void InlayWorkflow::Register() {
    OfferCrowns<WaxupBridgeDesign>(Table(), MarginLines, "Inlays",
                                   QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared cavities"
                                              "<li>Scan of the other jaw, for the bite</ul>"),
                                   BeginInlays);
}
