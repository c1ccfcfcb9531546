#pragma once

#include <QString>
#include <memory>
#include <optional>

#include "VexelCAD/io/implants/xImplantsDatabase.h"

class QWidget;

/// All implant libraries, as they were read last. With a window while that takes long.
std::shared_ptr<const xImplantsDatabase> ImplantLibraries();

/// Lets the user choose an implant, without its meshes. It begins with `first`, which may be a whole line.
std::optional<xImplantLibraryEntry> ChooseImplant(const xImplantLibraryEntry* first, const QString& hint,
                                                  QWidget* parent);
