#include "VexelView/cad/crowns/AskForThickness.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/engine/Workflow.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

WorkflowPanels::Question AskForThickness(int step, const Role& bar) {
    return [=](xReconstruction& workflow, TMainForm&, int choice) {
        if (workflow.GetWizardStep() != step || choice != 0) return true;
        const QString title = QObject::tr("Minimal thickness");
        const auto designs = workflow.Take();
        std::map<int, bool> wanted;
        for (const auto& design : designs) {
            if (!design->Mesh(bar)) continue;
            const QString jaw = design->jaw == xDocument::Maxilla ? QObject::tr("Maxilla") : QObject::tr("Mandible");
            const QString question = QObject::tr("Do you want to anticipate minimal thickness?");
            wanted[design->jaw] =
                xError::ShowError(designs.size() > 1 ? jaw + ": " + question : question, title, true, true) == 0;
        }
        if (wanted.empty()) return true;
        const auto keep = Workflow<CrownDesign>::Any([wanted](CrownDesign& design, Job&) -> Status {
            if (const auto own = wanted.find(design.jaw); own != wanted.end())
                design.anticipatesThickness = own->second;
            return {};
        });
        return Succeeded(workflow.Change(title, {keep}), title);
    };
}
