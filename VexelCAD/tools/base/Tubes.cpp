#include "VexelCAD/tools/base/Tubes.h"

#include <vtkAppendPolyData.h>

void shapes::SetTubes(vtkPolyData* shape, const std::vector<std::vector<ml::vec3f>>& lines, bool closed,
                      double radius) {
    shape->Initialize();
    vtkNew<vtkAppendPolyData> all;
    for (const std::vector<ml::vec3f>& line : lines) {
        if (line.size() < 2) continue;
        vtkNew<vtkPolyData> tube;
        SetTube(tube, line, closed, radius);
        all->AddInputData(tube);
    }
    if (all->GetNumberOfInputConnections(0) == 0) return;
    all->Update();
    shape->ShallowCopy(all->GetOutput());
}
