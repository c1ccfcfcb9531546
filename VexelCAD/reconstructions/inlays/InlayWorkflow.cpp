#include "VexelCAD/reconstructions/inlays/InlayWorkflow.h"

namespace {

Result<std::vector<CrownDesign>> Begin(const WorkflowCase& material) {
    if (material.teeth.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose the teeth that get an inlay.").toStdString());
    auto start = CrownWorkflow::Begin(material);
    if (start)
        for (CrownDesign& design : *start) design.seat = crowns::Seat::Cavity;
    return start;
}

}  // namespace

const Workflow<CrownDesign> InlayWorkflow::Table = [] {
    Workflow<CrownDesign> table(20, "InlayOnlayReconstruction", QT_TR_NOOP("Inlay/Onlay/Veneer/Richmond"));
    table.pontics = true;
    CrownWorkflow::AddCrownSteps(table);
    CrownWorkflow::AddBridgeSteps(table);
    CrownWorkflow::AddShrinkSteps(table);
    // Another margin is another preparation.
    auto& margins = table.steps.at(CrownWorkflow::MarginLines).ways.front();
    margins.acts.push_back(Workflow<CrownDesign>::Any(CrownWorkflow::SetPostCore(false, {})));
    std::map<int, int> numbers;
    for (const auto& [number, step] : table.steps)
        numbers[number] = number == CrownWorkflow::ShrunkBridge ? ShrunkBridge : number;
    static_cast<WorkflowTable&>(table) = table.Renumbered(numbers);
    return table;
}();

void InlayWorkflow::Register() {
    Workflows::Register<CrownDesign>(Table, "Inlays",
                                     QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared cavities"
                                                "<li>Scan of the other jaw, for the bite</ul>"),
                                     Begin);
}
