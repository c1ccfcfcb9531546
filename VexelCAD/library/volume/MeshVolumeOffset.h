#pragma once

#include <string>
#include <utility>

#include "VexelCAD/library/volume/xDistanceMap.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkTransform;

/// Volumes of distances around a mesh, whose surface at a distance is the mesh's offset. Distances are capped a few
/// voxels beyond `offset`. Signed ones are negative inside; an open mesh then counts as closed by flat lids. After a
/// failure or a cancel all outputs are as they were.
namespace xVolumeLibrary {

struct OffsetOptions {
    /// With a title the work runs behind a progress window, whose cancel button counts in place of the job's.
    std::string title;
    /// How far beyond the offset distances go, in voxels.
    float capVoxels = 4;
    /// Bend the distances, to make material thicker or thinner in places. See xDistanceMap.
    xDistanceMap::WeightFunction weight;
    xDistanceMap::StartFunction weightStart;
};

/// The largest distance in the volume: relative to the volume's longest side, and as it is.
using VolumeCap = std::pair<double, double>;

/// Lays the volume out around the mesh, or around `bounds`, as AllocateMeshVolumeOffset does.
Result<VolumeCap> MeshVolumeOffset(xPolyData* mesh, vtkImageData* volume, float offset, bool signedDistance,
                                   const float* margins, int samples, const OffsetOptions& options = {},
                                   Job& job = Job::Silent(), const double* bounds = nullptr);
/// The same margin on all sides. With `box` the volume follows the mesh's own axes; `box` then leads from the volume
/// to the mesh.
Result<VolumeCap> MeshVolumeOffset(xPolyData* mesh, vtkImageData* volume, float offset, bool signedDistance,
                                   float margin, int samples, const OffsetOptions& options = {},
                                   Job& job = Job::Silent(), vtkTransform* box = nullptr);
/// Fills a volume that is laid out already. `place`, if any, leads from the volume to the mesh.
Result<VolumeCap> MeshVolumeOffset(vtkImageData* volume, vtkTransform* place, xPolyData* mesh, float offset,
                                   bool signedDistance, const OffsetOptions& options = {}, Job& job = Job::Silent());

/// Replaces the mesh by its offset surface. Unsigned distances give a shell around an open surface. `decimate` and
/// `keepAll` as in MeshVolumeReconstruct.
Result<VolumeCap> MeshVolumeOffset(xPolyData* mesh, float offset, bool signedDistance, float margin, bool decimate,
                                   int samples, bool keepAll, const OffsetOptions& options = {},
                                   Job& job = Job::Silent());

}  // namespace xVolumeLibrary
