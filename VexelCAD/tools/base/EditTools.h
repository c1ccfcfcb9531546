#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/tools/base/xWidget.h"

/// A tool that the edit panels offer in a section of its own.
struct EditTool {
    TTool kind;
    QString title, icon;
    bool forMeshes = true, forVolumes = false;
};
/// In the order of their registration.
const std::vector<EditTool>& GetEditTools();
void OfferEditTool(EditTool tool);

/// For tools that work on the surface of one mesh: `Tool::Kind` is their number, and their constructor takes the mesh.
/// With a title, edit panels offer the tool.
template <class Tool>
void RegisterMeshTool(const QString& title = {}, const QString& icon = {}) {
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        xMeshLabel* const mesh = GetToolMesh(parameters);
        return mesh && mesh->GetMesh()->HasPointsPolys() ? std::make_unique<Tool>(mesh) : nullptr;
    });
    if (!title.isEmpty()) OfferEditTool({Tool::Kind, title, icon});
}
