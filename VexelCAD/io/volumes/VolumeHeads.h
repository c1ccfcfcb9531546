#pragma once

#include <string_view>

#include "VexelCAD/io/volumes/VolumeFile.h"

/// The heads of the formats. They check that what they say makes sense, not whether the voxels are there.
namespace xFileUtils::volumes {

Result<VolumeHead> ReadMetaImage(std::string_view file);
Result<VolumeHead> ReadNrrd(std::string_view file);
/// The first 352 bytes are enough.
Result<VolumeHead> ReadNifti(std::string_view file);

}  // namespace xFileUtils::volumes
