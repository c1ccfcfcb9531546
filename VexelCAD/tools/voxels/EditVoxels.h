#pragma once

#include <vtkLinearTransform.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/affine.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "foundation/Job.h"

/// Changes the voxels of a box of a label, or of a copy of them. `edit` gets the place of each in the world and its
/// depth, above 0 inside and in mm near the surface, and returns the new one. Any number of threads call it.
template <class Edit>
void EditVoxels(const xVolumeLabel& label, vtkImageData& volume, const VoxelExtent& extent, Edit&& edit,
                Job& job = Job::Silent()) {
    if (extent.IsEmpty()) return;
    const double scale = label.GetValuesPerMm() * (label.GetFlipIntensities() ? -1 : 1);
    const double* const matrix = label.GetTransform()->GetMatrix()->GetData();
    const ml::voxel::grid grid(&volume);
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            ml::alg::parallel_for(
                1L * extent.Size(1) * extent.Size(2),
                [&](long row) {
                    if (job.IsCancelled()) return;
                    const int y = extent[2] + static_cast<int>(row % extent.Size(1)),
                              z = extent[4] + static_cast<int>(row / extent.Size(1));
                    for (int x = extent[0]; x <= extent[1]; ++x) {
                        T& voxel = voxels[grid.index(x, y, z)];
                        const double depth = static_cast<double>(voxel) / scale;
                        const ml::vec3d place(grid.origin.x + x * grid.spacing.x, grid.origin.y + y * grid.spacing.y,
                                              grid.origin.z + z * grid.spacing.z);
                        const double next = edit(ml::voxel::moved(matrix, place), depth);
                        if (next != depth) voxel = xArrayLibrary::Saturate<T>(next * scale);
                    }
                },
                1);
        },
        &volume);
    volume.Modified();
}
