/*
 * Cuts volumes with signed distances to a prism. The constructor turns the polygon into a flat
 * image of distances and a matrix that leads into its plane. GetDistance joins that image with the
 * two end heights, and Apply lowers the depths of a label by the result. Reading changes no
 * member, but SetHeights does, so it must not run beside the readers.
 */
#include "VexelCAD/tools/voxels/PolygonPrism.h"

#include <vtkLinearTransform.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/library/cut/BiLinear2DInterpolation.h"
#include "VexelCAD/tools/voxels/EditVoxels.h"

using ml::vec3d;
using ml::voxel::moved;

PolygonPrism::PolygonPrism(const std::vector<vec3d>& corners, vec3d origin, vec3d normal, double reach, double spacing)
    : m_origin(origin), m_normal(normalized(normal)) {
    vtkNew<vtkPoints> points;
    for (const vec3d& p : corners) points->InsertNextPoint(p.data());
    m_polygon->SetPolygon(points, origin.data(), normal.data(), false, 0.);
    m_polygon->GeneratePolygonSDF(reach, spacing);
    // Plain numbers for GetDistance, which then needs no call into the transform. It has to be a
    // linear one, since SafeDownCast gives null for others.
    const double* const matrix = vtkLinearTransform::SafeDownCast(m_polygon->GetTransform())->GetMatrix()->GetData();
    std::copy_n(matrix, 16, m_toPlane);
}

void PolygonPrism::SetHeights(double low, double high) {
    m_low = low;
    m_high = high;
}

double PolygonPrism::GetDistance(const vec3d& place) const {
    vtkImageData* const distances = m_polygon->GetPolygonSDF();
    const vec3d on = moved(m_toPlane, place);
    const float at[] = {static_cast<float>(on.x), static_cast<float>(on.y)};
    const int* const size = distances->GetDimensions();
    // The next value in x is one element on, the next in y a whole row.
    const long long steps[]{1, size[0]};
    const double beside =
        xMathLibrary::BiLinear2DInterpolation(at, static_cast<const float*>(distances->GetScalarPointer()),
                                              distances->GetOrigin(), distances->GetSpacing(), size, steps);
    const double height = GetHeight(place);
    // The largest of the three wins, as a place must be within all limits to be inside. With
    // heights 0 to 10, a place at height 12 and 3 within the outline gives max(-3, 2, -12) = 2.
    return std::max({beside, height - m_high, m_low - height});
}

void PolygonPrism::Apply(Edit edit, const xVolumeLabel& label, vtkImageData& volume, const VoxelExtent& extent,
                         double offset, Job& job) const {
    EditVoxels(
        label, volume, extent,
        [&](const vec3d& place, double depth) {
            if (!(depth > 0)) return depth;  // nothing is there
            const double away = GetDistance(place);
            // The minimum can only take material away. Removing with an offset of 0.5, a place 0.2
            // outside the prism gets at most -0.3 and is emptied too.
            return std::min(depth, (edit == Edit::Remove ? away : -away) - offset);
        },
        job);
}
