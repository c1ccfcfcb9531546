#pragma once

#include <QString>

#include "VexelView/items/ItemMesh.h"

/// The same for a mesh that was saved and read again, which numbers its points anew. Computed once, by the GUI thread.
QString MeshSum(const ItemMeshPtr& mesh);
