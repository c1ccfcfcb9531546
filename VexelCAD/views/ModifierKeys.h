#pragma once

#include "VexelCAD/views/xToolInput.h"

constexpr auto ShiftAlt = TModifierKeys(static_cast<int>(TModifierKeys::Shift) + static_cast<int>(TModifierKeys::Alt));

/// Whether Shift, or Alt, is held: alone, or both together.
constexpr bool Holds(TModifierKeys keys, TModifierKeys shiftOrAlt) {
    return keys == shiftOrAlt || keys == ShiftAlt;
}
