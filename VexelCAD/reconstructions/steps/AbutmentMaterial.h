#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// What that tooth's abutment is milled from. Its implant keeps it.
Act<Design> SetAbutmentMaterial(int tooth, int material);
