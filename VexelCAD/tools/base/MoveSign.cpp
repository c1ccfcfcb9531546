/*
 * Draws one cone for each way around a place and joins them into a single mesh.
 */
#include "VexelCAD/tools/base/MoveSign.h"

#include <vtkAppendPolyData.h>
#include <vtkConeSource.h>
#include <vtkNew.h>
#include <vtkPolyData.h>

#include "VexelCAD/tools/base/Tubes.h"

void shapes::SetMoveSign(vtkPolyData* shape, const ml::vec3d& place, const std::vector<ml::vec3d>& ways,
                         double radius) {
    vtkNew<vtkAppendPolyData> all;
    for (const ml::vec3d& way : ways) {
        vtkNew<vtkConeSource> head;
        // The cone is centred here, so with its height of 1.2 radii it reaches from 1.6 to 2.8
        // radii, clear of the ball. This holds only for ways of length 1. For a radius of 0.5 that
        // is 0.8 to 1.4.
        const ml::vec3d middle = place + way * (2.2 * radius);
        head->SetCenter(middle.x, middle.y, middle.z);
        head->SetDirection(way.x, way.y, way.z);
        head->SetRadius(0.7 * radius);
        head->SetHeight(1.2 * radius);
        head->SetResolution(16);
        // AddInputData takes the finished data without its source, so the cone has to be computed
        // before.
        head->Update();
        all->AddInputData(head->GetOutput());
    }
    Join(shape, all);
}
