/*
 * Registers with the input mode a maker for each tool that cuts meshes. The mesh is looked up when
 * a tool is started, not when it is registered, and without a usable one no tool is made.
 */
#include "VexelCAD/tools/cutting/CuttingTools.h"

#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByLassoWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutBySplineWidget.h"

xMeshLabel* GetMeshToEdit(const std::unique_ptr<xObject>& parameters) {
    if (xMeshLabel* const mesh = GetToolMesh(parameters)) return mesh;
    const xDocument* const document = xDocument::GetInstance();
    // Selected objects that have no index in the document are passed over, even if they are
    // meshes.
    for (xVisualObject* const object : document->GetSelection().GetEntries())
        if (document->GetVisualObjectIndex(object) >= 0)
            if (auto* const mesh = dynamic_cast<xMeshLabel*>(object)) return mesh;
    return nullptr;
}

namespace {

template <class Tool>
void Register(TTool kind) {
    xInputMode::RegisterTool(kind, [kind](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        xMeshLabel* const mesh = GetMeshToEdit(parameters);
        if (!mesh || !mesh->GetMesh()->HasPointsPolys()) return nullptr;
        // One class serves both kinds of brush, and this property tells it which. The parameters
        // come by reference, so a new object here reaches the caller too.
        if (kind == xMeshCutByBrushWidget::OffsetKind) {
            if (!parameters) parameters = std::make_unique<xObject>();
            parameters->SetProperty("Offset", true);
        }
        return std::make_unique<Tool>(mesh, parameters.get());
    });
}

}  // namespace

void RegisterCuttingTools() {
    Register<xMeshCutByAreaWidget>(xMeshCutByAreaWidget::Kind);
    Register<xMeshCutByBrushWidget>(xMeshCutByBrushWidget::Kind);
    Register<xMeshCutByBrushWidget>(xMeshCutByBrushWidget::OffsetKind);
    Register<xMeshCutByLassoWidget>(xMeshCutByLassoWidget::Kind);
    Register<xMeshCutBySplineWidget>(xMeshCutBySplineWidget::Kind);
}
