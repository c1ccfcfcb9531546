#pragma once

#include <utility>
#include <variant>

#include "VexelCAD/library/volume/MeshVolumeOffset.h"

class vtkTransform;

/// Volumes whose x axis runs along the direction in which a restoration is inserted, as Undercut needs them.
namespace xVolumeLibrary {

/// Makes `transform` lead from the mesh's frame to one where the points' centre is the origin, the direction is -x and
/// the mesh, seen along it, is long along z and narrow along y. Without a direction it is -x already. False, and
/// nothing written, for a direction without length. For float and double.
template <class T>
bool UndercutDirTransform(xPolyData* mesh, vtkTransform* transform, const T* direction);

/// The same, turned so that the box around the mesh is smallest across y and z, and with the direction on `axis`, which
/// has unit length. A mesh without points writes nothing.
template <class T>
bool MinimalUndercutDirTransform(xPolyData* mesh, vtkTransform* transform, const T* direction, const T* axis);
template <class T>
bool MinimalUndercutDirTransform(xPolyData* mesh, vtkTransform* transform, const T* direction) {
    const T axis[3]{-1, 0, 0};
    return MinimalUndercutDirTransform(mesh, transform, direction, axis);
}

/// Margins around the mesh's box as margins around its box in another frame, which then holds the first one.
void MeshBoundsUndercutTransform(xPolyData* mesh, vtkTransform* transform, const std::variant<double*, float*>& margins,
                                 const std::variant<double*, float*>& out);

struct UndercutOffset {
    float offset = 0;  ///< 0 acts as 0.2
    const float* margins = nullptr;
    bool marginsFromMeshBox = false;  ///< they belong to the mesh's own axes
    bool signedDistance = true;
    /// Before and after, along the volume's x axis about the mesh's centre; 1 in one of them: none.
    std::pair<float, float> scales{1, 1};
};

/// MeshVolumeOffset along a direction; `transform` then leads from the volume to the mesh. Takes the number of samples
/// or the size of a voxel. For float and double directions.
template <class T>
Result<VolumeCap> MeshVolumeOffsetUndercutDir(xPolyData* mesh, vtkImageData* volume, vtkTransform* transform,
                                              const T* direction, const UndercutOffset& how,
                                              std::variant<int, float> samplesOrSpacing,
                                              const OffsetOptions& options = {}, Job& job = Job::Silent());

}  // namespace xVolumeLibrary
