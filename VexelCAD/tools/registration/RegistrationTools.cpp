/*
 * Registers the four registration tools, three of them with a name and an icon.
 */
#include "VexelCAD/tools/registration/RegistrationTools.h"

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"
#include "VexelCAD/tools/registration/xMeshToImageRegistrationByPointsWidget.h"
#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"

void RegisterRegistrationTools() {
    RegisterMeshTool<xSTLRegistrationWidget>(QObject::tr("Matching"), "ik_matching");
    RegisterMeshTool<xMeshAlignmentWidget>(QObject::tr("Alignment"), "ik_scanOrientering");
    RegisterMeshTool<xMeshToMeshRegistrationMergeWidget>(QObject::tr("Merge STL files"), "ik_mergeTeeth");
    // Has neither name nor icon here: the matching panel starts it in place of the surface
    // matching when the chosen object is a picture.
    RegisterMeshTool<xMeshToImageRegistrationByPointsWidget>();
}
