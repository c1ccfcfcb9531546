/*
 * Makes the mesh repair tools available by registering each widget type with its own
 * RegisterMeshTool call. The type goes in as the template argument, so no widget object is made in
 * this function itself.
 */
#include "VexelCAD/tools/repair/RepairTools.h"

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/repair/xBoundaryCleaningWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesExtensionWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesStraightenWidget.h"
#include "VexelCAD/tools/repair/xBoundaryRestorationWidget.h"
#include "VexelCAD/tools/repair/xFillHolesWidget.h"
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"
#include "VexelCAD/tools/repair/xMeshDocWidget.h"
#include "VexelCAD/tools/repair/xMirrorSelectionWidget.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"

void RegisterRepairTools() {
    RegisterMeshTool<xRemoveSmallComponentsWidget>();
    RegisterMeshTool<xFillHolesWidget>();
    RegisterMeshTool<xBoundaryCleaningWidget>();
    RegisterMeshTool<xBoundaryEdgesStraightenWidget>();
    RegisterMeshTool<xBoundaryEdgesExtensionWidget>();
    RegisterMeshTool<xBoundaryRestorationWidget>();
    RegisterMeshTool<xMeshBooleanWidget>();
    RegisterMeshTool<xMeshDocWidget>();
    // Hands over a label and an icon name besides the type. The label is translated when this line
    // runs, so a translator installed later does not change it.
    RegisterMeshTool<xMirrorSelectionWidget>(QObject::tr("Mirror"), "ik_mirrorMesh_128");
}
