#pragma once

#include "VexelCAD/document/drawing/xColor.h"

/// What a surface looks as if it were made of. Projects store the numbers.
enum class TCurvatureRendering : int {
    None = -1,
    Tooth = 0,
    Model = 1,
    ModelAntagonist = 2,
    Bar = 3,
    Gingiva = 4,
    Titanium = 5,
    Blockout = 6,
    Denture = 8,
    ColorScan = 9,
    BiteSplint = 10,
    ToothA1 = 11,
    ToothA2 = 12,
    ToothA3 = 13,
    ToothB1 = 14,
    ToothB2 = 15,
    GingivaLight = 16,
    GingivaMedium = 17,
    GingivaDark = 18,
};

struct Material {
    /// Of the surface, and of what bends outwards and inwards.
    xColor base, bulge, furrow;
    double specular, diffuse, ambient, specularPower;
    /// Curvatures, in 1/mm, at which the colours begin; between the middle two lies the base.
    double bulgeFrom, baseFrom, baseTo, furrowFrom;
    bool showsCurvature;

    /// Tints all of them where they show curvature in the plain light.
    xColor object{1, 1, 1};

    /// Lit as a real surface would be, by these values, in place of the plain light.
    bool physical = false;
    double metallic = 0, roughness = 0.6, toneMap = 0.4, fresnel = 0.04;
    double translucencyStrength = 0.02, translucencyPower = 3, translucencyWrap = 0.4;
    xColor light{1, 1, 1}, translucency{1, 1, 1};
};

const Material& GetMaterial(TCurvatureRendering material);
