/*
 * Keeps a mesh registered with the crash handler for the length of a scope, also when the scope is
 * left early.
 */
#pragma once

#include <string>

#include "VexelCAD/library/common/CrashMeshes.h"

/// While it lives, a crash report holds the mesh.
class InCrashReport {
public:
    InCrashReport(xPolyData* mesh, std::string name) : m_mesh(mesh) {
        xUtil::AddIntermediateMeshToCrashHandler(mesh, std::move(name));
    }
    ~InCrashReport() { xUtil::RemoveIntermediateStructureFromCrashHandler(m_mesh); }
    // A copy would take the mesh out of the report twice, the first time too early.
    InCrashReport(const InCrashReport&) = delete;
    InCrashReport& operator=(const InCrashReport&) = delete;

private:
    xPolyData* m_mesh;
};
