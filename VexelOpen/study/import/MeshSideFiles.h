#pragma once

#include <QStringList>

/// Materials and textures that a mesh file names or that lie beside it under its name. Only files below `root`:
/// a mesh from outside can't fetch others.
QStringList MeshSideFiles(const QString& mesh, const QString& root);
