/*
 * Hands a structure to the crash handler under a name, filed as a mesh, as lines or as points
 * depending on the function called, and takes it out again by its pointer alone, so the caller has
 * to keep that pointer.
 */
#include "VexelCAD/library/common/CrashMeshes.h"

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/reports/CrashHandler.h"

namespace xUtil {

void AddIntermediateMeshToCrashHandler(xPolyData* mesh, std::string name) {
    CrashHandler::addIntermediateStructure(mesh, StructureType::Mesh, std::move(name));
}
void AddIntermediateLinesToCrashHandler(xPolyData* mesh, std::string name) {
    CrashHandler::addIntermediateStructure(mesh, StructureType::Lines, std::move(name));
}
void AddIntermediatePointsToCrashHandler(xPolyData* mesh, std::string name) {
    CrashHandler::addIntermediateStructure(mesh, StructureType::Points, std::move(name));
}
void RemoveIntermediateStructureFromCrashHandler(xPolyData* mesh) {
    CrashHandler::removeIntermediateStructure(mesh);
}

}  // namespace xUtil
