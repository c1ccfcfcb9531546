#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;

namespace xVolumeLibrary {

/// The lowest value that each place sees while the volume moves: for distances, all that the object passes through.
/// Transforms lead from a place to where the volume is read. The output has the volume's voxels, and as many more as
/// the motion needs; where the volume never comes it holds the highest value. With `limit`, 50 transforms at most
/// are used, evenly chosen. After a cancel the output is as it was.
Status SweptVolume(vtkImageData* volume,
                   const std::vector<std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>>& transforms,
                   vtkImageData* output, bool limit, Job& job = Job::Silent());

}  // namespace xVolumeLibrary
