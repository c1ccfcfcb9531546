#pragma once

#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelView/cad/tests/use.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/scans/Scans.h"

/// A planning window with a scan, before the button that opens it in the CAD module.
struct ScannedWindow {
    ScannedWindow() {
        planmesh::Add(*window, *MakeArch({.triangles = 20'000}), "Anatomy", QColor(230, 220, 200));
        Open(*window, TabWidgetTab::DataImport);
    }

    const bool isRegistered = [] {
        RegisterProject();
        RegisterScans();
        RegisterCadModule();
        return true;
    }();
    const Program program;
    const OpenWindow window{{1366, 768}, {100, 100, 80}, 1.2};
};
