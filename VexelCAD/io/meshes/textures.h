#pragma once

#include <QImage>

#include "VexelCAD/io/meshes/assemble.h"

namespace xFileUtils {

/// The picture as the toolkit has it: the first row is the lowest, and a pixel has four bytes.
vtkSmartPointer<vtkImageData> ToImageData(const QImage& picture);

/// The picture that another file calls by this name; null when there is none.
QImage LoadPicture(const QString& name, const QString& folder);
vtkSmartPointer<vtkImageData> LoadTexture(const QString& name, const QString& folder);

}  // namespace xFileUtils
