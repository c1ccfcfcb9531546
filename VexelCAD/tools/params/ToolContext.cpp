/*
 * Holds the single context, built on the first call to Get.
 */
#include "VexelCAD/tools/params/ToolContext.h"

ToolContext& ToolContext::Get() {
    static ToolContext context;
    return context;
}
