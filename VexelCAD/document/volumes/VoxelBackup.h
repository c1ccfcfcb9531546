#pragma once

#include <vtkSmartPointer.h>

#include <map>
#include <vector>

#include "VexelCAD/document/volumes/VoxelExtent.h"

class vtkImageData;

/// Parts of a volume as they were, in small cubes: it grows with what changes, not with the volume.
class VoxelBackup {
public:
    explicit VoxelBackup(vtkImageData* volume);

    /// Call it before the voxels of a box change. What is kept already stays as it was first.
    void Keep(const VoxelExtent& extent);
    /// Lets go of cubes that are still the same in the volume.
    void DropUnchanged();
    /// Exchanges what is kept with what the volume has there. Nothing happens when its size or type is another now.
    void Swap();

    bool IsEmpty() const { return m_cubes.empty(); }
    unsigned long long GetBytes() const;

private:
    static constexpr int Side = 16;
    using Cube = std::vector<char>;
    /// copy(in the volume, in the cube, bytes) for each row.
    template <class Copy>
    void EachRow(long place, Cube& cube, Copy&& copy) const;

    vtkSmartPointer<vtkImageData> m_volume;
    std::array<int, 3> m_size, m_blocks;
    int m_type, m_voxel;  ///< the voxels' type and their bytes
    std::map<long, Cube> m_cubes;
};
