#pragma once

#include <QStringList>

class TObject3DCollection;

/// Older projects have no meshes of implants and pins with them. Takes these from the library and returns a sentence
/// for the user about each that it lacks: a plain body stands there instead.
QStringList FindMissingMeshes(const TObject3DCollection& items);
