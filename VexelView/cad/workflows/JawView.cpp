#include "VexelView/cad/workflows/JawView.h"

#include <vtkBoundingBox.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/views/xViewWidget.h"

static xViewWidget* Space() {
    return dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
}

int JawOf(int tooth) {
    return teeth::IsUpper(tooth) ? xDocument::Maxilla : xDocument::Mandible;
}

void ShowOneJaw(const xReconstruction& workflow, int jaw) {
    workflow.WizardShow();
    for (const auto& design : workflow.Take())
        for (const auto& [part, mesh] : design->meshes)
            if (design->jaw != jaw)
                if (xMeshLabel* const object = workflow.Find(part, design->jaw)) object->SetVisibility(false, false);
}

void LookAtJaw(int jaw) {
    constexpr double AtLeast = 0.1;  // from the front, teeth hide each other
    xViewWidget* const view = Space();
    const bool upper = jaw == xDocument::Maxilla;
    if (view && view->GetCamera()->GetDirectionOfProjection()[2] * (upper ? 1 : -1) < AtLeast)
        view->SetViewOrientation(upper ? TViewOrientation::Bottom : TViewOrientation::Top);
}

void LookFromFront(double aside) {
    xViewWidget* const view = Space();
    if (!view) return;
    view->SetViewOrientation(TViewOrientation::Front);
    view->GetCamera()->Azimuth(aside);
    xDocument::GetDocumentState()->SceneRefresh();
}

ml::vec3f TowardsViewer() {
    const xViewWidget* const view = Space();
    return view ? -ml::vec3f(ml::vec3d(view->GetCamera()->GetDirectionOfProjection())) : ml::vec3f();
}

void LookAt(std::span<const ml::vec3f> points, double around) {
    xViewWidget* const view = Space();
    if (!view || points.empty()) return;
    vtkBoundingBox box;
    for (const ml::vec3f& p : points) box.AddPoint(ml::vec3d(p).data());
    box.Inflate(around);
    double bounds[6];
    box.GetBounds(bounds);
    view->OnResetView(bounds);
}

bool TurnsTo(int tooth) {
    static int lookedAt = 0;
    return std::exchange(lookedAt, tooth) != tooth;
}
