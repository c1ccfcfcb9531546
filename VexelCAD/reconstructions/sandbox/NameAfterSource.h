#pragma once

#include "VexelCAD/reconstructions/engine/DesignKind.h"

/// The same kind of designs, whose new objects with these roles are called after the object that they use, such as
/// "Plate Split 1".
DesignKind NameAfterSource(DesignKind kind, const std::map<Role, const char*>& endings);
