/*
 * Folds one volume into another in place. Run finds the value type and hands both arrays to the
 * merge; one overload pairs voxels by their position in the array, while the other moves each
 * voxel's centre into the second volume and interpolates there. The second volume is only read.
 */
#include "VexelCAD/library/volume/VolumeMerge.h"

#include <vtkTransform.h>

#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/affine.h"
#include "VexelCAD/library/volume/interpolate.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

// The strict comparisons keep the old value on a tie, and also when either value is NaN.
template <class T>
T Merged(T old, T other, bool larger) {
    return (larger ? other > old : other < old) ? other : old;
}

/// Calls merge(voxels, other voxels) for volumes of one type.
template <class Merge>
void Run(vtkImageData* volume, vtkImageData* other, Merge&& merge) {
    // The types must match because the second array is read as the type found for the first.
    if (!volume || !other || volume->GetScalarType() != other->GetScalarType()) return;
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            const T* from = xUtil::CastScalarPointer<T>(other);
            if (voxels && from) merge(voxels, from);
        },
        volume);
}

}  // namespace

void VolumeMerge(vtkImageData* volume, vtkImageData* other, bool larger) {
    Run(volume, other, [&](auto* voxels, const auto* from) {
        const long count = volume->GetNumberOfPoints();
        if (count != other->GetNumberOfPoints()) return;
        ml::alg::parallel_blocks(count, 32768, [&](long begin, long end) {
            if (larger)
                for (long i = begin; i < end; ++i) voxels[i] = Merged(voxels[i], from[i], true);
            else
                for (long i = begin; i < end; ++i) voxels[i] = Merged(voxels[i], from[i], false);
        });
    });
}

void VolumeMerge(vtkImageData* volume, vtkTransform* place, vtkImageData* other, vtkTransform* otherPlace,
                 bool larger) {
    vtkNew<vtkMatrix4x4> across;  // from the first volume into the second
    vtkMatrix4x4::Invert(otherPlace->GetMatrix(), across);
    // If the first place shifts by 5 and the other by 2, this shifts by 3: a voxel at 1 is at 6 in
    // the common frame and at 4 in the second volume.
    vtkMatrix4x4::Multiply4x4(across, place->GetMatrix(), across);
    Run(volume, other, [&]<class T>(T* voxels, const T* from) {
        const ml::voxel::grid grid(volume), source(other);
        const double lowest = other->GetScalarRange()[0];
        const auto surrounded = [&](const ml::vec3d& p) {
            for (int k = 0; k < 3; ++k) {
                const double at = (p[k] - source.origin[k]) / source.spacing[k];
                // Stopping short of the last voxel leaves a next one to interpolate with: 10
                // voxels take 0 up to just below 9, and an axis with a single voxel takes nothing.
                // The negation turns NaN away.
                if (!(at >= 0 && at < source.size[k] - 1)) return false;
            }
            return true;
        };
        ml::alg::parallel_for(grid.count(), [&](long i) {
            const ml::vec3d p = ml::voxel::moved(across->GetData(), ml::vec3d(grid.at(i)));
            if (!surrounded(p)) return;
            const T value = xArrayLibrary::Saturate<T>(ml::voxel::interpolate(source, from, p, lowest));
            // Compared after the conversion to T, so a blend that comes out as the lowest value
            // counts as empty too.
            if (static_cast<double>(value) != lowest) voxels[i] = Merged(voxels[i], value, larger);
        });
    });
}

}  // namespace xVolumeLibrary
