#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// Roles that several workflows know.
namespace Roles {

/// The scan of the jaw that is worked on.
inline constexpr Role Model{"ModelId", TCADObjectType::Model, "Model"};

}  // namespace Roles
