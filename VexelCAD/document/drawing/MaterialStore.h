#pragma once

#include "VexelCAD/document/drawing/Materials.h"

/// As it came with the program, with the light that the material then had.
const Material& GetDefaultMaterial(TCurvatureRendering material);
/// With either light, as it came with the program and as the user last had it.
const Material& GetDefaultMaterial(TCurvatureRendering material, bool physical);
Material ReadMaterial(TCurvatureRendering material, bool physical);
/// Keeps how the material looks in the user's settings. Surfaces made of it follow with the next change of their
/// colour.
void SetMaterial(TCurvatureRendering material, const Material& look);
