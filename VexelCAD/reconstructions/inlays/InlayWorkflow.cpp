#include "VexelCAD/reconstructions/inlays/InlayWorkflow.h"

#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

using namespace CrownWorkflow;

namespace {

/// Teeth that were there when the work began: the plan's, and those of a setup in the same project.
constexpr Role Planned = SetupWorkflow::Planned, SetUp = MockupWorkflow::SetUp;

Result<std::vector<CrownDesign>> BeginInlays(const WorkflowCase& material) {
    if (material.teeth.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose the teeth that get an inlay.").toStdString());
    auto start = CrownWorkflow::Begin(material);
    if (!start) return start;
    for (CrownDesign& design : *start) {
        design.seat = crowns::Seat::Cavity;
        const auto keep = [&](const Role& role, const std::map<int, MeshPtr>& standing) {
            for (const auto& [tooth, mesh] : standing)
                if (design.teeth.count(tooth)) design.meshes[{role, tooth}] = mesh;
        };
        keep(Planned, material.standing);
        keep(SetUp, MockupWorkflow::FindSetupTeeth(design.jaw, material.setup));
    }
    return start;
}

/// In the place of those from the library, where there are any.
WorkflowTable::AnyAct Stand(const Role& role) {
    return Workflow<CrownDesign>::Any([role](CrownDesign& design, Job& job) -> Status {
        for (const int tooth : design.Restored())
            if (const MeshPtr own = design.Shared(role, tooth))
                if (Status stood = ReplaceCrown(tooth, own)(design, job); !stood) return stood;
        return {};
    });
}

/// What fills a cavity carries nothing.
bool AreAllCores(const Design& design) {
    const auto& crowns = static_cast<const CrownDesign&>(design);
    return std::ranges::all_of(crowns.Crowned(), [&](int tooth) { return crowns.posts.count(tooth) > 0; });
}

void AddStandingTeeth(WorkflowTable& table) {
    auto& ways = table.steps.at(InsideParts).ways;
    const WorkflowTable::Way library = ways.front();
    ways.front().label = QT_TR_NOOP("Teeth From Library");
    const auto add = [&](const Role& role, const char* label) {
        WorkflowTable::Way& way = ways.emplace_back(library);
        way.choice = static_cast<int>(ways.size()) - 1;
        way.label = label;
        way.acts.push_back(Stand(role));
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
        Workflow<CrownDesign> crowns(20, "InlayOnlayReconstruction", QT_TR_NOOP("Inlay/Onlay/Veneer/Richmond"));
        crowns.pontics = true;
        AddCrownSteps(crowns);
        AddBridgeSteps(crowns);
        AddShrinkSteps(crowns);
        // Another margin is another preparation.
        auto& margins = crowns.steps.at(MarginLines).ways.front();
        margins.acts.push_back(Workflow<CrownDesign>::Any(SetPostCore(false, {})));
        std::map<int, int> numbers;
        for (const auto& [number, step] : crowns.steps)
            numbers[number] = number == CrownWorkflow::ShrunkBridge ? InlayWorkflow::ShrunkBridge : number;
        WorkflowTable own = crowns.Renumbered(numbers);
        own.kind = &DesignKind::Of<WaxupBridgeDesign>();
        AddStandingTeeth(own);
        WaxupAbutments::AddCemented(own, Modelation, {13, 14, 16, 17});
        own.steps.at(Modelation).ways.back().when = AreAllCores;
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
