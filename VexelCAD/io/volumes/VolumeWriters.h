#pragma once

#include <QString>

#include "foundation/Result.h"

class vtkImageData;

/// Volumes with one value a voxel as files for other programs, at their place in the patient. `name` comes without an
/// ending. Nothing is half written. Any thread.
namespace xFileUtils {

/// NAME.mhd, with its voxels in NAME.raw.
Status MHDWrite(const QString& folder, const QString& name, vtkImageData* volume);
/// NAME.nii.gz
Status NIFTIWrite(const QString& folder, const QString& name, vtkImageData* volume);
/// NAME.nrrd
Status NRRDWrite(const QString& folder, const QString& name, vtkImageData* volume);

}  // namespace xFileUtils
