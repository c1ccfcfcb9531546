/*
 * Tells xInputMode how to make each sculpting tool, by a factory under the tool's kind. Most
 * factories take the mesh from the parameters they are given; one also looks in the selection, and
 * one needs no mesh at all.
 */
#include "VexelCAD/tools/sculpt/SculptTools.h"

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeCPSelectionWidget.h"
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xMeshLocalReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xMeshPaintPullWidget.h"
#include "VexelCAD/tools/sculpt/xMeshRidgeReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xStippledWaxSculptWidget.h"

// The mode, if there is one, is kept in the factory and goes to the constructor ahead of the mesh.
// The tool must therefore take its arguments in that order and have `SetMirroredTooth`.
template <class Tool, class... Mode>
static void Register(TTool kind, Mode... mode) {
    xInputMode::RegisterTool(kind, [mode...](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        auto tool = std::make_unique<Tool>(mode..., GetToolMesh(parameters));
        tool->SetMirroredTooth(MirroredTooth::Read(parameters));
        return tool;
    });
}

void RegisterSculptTools() {
    // One class serves all local modes, under consecutive kinds: mode 2 is registered as
    // `FirstKind` + 2. The modes must stay numbered without gaps from 0 to `Scrape`.
    for (int mode = 0; mode <= static_cast<int>(TLocalReshape::Scrape); ++mode)
        Register<xMeshLocalReshapeWidget>(TTool{xMeshLocalReshapeWidget::FirstKind + mode}, TLocalReshape{mode});
    Register<xMeshGlobalReshapeWidget>(xMeshGlobalReshapeWidget::Kind);
    Register<xMeshRidgeReshapeWidget>(xMeshRidgeReshapeWidget::Kind);
    xInputMode::RegisterTool(xMeshGlobalReshapeCPSelectionWidget::Kind, [](std::unique_ptr<xObject>&) {
        return std::make_unique<xMeshGlobalReshapeCPSelectionWidget>();
    });
    xInputMode::RegisterTool(
        xMeshPaintPullWidget::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
            xMeshLabel* mesh = GetToolMesh(parameters);
            // Only when the parameters name no mesh does the first mesh object in the selection
            // take its place.
            for (xVisualObject* const object : xDocument::GetInstance()->GetSelection().GetEntries())
                if (!mesh) mesh = dynamic_cast<xMeshLabel*>(object);
            // Without a mesh that has points and polygons, no tool is made.
            if (!mesh || !mesh->GetMesh()->HasPointsPolys()) return nullptr;
            return std::make_unique<xMeshPaintPullWidget>(mesh);
        });
    RegisterMeshTool<xStippledWaxSculptWidget>(QObject::tr("Gingiva Wax Sculpt"), "ik_paint");
}
