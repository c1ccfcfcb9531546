/*
 * Builds a ball of voxels for the volume tests and measures what became of it: the largest
 * distance of the surface from the true ball, and the raw bytes for exact comparison.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VexelCAD/document/volumes/xVolumeLabel.h"

/// A ball of voxels in the middle of a cube, in mm.
inline void MakeBall(vtkImageData* volume, double radius, double spacing, int type = VTK_FLOAT) {
    // Radius 8 at spacing 0.3 gives 2 * 26 + 21 = 73. The number is odd, so one voxel lies at the
    // centre, with about ten spare voxels on each side.
    const int side = 2 * static_cast<int>(radius / spacing) + 21;
    volume->SetDimensions(side, side, side);
    volume->SetSpacing(spacing, spacing, spacing);
    volume->SetOrigin(-spacing * (side / 2), -spacing * (side / 2), -spacing * (side / 2));
    volume->AllocateScalars(type, 1);
    for (int z = 0; z < side; ++z)
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const double distance = spacing * std::hypot(x - side / 2, y - side / 2, z - side / 2);
                // Positive inside, 0 on the surface, and cut off 2 mm away from it.
                volume->SetScalarComponentFromDouble(x, y, z, 0, std::clamp(radius - distance, -2., 2.));
            }
}

/// How far the surface is from the ball's at most.
inline double Roughness(const xVolumeLabel& label, double radius) {
    double most = 0;
    for (const ml::vec3f& p : label.GetMesh()->Points()) most = std::max<double>(most, std::abs(length(p) - radius));
    return most;
}

inline std::string Voxels(const xVolumeLabel& label) {
    vtkImageData* const volume = label.GetVolume();
    return {static_cast<const char*>(volume->GetScalarPointer()),
            static_cast<std::size_t>(volume->GetNumberOfPoints()) * volume->GetScalarSize()};
}
