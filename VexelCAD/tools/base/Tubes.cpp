/*
 * Builds tubes for several lines one by one and merges them through an append filter into a single
 * shape.
 */
#include "VexelCAD/tools/base/Tubes.h"

#include <vtkAppendPolyData.h>

void shapes::Join(vtkPolyData* shape, vtkAppendPolyData* parts) {
    shape->Initialize();
    // With nothing appended the filter is not run, and the shape stays empty as Initialize left
    // it.
    if (parts->GetNumberOfInputConnections(0) == 0) return;
    parts->Update();
    shape->ShallowCopy(parts->GetOutput());
}

void shapes::SetTubes(vtkPolyData* shape, const std::vector<std::vector<ml::vec3f>>& lines, bool closed,
                      double radius) {
    vtkNew<vtkAppendPolyData> all;
    for (const std::vector<ml::vec3f>& line : lines) {
        if (line.size() < 2) continue;
        vtkNew<vtkPolyData> tube;
        SetTube(tube, line, closed, radius);
        all->AddInputData(tube);
    }
    Join(shape, all);
}
