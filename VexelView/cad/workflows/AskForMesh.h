#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// Lets the user choose a file of a mesh. Null when none was chosen, or after telling why it can't be read.
MeshPtr AskForMesh(const QString& title);
