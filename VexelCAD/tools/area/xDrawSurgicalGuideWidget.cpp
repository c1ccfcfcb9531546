#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"

void RegisterAreaTools() {
    RegisterMeshTool<xDrawSurgicalGuideWidget>();
}
