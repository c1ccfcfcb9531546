#include "VexelCAD/tools/teeth/SmoothLine.h"

#include <vtkNew.h>
#include <vtkPoints.h>

#include "VexelCAD/library/curves/splines/SampleSpline.h"

std::vector<ml::vec3f> SmoothLine(const std::vector<ml::vec3d>& places) {
    std::vector<ml::vec3f> line;
    vtkNew<vtkPoints> points, samples;
    for (const ml::vec3d& p : places) points->InsertNextPoint(p.data());
    if (places.size() > 2)
        xMeshLibrary::SampleSpline(points, 8 * static_cast<int>(places.size()), samples, false, SplineCardinal, true,
                                   false);
    else
        samples->InsertNextPoint(places.front().data());
    for (vtkIdType i = 0; i < samples->GetNumberOfPoints(); ++i) line.emplace_back(ml::vec3d(samples->GetPoint(i)));
    line.emplace_back(places.back());
    return line;
}
