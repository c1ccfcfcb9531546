#pragma once

#include <optional>

#include "stllib/chooser/ImplantChoice.h"

class QWidget;
class STLLibraryManager;

namespace stllib {

/// Lets the user choose an implant with its parts, beginning with `present` or else the last one chosen. None when
/// cancelled.
std::optional<ImplantChoice> chooseImplant(STLLibraryManager& manager, QWidget* parent,
                                           const ChoiceNames& present = {});

}  // namespace stllib
