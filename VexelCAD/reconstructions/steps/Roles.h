#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// Roles that several workflows know.
namespace Roles {

/// The scan of the jaw that is worked on.
inline constexpr Role Model{"ModelId", TCADObjectType::Model, "Model"};
/// What it is without undercuts, see Blockout.h.
inline constexpr Role BlockoutSurface{"BlockoutModelId", TCADObjectType{57}, "Blockout Surface"};

}  // namespace Roles
