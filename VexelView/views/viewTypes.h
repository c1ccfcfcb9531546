#pragma once

#include "VexelView/scene/ViewTypes.h"

/// Shift counts 1, Control 2 and Alt 3; the code is their sum.
using TToolModifierKeys = int;

/// How the 3-D view shows where the slices cut.
enum class TScoutMode : int { None, Lines, Planes, Off };

constexpr bool Is3DLike(TImageType type) {
    return type == TImageType::View3D || type == TImageType::STLSurface || type == TImageType::Preview3D;
}

/// The names under which projects and reports keep filter modes.
const char* GetStringFromFilterMode(TFilterMode mode);
