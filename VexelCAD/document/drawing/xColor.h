#pragma once

#include <QColor>
#include <string>

#include "VexelCAD/document/drawing/ObjectTypes.h"

/// Red, green, blue and alpha, each normally from 0 to 1. Only conversions to bytes clamp.
struct xColor {
    float red, green, blue, alpha;

    /// A random saturated colour.
    xColor();
    constexpr xColor(float r, float g, float b, float a = 1) : red(r), green(g), blue(b), alpha(a) {}
    xColor(const unsigned char* rgb, float a) : xColor(rgb[0] / 255.f, rgb[1] / 255.f, rgb[2] / 255.f, a) {}
    xColor(const double* rgb, double a)
        : xColor(static_cast<float>(rgb[0]), static_cast<float>(rgb[1]), static_cast<float>(rgb[2]),
                 static_cast<float>(a)) {}
    explicit xColor(const QColor& color);
    /// "red" or "r", and so on for green, blue, yellow, cyan, magenta, white, and "black" or "k". Others are red.
    xColor(const char* name, double a);

    bool operator==(const xColor&) const = default;
    /// 0 to 3: red, green, blue, alpha.
    float operator[](int i) const { return i == 0 ? red : i == 1 ? green : i == 2 ? blue : alpha; }
    /// These include alpha.
    xColor operator*(float f) const { return {red * f, green * f, blue * f, alpha * f}; }
    xColor operator+(const xColor& c) const { return {red + c.red, green + c.green, blue + c.blue, alpha + c.alpha}; }
    xColor operator-(const xColor& c) const { return {red - c.red, green - c.green, blue - c.blue, alpha - c.alpha}; }

    /// From 0 to 255.
    int GetRed() const { return ToByte(red); }
    int GetGreen() const { return ToByte(green); }
    int GetBlue() const { return ToByte(blue); }
    int GetAlpha() const { return ToByte(alpha); }
    void GetColor(unsigned char* rgb) const;
    void GetColorWithAlpha(unsigned char* rgba) const;
    /// Such as #FF8000FF, with alpha at the end.
    std::string GetHex() const;

    /// Hue, saturation and value take the places of red, green and blue. Hues go from 0 to 1.
    xColor RGB2HSV() const;
    xColor HSV2RGB() const;

    /// Opaque.
    QColor GetQColor() const;

    /// The colour in which objects of a type first appear. That of guides is a setting.
    static xColor Palette(TCADObjectType type, float alpha = 1);
    /// A random hue, as strong as can be.
    static xColor Palette();
    /// From a setting such as "41, 110, 179"; what is missing is 0.
    static QColor GetQColorFromString(const QString& text);

private:
    static int ToByte(float value);
};
