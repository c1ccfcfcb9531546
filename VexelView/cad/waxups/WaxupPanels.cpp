#include "VexelView/cad/waxups/WaxupPanels.h"

#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/waxups/AbutmentsPanel.h"
#include "VexelView/cad/waxups/EmergenceMarginsPanel.h"
#include "VexelView/cad/waxups/GumPanel.h"
#include "VexelView/cad/waxups/ScrewsPanel.h"
#include "VexelView/cad/waxups/ShellModelationPanel.h"
#include "VexelView/cad/waxups/SpacersPanel.h"
#include "VexelView/cad/waxups/ThimblesPanel.h"
#include "foundation/widgets/Succeeded.h"

/// As long as no crown has its shape from it, another waxup can take its place.
static void AddWaxupEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const CrownReconstruction* const workflow = FindCrownWorkflow(id);
        if (!workflow || workflow->Find({WaxupWorkflow::Waxup, 0}) != &object) continue;
        const std::vector<CrownDesign> designs = workflow->Take();
        if (std::ranges::any_of(designs, [](const CrownDesign& design) {
                return std::ranges::any_of(design.Restored(),
                                           [&](int tooth) { return design.Mesh(CrownWorkflow::Crown, tooth); });
            }))
            continue;
        AddScanEntries(menu, object.GetId(), [id](const MeshPtr& scan) {
            const Act<CrownDesign> replace = [scan](CrownDesign& design, Job&) -> Status {
                return design.meshes[{WaxupWorkflow::Waxup, 0}] = scan, Status();
            };
            const QString what = QObject::tr("Replace");
            if (CrownReconstruction* const found = FindCrownWorkflow(id))
                Succeeded(found->Change(what, {replace}), what);
        });
    }
}

void RegisterWaxupPanels() {
    OfferObjectEntries(AddWaxupEntries);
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
