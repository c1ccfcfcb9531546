#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Reads in scans of jaws which implants are there, by their coded healing abutments, for other programs.
namespace TessalyDecoding {

extern const Workflow<Design> Table;
void Register();

}  // namespace TessalyDecoding
