#pragma once

#include <string>

class xPolyData;

/// Names meshes that are being worked on, so that a crash report can hold them. Take each out again before it ends.
namespace xUtil {

void AddIntermediateMeshToCrashHandler(xPolyData* mesh, std::string name);
void AddIntermediateLinesToCrashHandler(xPolyData* mesh, std::string name);
void AddIntermediatePointsToCrashHandler(xPolyData* mesh, std::string name);
void RemoveIntermediateStructureFromCrashHandler(xPolyData* mesh);

}  // namespace xUtil
