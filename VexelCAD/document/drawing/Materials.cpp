#include "VexelCAD/document/drawing/MaterialStore.h"

#include <map>

#include "foundation/settings/xIni.h"

namespace {

constexpr xColor Rgb(int red, int green, int blue) {
    return {red / 255.f, green / 255.f, blue / 255.f};
}

Material Tooth(xColor base) {
    return {base, Rgb(255, 255, 255), Rgb(232, 221, 187), 0.334247, 0.219728, 0.52712,
            128,  -1.95889,           -0.150684,          3.4356,   3.40546,  true};
}
Material Gums(xColor base, xColor bulge, xColor furrow) {
    return {base, bulge, furrow, 0.334247, 0.219728, 0.52712, 128, -1.95889, -0.150684, 3.4356, 3.40546, true};
}
Material Plaster(xColor base, xColor bulge, xColor furrow) {
    return {base, bulge, furrow, 0.28263423, 0.36488074, 0.6938668, 64.75197, -1.1162025, 0, 3.466103, 2.8198805, true};
}
Material Resin(xColor base, xColor bulge, xColor furrow, double ambient = 0.5030137, double power = 128) {
    return {base, bulge, furrow, 1, 0.56630105, ambient, power, -2.199988, 0.090410456, 0.030137744, 1.5671151, true};
}
Material Metal(xColor base, double diffuse, double power) {
    return {base, base, base, 1, diffuse, 0, power, 0, 0, 0, 0, false};
}

/// The names that the settings have for them.
const std::map<TCurvatureRendering, const char*>& Names() {
    using M = TCurvatureRendering;
    static const std::map<M, const char*> names{
        {M::Tooth, "Tooth"},
        {M::Model, "Model"},
        {M::ModelAntagonist, "ModelAntagonist"},
        {M::Bar, "Bar"},
        {M::Gingiva, "Gingiva"},
        {M::Titanium, "Titanium"},
        {M::Blockout, "Blockout"},
        {M::Denture, "Denture"},
        {M::ColorScan, "ColorScan"},
        {M::BiteSplint, "BiteSplint"},
        {M::ToothA1, "ToothA1"},
        {M::ToothA2, "ToothA2"},
        {M::ToothA3, "ToothA3"},
        {M::ToothB1, "ToothB1"},
        {M::ToothB2, "ToothB2"},
        {M::GingivaLight, "GingivaLight"},
        {M::GingivaMedium, "GingivaMedium"},
        {M::GingivaDark, "GingivaDark"},
    };
    return names;
}

constexpr std::pair<const char*, double Material::*> Numbers[]{
    {"Object_Specular", &Material::specular},  {"Object_SpecularPower", &Material::specularPower},
    {"Object_Diffuse", &Material::diffuse},    {"Object_Ambient", &Material::ambient},
    {"Object_Groove", &Material::bulgeFrom},   {"Object_Ridge", &Material::furrowFrom},
    {"Object_BaseStart", &Material::baseFrom}, {"Object_BaseEnd", &Material::baseTo}};
constexpr std::pair<const char*, xColor Material::*> Colors[]{
    {"Base", &Material::base}, {"Groove", &Material::bulge}, {"Ridge", &Material::furrow}};
constexpr std::pair<const char*, float xColor::*> Parts[]{
    {"_Red", &xColor::red}, {"_Green", &xColor::green}, {"_Blue", &xColor::blue}};

/// All of them from the start, so that readers on other threads never see the table grow.
std::map<TCurvatureRendering, Material>& Present() {
    static std::map<TCurvatureRendering, Material> present = [] {
        std::map<TCurvatureRendering, Material> all;
        for (const auto& [material, name] : Names()) {
            Material& look = all[material] = GetDefaultMaterial(material);
            const QString group = QString(name) + "Rendering";
            if (!ExistsSection(group)) continue;
            for (const auto& [key, member] : Numbers) look.*member = ReadFloatSetting(group, key, look.*member);
            for (const auto& [key, member] : Colors)
                for (const auto& [part, value] : Parts) {
                    float& channel = look.*member.*value;
                    channel = ReadIntegerSetting(group, QString(key) + part, qRound(channel * 255)) / 255.f;
                }
        }
        return all;
    }();
    return present;
}

}  // namespace

const Material& GetMaterial(TCurvatureRendering material) {
    const auto found = Present().find(material);
    return found == Present().end() ? GetDefaultMaterial(material) : found->second;
}

void SetMaterial(TCurvatureRendering material, const Material& look) {
    const auto found = Present().find(material);
    if (found == Present().end()) return;
    found->second = look;
    const QString group = QString(Names().at(material)) + "Rendering";
    for (const auto& [key, member] : Numbers) WriteFloatSetting(group, key, look.*member);
    for (const auto& [key, member] : Colors)
        for (const auto& [part, value] : Parts)
            WriteIntegerSetting(group, QString(key) + part, qRound(look.*member.*value * 255));
}

const Material& GetDefaultMaterial(TCurvatureRendering material) {
    using M = TCurvatureRendering;
    static const std::map<M, Material> materials{
        {M::Tooth, Tooth(Rgb(242, 238, 225))},
        {M::Model, Plaster(Rgb(197, 184, 134), Rgb(212, 202, 155), Rgb(187, 157, 99))},
        {M::ModelAntagonist, Plaster(Rgb(126, 166, 143), Rgb(164, 194, 175), Rgb(115, 166, 148))},
        {M::Bar, Metal(Rgb(174, 174, 174), 0.37945274, 8.837563)},
        {M::Gingiva, Resin(Rgb(255, 132, 162), Rgb(255, 197, 230), Rgb(255, 69, 89), 0.08, 132)},
        {M::Titanium, Metal(Rgb(189, 155, 22), 0.8616419, 17.324091)},
        {M::Blockout, Plaster(Rgb(122, 150, 85), Rgb(137, 168, 106), Rgb(112, 221, 49))},
        {M::Denture, Resin(Rgb(187, 74, 58), Rgb(255, 197, 230), Rgb(255, 69, 89))},
        {M::ColorScan, Metal(Rgb(189, 155, 22), 0.8616419, 17.324091)},
        {M::BiteSplint, Resin(Rgb(131, 152, 197), Rgb(83, 143, 255), Rgb(106, 93, 255))},
        {M::ToothA1, Tooth(Rgb(252, 252, 223))},
        {M::ToothA2, Tooth(Rgb(245, 193, 129))},
        {M::ToothA3, Tooth(Rgb(230, 171, 106))},
        {M::ToothB1, Tooth(Rgb(255, 243, 226))},
        {M::ToothB2, Tooth(Rgb(248, 219, 193))},
        {M::GingivaLight, Gums(Rgb(214, 101, 103), Rgb(239, 180, 191), Rgb(232, 221, 187))},
        {M::GingivaMedium, Gums(Rgb(255, 179, 199), Rgb(239, 137, 152), Rgb(186, 64, 60))},
        {M::GingivaDark, Gums(Rgb(255, 89, 111), Rgb(239, 80, 82), Rgb(186, 31, 31))},
    };
    static const Material none{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, 0.334247, 0.219728, 0.52712, 128, 0, 0, 0, 0, false};
    const auto found = materials.find(material);
    return found == materials.end() ? none : found->second;
}
