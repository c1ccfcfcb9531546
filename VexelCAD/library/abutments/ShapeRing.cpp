/*
 * Gives one ring of an abutment its cylindrical or angular outline, by copying it into VTK points,
 * having a profile function change these and copying them back; a standard shape returns
 * untouched.
 */
#include "VexelCAD/library/abutments/ShapeRing.h"

#include <vtkPoints.h>

#include <numbers>

#include "VexelCAD/library/curves/shape/Profiles.h"

using ml::vec3d;

void abutments::ShapeRing(std::vector<vec3d>& ring, const std::vector<float>& angles, const TAbutmentParams& params) {
    if (params.Shape == TAbutmentShape::Standard) return;
    // By default vtkPoints stores floats, so shaped rings come back in single precision.
    vtkNew<vtkPoints> points;
    for (const vec3d& p : ring) points->InsertNextPoint(p.data());
    if (params.Shape == TAbutmentShape::Cylindrical)
        xMeshLibrary::ApplyCylindricalProfileByAngles(points, angles);
    else
        xMeshLibrary::ApplyAngularProfileByAngles(points, angles,
                                                  params.ShapeRotation * std::numbers::pi_v<float> / 180, 0.999f);
    for (std::size_t i = 0; i < ring.size(); ++i) ring[i] = vec3d(points->GetPoint(static_cast<vtkIdType>(i)));
}
