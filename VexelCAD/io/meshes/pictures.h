#pragma once

#include "VexelCAD/io/meshes/MeshFiles.h"

/// Photographs of the patient as flat, textured meshes.
namespace xFileUtils {

/// From where a picture was taken.
enum class PictureSide { Front, Top, Left, Right };

/// Any common picture, also HEIF. Pixels are 1/72 inch wide, and the first row is the lowest.
Result<vtkSmartPointer<vtkImageData>> Load2DImage(const QString& path);

/// Adds the turn of a picture from the XY plane into the patient's space.
void Compose2DImageXYPlaneTransformation(PictureSide side, vtkTransform* transform);

/// The picture's rectangle in its place, with the picture as texture.
Result<MeshFile> ReadPictureFile(const QString& path, PictureSide side);

}  // namespace xFileUtils
