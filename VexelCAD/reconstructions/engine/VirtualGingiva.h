#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// Gum that the user has added to a scan. It belongs to the jaw, and to no step: the engine gives it to acts, which
/// only read it.
inline constexpr Role VirtualGingiva{"VirtualGingivaId", TCADObjectType{15}, "Virtual Gingiva"};
