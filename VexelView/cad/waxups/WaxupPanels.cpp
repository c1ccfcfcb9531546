/*
 * Ties the waxup steps to the window: RegisterWaxupPanels registers panels under their names and
 * offers AddWaxupEntries for the menus of objects. For the object of a menu, AddWaxupEntries looks
 * through the crown workflows for a design that has it as its waxup, and adds entries that put
 * another scan in its place.
 */
#include "VexelView/cad/waxups/WaxupPanels.h"

#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/waxups/AbutmentsPanel.h"
#include "VexelView/cad/waxups/EmergenceMarginsPanel.h"
#include "VexelView/cad/waxups/GumPanel.h"
#include "VexelView/cad/waxups/ScrewsPanel.h"
#include "VexelView/cad/waxups/ShellModelationPanel.h"
#include "VexelView/cad/waxups/SpacersPanel.h"
#include "VexelView/cad/waxups/ThimblesPanel.h"
#include "foundation/widgets/Succeeded.h"

/// Another waxup can take its place, or it can be moved, while crowns get their shapes from it.
static void AddWaxupEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const CrownReconstruction* const workflow = FindCrownWorkflow(id);
        if (!workflow) continue;
        for (const CrownDesign& design : workflow->Take()) {
            // Compared by address: the entries belong to the one object whose menu this is, not to
            // waxups in general.
            if (workflow->Find({WaxupWorkflow::Waxup, 0}, design.jaw) != &object) continue;
            const bool isTaken = std::ranges::any_of(
                design.Restored(), [&](int tooth) { return design.Mesh(CrownWorkflow::Crown, tooth); });
            const WorkflowTable& table = workflow->GetTable();
            // What spacers need of it is asked on the way there.
            const bool isCapped = Steps::Find(table, Steps::Spacers) && Steps::Find(table, Steps::InsideParts);
            // Once a restored tooth has a crown, the entries stay only while a modelation panel is
            // open, and not at all in workflows with both spacers and inside parts. Without crowns
            // they are offered at any step.
            if (isTaken && (isCapped || !IsModelation(workflow->Panel()))) continue;
            // The entry may be chosen much later, so it carries the id and the jaw by value and
            // looks the workflow up again; if that is gone, nothing happens.
            const auto replace = [id, jaw = design.jaw](const MeshPtr& scan) {
                const QString what = QObject::tr("Replace");
                if (CrownReconstruction* const found = FindCrownWorkflow(id))
                    Succeeded(found->Change(what, {WaxupWorkflow::ReplaceWaxup(jaw, scan)}), what);
            };
            AddScanEntries(menu, object.GetId(), replace, isTaken);
        }
    }
}

void RegisterWaxupPanels() {
    OfferObjectEntries(AddWaxupEntries);
    ExportWithCrowns(FindAbutmentsUnder);
    RegisterCrownPanel<ScrewsPanel>("WaxupScrews");
    RegisterCrownPanel<ShellModelationPanel>("ShellModelation");
    RegisterCrownPanel<SpacersPanel>("WaxupSpacers");
    RegisterCrownPanel<GumPanel>("GumProfiles");
    RegisterCrownPanel<EmergenceMarginsPanel>("EmergenceMargins");
    RegisterCrownPanel<WaxupAbutmentsPanel>("WaxupAbutments");
    RegisterCrownPanel<WaxupThimblesPanel>("WaxupThimbles");
    RegisterCrownPanel<WaxupNotchesPanel>("WaxupNotches");
    RegisterCrownPanel<WaxupAbutmentFinishPanel>("WaxupAbutmentFinish");
}
