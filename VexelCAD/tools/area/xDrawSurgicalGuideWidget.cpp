/*
 * Registers the guide-drawing and undercut tools as mesh tools, each by its type.
 */
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"

#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/base/EditTools.h"

void RegisterAreaTools() {
    RegisterMeshTool<xDrawSurgicalGuideWidget>();
    RegisterMeshTool<xVolumeUndercutWidget>();
}
