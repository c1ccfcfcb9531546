#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"

#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

void RegisterAreaTools() {
    RegisterMeshTool<xDrawSurgicalGuideWidget>();
    RegisterMeshTool<xVolumeUndercutWidget>();
}
