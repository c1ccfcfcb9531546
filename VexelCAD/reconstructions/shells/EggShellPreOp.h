#pragma once

#include "VexelCAD/reconstructions/shells/PreOpDesign.h"

/// Hollow crowns in the shape that the teeth have before they are prepared. They are lined in the mouth afterwards.
namespace EggShellPreOp {

const WorkflowTable& Table();

/// In mm.
Act<CrownDesign> SetThickness(float thickness);

void Register();

}  // namespace EggShellPreOp
