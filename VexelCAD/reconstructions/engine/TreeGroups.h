#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// The groups under which the tree lists the objects of a workflow. Without its own, each role is one.
namespace TreeGroups {

/// Untranslated; null: by the role.
using Name = std::function<const char*(const Role& role, const Design& design)>;
/// For workflows of that element's name.
void Register(const QString& element, Name name);
QString Find(const QString& element, const Role& role, const Design& design);

}  // namespace TreeGroups
