/*
 * Registers the pages that deal with the bone in reduction sets, and asks for the bone prosthesis.
 * The blockout page reuses the general blockout panel with the bone's own parameters and roles.
 * The pages for the prosthesis and the platform bar are described by small functions that look up
 * their object for the jaw in question.
 */
#include "VexelView/cad/stackedguides/ReductionPanels.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"
#include "VexelView/cad/stackedguides/ChooseProsthesis.h"
#include "VexelView/cad/stackedguides/OtherBlockout.h"
#include "VexelView/cad/stackedguides/StartLaying.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace StackedGuideWorkflow;

namespace {

QWidget* MakeBonePanel(xReconstruction& workflow, TMainForm&, QWidget* parent) {
    // Here the bone anatomy takes the place of the scan, and the result goes to BoneBlockout. No
    // thickness is offered.
    return MakeOtherBlockout(workflow, &StackedGuideDesign::boneBlockout, BoneAnatomy, BoneBlockout, BlockOutBone, {},
                             parent);
}

}  // namespace

void RegisterReductionPanels() {
    WorkflowPanels::Register("StackedBoneBlockout", MakeBonePanel);
    const auto find = [](const Role& role) {
        // The role is copied into the returned function, which is kept by the registered page
        // after this call has ended. A reference would dangle by then.
        return [role](const xReconstruction& workflow, int jaw) -> xVisualObject* {
            return workflow.Find({role, 0}, jaw);
        };
    };
    RegisterToolPage("StackedBoneProsthesis", {.object = find(BoneProsthesis), .panel = MakeEditPanel});
    RegisterToolPage("StackedPlatformBar", {.tool = xBarConstructionWidget::Kind,
                                            .object = find(PlatformBar),
                                            .started = [](xReconstruction& workflow, int, xToolBase& tool) {
                                                StartLaying(
                                                    workflow, tool,
                                                    [](const StackedGuideDesign& design) { return design.platformBar; },
                                                    LayPlatformBar);
                                            }});
}

bool ChooseBoneProsthesis(xReconstruction& workflow, TMainForm& form) {
    const QString title = QObject::tr("Select Bone Prosthesis");
    const MeshPtr prosthesis = ChooseProsthesis(title, QObject::tr("Import Bone Prosthesis"), form);
    // A chosen prosthesis can still give false, when the change itself fails. The message below is
    // only for the case that none was chosen.
    if (prosthesis)
        return Succeeded(workflow.Change(title, {Workflow<StackedGuideDesign>::Any(SetBoneProsthesis(prosthesis))}),
                         title);
    xError::ShowError(QObject::tr("Bone Prosthesis has to be selected first."), QObject::tr("Wizard Error"));
    return false;
}
