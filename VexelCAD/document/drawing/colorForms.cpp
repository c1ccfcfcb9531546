/*
 * Converts colours between floats from 0 to 1, bytes, hex text, names and HSV. An HSV colour
 * travels in the same xColor fields, with hue in red, saturation in green and value in blue, and
 * both conversions pass alpha through.
 */
#include <QStringList>
#include <algorithm>
#include <cmath>
#include <random>
#include <string_view>

#include "VexelCAD/document/drawing/xColor.h"

// Cuts off instead of rounding: 0.5 gives 127 here, but 80 in hex, which is 128, in GetHex.
int xColor::ToByte(float value) {
    // Undefined values are 0.
    return value > 0 ? static_cast<int>(std::min(value * 255.f, 255.f)) : 0;
}

// Starts as red, so "red", "r" and unknown names all end up red. The name must not be null.
xColor::xColor(const char* name, double a) : xColor(1, 0, 0, static_cast<float>(a)) {
    struct Named {
        std::string_view name, letter;
        float red, green, blue;
    };
    constexpr Named colors[]{{"green", "g", 0, 1, 0}, {"blue", "b", 0, 0, 1},    {"yellow", "y", 1, 1, 0},
                             {"cyan", "c", 0, 1, 1},  {"magenta", "m", 1, 0, 1}, {"white", "w", 1, 1, 1},
                             {"black", "k", 0, 0, 0}};
    for (const Named& color : colors)
        if (color.name == name || color.letter == name) *this = {color.red, color.green, color.blue, alpha};
}

void xColor::GetColor(unsigned char* rgb) const {
    for (int i = 0; i < 3; ++i) rgb[i] = static_cast<unsigned char>(ToByte((*this)[i]));
}

void xColor::GetColorWithAlpha(unsigned char* rgba) const {
    GetColor(rgba);
    rgba[3] = static_cast<unsigned char>(GetAlpha());
}

std::string xColor::GetHex() const {
    std::string text = "#";
    for (int i = 0; i < 4; ++i) {
        const int byte = static_cast<int>(std::clamp((*this)[i] * 255.f + .5f, 0.f, 255.f));
        for (const int digit : {byte / 16, byte % 16}) text += "0123456789ABCDEF"[digit];
    }
    return text;
}

xColor xColor::RGB2HSV() const {
    const float most = std::max({red, green, blue}), least = std::min({red, green, blue}), range = most - least;
    // Greys have no hue, and the range is a divisor below.
    if (range == 0) return {0, 0, most, alpha};
    const auto hue = [&](float difference, float sixth) { return (sixth - difference / range) / 6; };
    // Pure green gives (3 - 1) / 6, a third. Pure red gives (5 + 1) / 6 = 1 and not 0, so HSV2RGB
    // has to accept a sixth of 6.
    const float h = red == least ? hue(green - blue, 3) : green == least ? hue(blue - red, 5) : hue(red - green, 1);
    return {h, range / most, most, alpha};
}

xColor xColor::HSV2RGB() const {
    const float hue = red * 6, saturation = green, value = blue, sixth = std::floor(hue);
    // The middle channel rises in even sixths and falls in odd ones. A hue of 1/12 is halfway
    // through the first: red 1, green 0.5.
    const float part = std::fmod(sixth, 2.f) == 0 ? 1 - (hue - sixth) : hue - sixth;
    const float low = value * (1 - saturation), between = value * (1 - saturation * part);
    // Hues outside of 0 to 1, or undefined ones, become black.
    switch (sixth >= 0 && sixth <= 6 ? static_cast<int>(sixth) : -1) {
        case 0:
        case 6:
            return {value, between, low, alpha};
        case 1:
            return {between, value, low, alpha};
        case 2:
            return {low, value, between, alpha};
        case 3:
            return {low, between, value, alpha};
        case 4:
            return {between, low, value, alpha};
        case 5:
            return {value, low, between, alpha};
        default:
            return {0, 0, 0, alpha};
    }
}

xColor xColor::Palette() {
    // One generator for each thread needs no lock.
    thread_local std::mt19937 random{std::random_device{}()};
    return xColor(std::uniform_real_distribution<float>(0, 1)(random), 1, 1).HSV2RGB();
}

QColor xColor::GetQColorFromString(const QString& text) {
    // Empty parts are dropped before counting, so "10,,30" is read as 10, 30, 0. Missing or
    // unreadable numbers are 0.
    const QStringList parts = QString(text).remove(' ').split(',', Qt::SkipEmptyParts);
    const auto part = [&](int i) { return parts.value(i).toInt(); };
    return {part(0), part(1), part(2)};
}
