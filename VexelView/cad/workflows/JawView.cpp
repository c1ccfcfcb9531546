#include "VexelView/cad/workflows/JawView.h"

#include <vtkBoundingBox.h>

#include <tuple>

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

/// The workflow, its step and the jaw that the view was turned to.
static std::tuple<unsigned long long, int, int> turned;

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

std::array<std::shared_ptr<xPolyData>, 2> ScansOfJaws(const xReconstruction& workflow, const Role& own,
                                                      const Role& other) {
    std::array<std::shared_ptr<xPolyData>, 2> scans;
    for (const auto& design : workflow.Take()) {
        const bool upper = design->jaw == xDocument::Maxilla;
        if (const auto found = design->meshes.find({own, 0}); found != design->meshes.end())
            scans[upper] = found->second;
        if (const auto found = design->meshes.find({other, 0}); found != design->meshes.end() && !scans[!upper])
            scans[!upper] = found->second;
    }
    return scans;
}

void LookAtJaw(int jaw) {
    const auto* const active = dynamic_cast<xReconstruction*>(xDocument::GetInstance()->GetActiveReconstruction());
    const std::tuple now(active ? active->GetHash() : 0, active ? active->GetCurrent().GetWizardStep() : 0, jaw);
    if (std::exchange(turned, now) == now) return;
    constexpr double AtLeast = 0.1;  // from the front, teeth hide each other
    xViewWidget* const view = Space();
    const bool upper = jaw == xDocument::Maxilla;
    if (view && view->GetCamera()->GetDirectionOfProjection()[2] * (upper ? 1 : -1) < AtLeast)
        view->SetViewOrientation(upper ? TViewOrientation::Bottom : TViewOrientation::Top);
}

void LookFromFront(double aside) {
    xViewWidget* const view = Space();
    if (!view) return;
    turned = {};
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
