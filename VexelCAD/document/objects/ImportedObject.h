#pragma once

#include <memory>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/io/meshes/MeshFiles.h"

class xMeshLabel;

/// From what was read of files to objects that the document doesn't hold yet.
namespace ImportedObject {

/// Face scans and pictures keep their texture, and with it the seams of the mesh. On anything else it becomes the
/// colours of the points, which edits can carry on.
bool KeepsTexture(TCADObjectType type);

/// The object stands where side files place it. Needs a mesh.
std::shared_ptr<xMeshLabel> Make(const xFileUtils::ImportedMesh& read, TCADObjectType type, const QString& path);

}  // namespace ImportedObject
