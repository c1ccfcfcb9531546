#include "VexelCAD/tools/sculpt/SculptTools.h"

#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeCPSelectionWidget.h"
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xMeshLocalReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xMeshPaintPullWidget.h"

void RegisterSculptTools() {
    for (int mode = 0; mode <= static_cast<int>(TLocalReshape::Scrape); ++mode)
        xInputMode::RegisterTool(TTool{xMeshLocalReshapeWidget::FirstKind + mode},
                                 [mode](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
                                     return std::make_unique<xMeshLocalReshapeWidget>(TLocalReshape{mode},
                                                                                      GetToolMesh(parameters));
                                 });
    xInputMode::RegisterTool(xMeshGlobalReshapeWidget::Kind,
                             [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
                                 return std::make_unique<xMeshGlobalReshapeWidget>(GetToolMesh(parameters));
                             });
    xInputMode::RegisterTool(xMeshGlobalReshapeCPSelectionWidget::Kind, [](std::unique_ptr<xObject>&) {
        return std::make_unique<xMeshGlobalReshapeCPSelectionWidget>();
    });
    xInputMode::RegisterTool(
        xMeshPaintPullWidget::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
            xMeshLabel* mesh = GetToolMesh(parameters);
            for (xVisualObject* const object : xDocument::GetInstance()->GetSelection().GetEntries())
                if (!mesh) mesh = dynamic_cast<xMeshLabel*>(object);
            if (!mesh || !mesh->GetMesh()->HasPointsPolys()) return nullptr;
            return std::make_unique<xMeshPaintPullWidget>(mesh);
        });
}
