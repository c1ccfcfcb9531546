#pragma once

#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

/// Printable models for teeth of several kinds: prepared ones get a die, those on implants an analog, and the others
/// stay in the model. The model builder makes them, once it is known where all that is.
namespace Formaxa {

const WorkflowTable& Table();
void Register();

}  // namespace Formaxa
