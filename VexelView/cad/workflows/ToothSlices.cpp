/*
 * Moves the three slice views to a tooth once, when it becomes the active one, and leaves them
 * alone while it stays so. `m_tooth` is set only after the tooth's object was found, so until then
 * each call tries again.
 */
#include "VexelView/cad/workflows/ToothSlices.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "VexelCAD/views/xDataset.h"

void ToothSlices::Show(const xReconstruction* workflow) {
    const int wanted = workflow ? workflow->GetActiveTooth() : 0;
    if (wanted == 0 || wanted == m_tooth) return;
    for (const auto& [tooth, place, object] : workflow->GetToothObjects()) {
        if (tooth != wanted) continue;
        constexpr double around = 14;  // mm
        double b[6];
        object->GetTransformedBounds(b);
        const ml::vec3d middle = ml::vec3d(b[0] + b[1], b[2] + b[3], b[4] + b[5]) / 2;
        // Turns the bounds into a cube of 28 mm around the middle, so that small and large teeth
        // are shown equally close. A middle at x = 10 gives -4 to 24.
        for (int axis = 0; axis < 3; ++axis)
            b[2 * axis] = middle[axis] - around, b[2 * axis + 1] = middle[axis] + around;
        for (const TViewMode mode : {TViewMode::Axial, TViewMode::Coronal, TViewMode::Sagittal}) {
            auto* const slice = dynamic_cast<x2DViewWidget*>(xDocument::GetViewLayout()->GetView(mode));
            if (!slice || !slice->GetDataset()) continue;
            slice->GetDataset()->SetOrigin(middle);
            slice->ResetCamera(b);
        }
        m_tooth = wanted;
        xDocument::GetDocumentState()->SceneRefresh();
        return;
    }
}
