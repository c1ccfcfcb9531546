#include "VexelCAD/tools/repair/RepairTools.h"

#include "VexelCAD/tools/repair/xBoundaryCleaningWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesExtensionWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesStraightenWidget.h"
#include "VexelCAD/tools/repair/xBoundaryRestorationWidget.h"
#include "VexelCAD/tools/repair/xFillHolesWidget.h"
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"
#include "VexelCAD/tools/repair/xMeshDocWidget.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"

namespace {

/// Tools that can't work without a surface.
template <class Tool>
void Register() {
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        xMeshLabel* const mesh = GetToolMesh(parameters);
        return mesh && mesh->GetMesh()->HasPointsPolys() ? std::make_unique<Tool>(mesh) : nullptr;
    });
}

}  // namespace

void RegisterRepairTools() {
    Register<xRemoveSmallComponentsWidget>();
    Register<xFillHolesWidget>();
    Register<xBoundaryCleaningWidget>();
    Register<xBoundaryEdgesStraightenWidget>();
    Register<xBoundaryEdgesExtensionWidget>();
    Register<xBoundaryRestorationWidget>();
    Register<xMeshBooleanWidget>();
    Register<xMeshDocWidget>();
}
