#include "VexelCAD/reconstructions/inlays/InlayWorkflow.h"

namespace {

/// Projects know the last step of cut-back bridges by a number of its own here.
void Renumber(WorkflowTable& table, int from, int to) {
    auto step = table.steps.extract(from);
    step.key() = to;
    table.steps.insert(std::move(step));
    for (auto& [number, other] : table.steps)
        for (auto& way : other.ways)
            if (way.to == from) way.to = to;
}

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
    Renumber(table, CrownWorkflow::ShrunkBridge, ShrunkBridge);
    return table;
}();

void InlayWorkflow::Register() {
    Workflows::Register<CrownDesign>(Table, "Inlays",
                                     QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared cavities"
                                                "<li>Scan of the other jaw, for the bite</ul>"),
                                     Begin);
}
