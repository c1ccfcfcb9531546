#pragma once

#include <QStringList>

#include "foundation/Result.h"

class vtkImageData;
class xPolyData;

/// Mesh files are written whole or not at all: after a failure the old file is there. An empty mesh is refused.
namespace xFileUtils {

/// Binary.
Status STLWrite(const QString& path, xPolyData* mesh);
/// The same, enciphered with the password of library meshes.
Status ESTLWrite(const QString& path, xPolyData* mesh);
/// With normals and texture coordinates when the points have them, and their colours. A texture goes into a .jpg, named
/// by a .mtl, beside it and takes the colours' place.
Status OBJWrite(const QString& path, xPolyData* mesh, vtkImageData* texture = nullptr);
/// Text, with the points' colours.
Status OFFWrite(const QString& path, xPolyData* mesh);
/// An enciphered OBJ text.
Status X3DWrite(const QString& path, xPolyData* mesh);
/// Binary, called .ply whatever the path's suffix, with the points' colours. A texture goes into a .jpg beside it and
/// takes the colours' place.
Status PLYWrite(const QString& path, xPolyData* mesh, vtkImageData* texture);
/// What these writers make for a path, by its suffix, `textured` when the mesh has a texture.
QStringList FilesWritten(const QString& path, bool textured);
/// The program's own form; files called .expd and .expdc are compressed. Reading needs the same flag.
Status PolyDataWrite(const QString& path, xPolyData* mesh, bool withColors);

}  // namespace xFileUtils
