#pragma once

#include "VexelCAD/document/drawing/xColor.h"

/// What all tools have in common, so that the user knows again what he can take hold of.
struct xGlobalSettings {
    /// Of curves and handles, and of the one under the mouse.
    static constexpr xColor CurveEditColor{229 / 255.f, 158 / 255.f, 47 / 255.f};
    static constexpr xColor CurveEditHoverColor{16 / 255.f, 222 / 255.f, 16 / 255.f};
    /// Of texts beside objects.
    static constexpr xColor AnnotationColor{1, 1, 1};
};
