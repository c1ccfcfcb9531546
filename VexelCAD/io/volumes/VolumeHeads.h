#pragma once

#include <string_view>

#include "VexelCAD/io/volumes/VolumeFile.h"

/// The heads of the formats. They check that what they say makes sense, not whether the voxels are there.
namespace xFileUtils::volumes {

Result<VolumeHead> ReadMetaImage(std::string_view file);
Result<VolumeHead> ReadNrrd(std::string_view file);
/// The first 352 bytes are enough.
Result<VolumeHead> ReadNifti(std::string_view file);
Result<VolumeHead> ReadGipl(std::string_view file);
/// Of binary .vtk files.
Result<VolumeHead> ReadVtk(std::string_view file);
/// With the voxels, which may be packed in many ways.
Result<VolumeHead> ReadVti(const QString& path, std::shared_ptr<const char>& voxels);
/// Whether that many bytes of voxels can come out of a packed file of this size. More than a gigabyte has to be worth
/// its memory: no scanner's images are that empty.
bool CanHold(std::size_t packed, double voxels);
/// The head, or why it makes no sense.
Result<VolumeHead> Check(VolumeHead head);

}  // namespace xFileUtils::volumes
