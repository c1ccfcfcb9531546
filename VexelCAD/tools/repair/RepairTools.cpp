#include "VexelCAD/tools/repair/RepairTools.h"

#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"

void RegisterRepairTools() {
    RegisterMeshTool<xRemoveSmallComponentsWidget>();
}
