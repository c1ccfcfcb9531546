/*
 * Converts colours from and to Qt's, draws random ones and picks the colour an object type starts
 * with.
 */
#include "VexelCAD/document/drawing/xColor.h"

#include <algorithm>
#include <random>

#include "foundation/settings/xGUI.h"

xColor::xColor(const QColor& color)
    : xColor(static_cast<float>(color.redF()), static_cast<float>(color.greenF()), static_cast<float>(color.blueF()),
             static_cast<float>(color.alphaF())) {}

xColor::xColor() : xColor(0, 0, 0) {
    // One generator for each thread, seeded once, so threads need no lock.
    thread_local std::mt19937 random{std::random_device{}()};
    // Saturation and value start at 0.5, which keeps out greys and near-blacks.
    std::uniform_real_distribution<double> hue(0, 1), strong(0.5, 1);
    *this = xColor(QColor::fromHsvF(hue(random), strong(random), strong(random)));
}

QColor xColor::GetQColor() const {
    return {GetRed(), GetGreen(), GetBlue()};
}

xColor xColor::Palette(TCADObjectType type, float alpha) {
    const auto& rgb = GetObjectTypeInfo(type).color;
    switch (type) {
        case TCADObjectType::Guide:
        case TCADObjectType::GuideCreated:
        case TCADObjectType::ProsthesisGuide:
        case TCADObjectType::ProsthesisGuideCreated:
            // The type's own colour is handed over with the request as the fallback.
            return xColor(xGUI::ReadGlobalColorSetting("Guides", "Color", QColor(rgb[0], rgb[1], rgb[2])));
        default:
            return {rgb.data(), alpha};
    }
}
