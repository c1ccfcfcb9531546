#pragma once

#include <vtkSmartPointer.h>

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;
class xPolyData;
class xVolumeLabel;

/// Voxels for a label, and a mask that fits them; null when it has none.
struct LabelVoxels {
    vtkSmartPointer<vtkImageData> volume, mask;
};

/// The label's body joined with closed meshes, which lie in its own frame. The volume grows as far as they reach. The
/// label stays as it is. Voxels of any type that holds negative values.
Result<LabelVoxels> AddMeshes(const xVolumeLabel& label, const std::vector<xPolyData*>& meshes,
                              Job& job = Job::Silent());
