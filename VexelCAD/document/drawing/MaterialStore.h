#pragma once

#include "VexelCAD/document/drawing/Materials.h"

/// As it came with the program.
const Material& GetDefaultMaterial(TCurvatureRendering material);
/// Keeps how the material looks in the user's settings. Surfaces made of it follow with the next change of their
/// colour.
void SetMaterial(TCurvatureRendering material, const Material& look);
