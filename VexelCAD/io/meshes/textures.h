#pragma once

#include <QImage>

#include "VexelCAD/io/meshes/assemble.h"

namespace xFileUtils {

/// The picture as the toolkit has it: the first row is the lowest, and a pixel has four bytes.
vtkSmartPointer<vtkImageData> ToImageData(const QImage& picture);

/// Null when the file is no picture, or says that it is larger than any texture.
QImage ReadPicture(const QString& path);
/// The picture that another file calls by this name; null when there is none.
QImage LoadPicture(const QString& name, const QString& folder);
vtkSmartPointer<vtkImageData> LoadTexture(const QString& name, const QString& folder);

}  // namespace xFileUtils
