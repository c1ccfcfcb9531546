/*
 * Lets the user separate one crown from a scan with the segmentation tool and puts it in place of
 * the crown of a tooth. While the tool is on, the step's other objects are hidden; their borrowed
 * looks belong to the tool's callback and end with it. The callback cuts the marked points out of
 * the scan, mirrors them if they come from another tooth, ends the tool and only then changes the
 * workflow. Marks from an earlier segmentation of the same scan are handed to the tool at the
 * start.
 */
#include "VexelView/cad/crowns/SegmentFromScan.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Succeeded.h"

/// Whoever has separated the teeth of this scan already needn't click again.
static std::vector<ToothMark> FindMarks(const xMeshLabel& scan) {
    constexpr float Same = 0.01f;  // mm
    const MeshPtr here = PatientMesh(scan);
    // Scans are compared by their points, not by identity. The first design that matches wins;
    // without one the list is empty.
    for (const auto& known : xDocument::GetInstance()->GetReconstructions())
        if (const auto* const other = dynamic_cast<const Reconstruction<SegmentationDesign>*>(known.get()))
            for (const SegmentationDesign& design : other->Take())
                if (const MeshPtr model = design.Shared(Roles::Model); model && HaveSamePoints(*here, *model, Same))
                    return design.marks;
    return {};
}

void SegmentFromScan(CrownReconstruction& workflow, int tooth, int id, int from) {
    xMeshLabel* const scan = xDocument::GetInstance()->GetMeshLabelById(id);
    if (!scan) return;
    auto* const tool = StartStepTool<xCrownSegmentationOneClickWidget>(scan);
    if (!tool) return;
    // They go with the tool.
    const auto looks = std::make_shared<std::vector<std::unique_ptr<BorrowedLook>>>();
    // The scan is left out, because it gets a look of its own below that makes it visible.
    for (xVisualObject* const object : workflow.GetStepObjects())
        if (object != scan) looks->push_back(std::make_unique<BorrowedLook>(object, HideObject));
    looks->push_back(
        std::make_unique<BorrowedLook>(scan, [](xVisualObject& object) { object.SetVisibility(true, false); }));
    if (from != tooth) LookAt(PatientMesh(*scan)->Points(), 0);  // it stands on the other side
    tool->NameTooth = ToothText;
    tool->SeparateOne(
        from,
        [looks, scan, tooth, from, crowns = &workflow](const std::vector<bool>& inside) {
            // One byte for each point, since a vector of bool packs its values into bits and can't
            // serve as such a mask.
            const std::vector<unsigned char> mask(inside.begin(), inside.end());
            const MeshPtr whole = PatientMesh(*scan), crown = MakePolyData();
            ml::vtk::poly::subset_polys_from_point_mask(whole.get(), crown.get(), mask, false);
            const MeshPtr placed = from == tooth ? crown : MirrorInto(*crowns, tooth, *crown);
            // If mirroring gives nothing, the tool stays on and the old crown remains.
            if (!placed) return;
            // ResetTools destroys this callback with all that it has captured. What is needed
            // afterwards, the act and the reference to the workflow, is therefore put into local
            // variables first, and no captured name may be used after that call.
            const Act<CrownDesign> replace = CrownWorkflow::ReplaceCrown(tooth, placed);
            CrownReconstruction& changed = *crowns;
            xDocument::GetInputMode()->ResetTools();  // and this with it
            Succeeded(changed.Change(QObject::tr("Replace"), {replace}), QObject::tr("Replace"));
        },
        FindMarks(*scan));
    xDocument::GetDocumentState()->SceneRepaint();
}
