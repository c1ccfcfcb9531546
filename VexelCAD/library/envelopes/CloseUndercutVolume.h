#pragma once

#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {

/// Writes a value into the last layer of voxels along x, so that a surface drawn at that value closes there; also into
/// the first one, and into the four sides, when asked for.
template <class T>
void CloseUndercutVolume(vtkImageData* volume, const T& value, bool closeSides, bool closeStart) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class V>(V* voxels) {
            if (!voxels) return;
            const auto& [nx, ny, nz] = ml::voxel::grid(volume).size;
            const long step = volume->GetNumberOfScalarComponents();
            for (int z = 0; z < nz; ++z)
                for (int y = 0; y < ny; ++y) {
                    V* const row = voxels + step * nx * (y + long{ny} * z);
                    if (closeSides && (y == 0 || z == 0 || y == ny - 1 || z == nz - 1))
                        for (int x = 0; x < nx; ++x) row[step * x] = static_cast<V>(value);
                    if (closeStart) row[0] = static_cast<V>(value);
                    row[step * (nx - 1)] = static_cast<V>(value);
                }
        },
        volume);
}

}  // namespace xVolumeLibrary
