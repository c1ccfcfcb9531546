/*
 * Cuts one slice out of a volume as a float image one voxel thick and traces where it passes 0.
 * The contour filter gives loose segments, the stripper joins them into curves, and CleanMesh
 * writes them to the output.
 */
#include "VexelCAD/library/volume/VolumeContour.h"

#include <vtkContourFilter.h>
#include <vtkStripper.h>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/slice.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {

void VolumeContour(vtkImageData* volume, xPolyData* out, const int* index, int axis) {
    // Cleared first, so that the early return below leaves no old curves behind.
    out->ResetAll();
    const ml::voxel::grid grid(volume);
    const ml::voxel::slice slice(grid, index, axis);
    vtkNew<vtkImageData> picture;
    xUtil::ExecuteOnCastScalarPointerWithArgs(
        [&](const auto* voxels) {
            if (!voxels || slice.count == 0) return;
            std::array<int, 3> size = grid.size;
            ml::vec3d origin = grid.origin;
            size[slice.axis] = 1;
            // Only the origin along the axis moves to the slice, so the curves come out at their
            // place in the volume.
            origin[slice.axis] += index[slice.axis] * grid.spacing[slice.axis];
            picture->SetDimensions(size.data());
            picture->SetOrigin(origin.data());
            picture->SetSpacing(grid.spacing.data());
            picture->AllocateScalars(VTK_FLOAT, 1);
            auto* pixels = static_cast<float*>(picture->GetScalarPointer());
            ml::alg::parallel_for(slice.count, [&](long n) { pixels[n] = static_cast<float>(voxels[slice.voxel(n)]); });
        },
        volume);
    if (picture->GetNumberOfPoints() <= 0) return;

    vtkNew<vtkContourFilter> contour;
    contour->SetInputData(picture);
    contour->SetValue(0, 0);
    vtkNew<vtkStripper> curves;
    curves->SetInputConnection(contour->GetOutputPort());
    // By default VTK's stripper breaks curves off at a set length; this keeps long ones whole.
    curves->SetMaximumLength(VTK_INT_MAX);
    curves->JoinContiguousSegmentsOn();
    curves->Update();
    xMeshLibrary::CleanMesh(curves->GetOutput(), out, true, false);
}

}  // namespace xVolumeLibrary
