#pragma once

#include <QColor>

#include "VexelCAD/document/drawing/ObjectTypes.h"

/// Red, green, blue and alpha, each normally from 0 to 1. Only conversions to bytes clamp.
struct xColor {
    float red, green, blue, alpha;

    /// A random saturated colour.
    xColor();
    constexpr xColor(float r, float g, float b, float a = 1) : red(r), green(g), blue(b), alpha(a) {}
    xColor(const unsigned char* rgb, float a) : xColor(rgb[0] / 255.f, rgb[1] / 255.f, rgb[2] / 255.f, a) {}
    explicit xColor(const QColor& color);

    bool operator==(const xColor&) const = default;

    /// Opaque.
    QColor GetQColor() const;

    /// The colour in which objects of a type first appear. That of guides is a setting.
    static xColor Palette(TCADObjectType type, float alpha = 1);
};
