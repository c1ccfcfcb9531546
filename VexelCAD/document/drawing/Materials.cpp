/*
 * Holds how each material looks, under a plain and a physical light. The built-in looks are a
 * table of plain ones and a second derived from it by Physical; ReadMaterial lays the user's
 * settings over them. Present keeps the look now in use for each material, GetMaterial reads it,
 * and SetMaterial changes it and writes it to the settings. Each light has its own settings group,
 * and a switch in the plain group tells which one is in use.
 */
#include "VexelCAD/document/drawing/MaterialStore.h"

#include <map>

#include "foundation/settings/xIni.h"

namespace {

// Brings 0 to 255 into 0 to 1, so 51 becomes 0.2.
constexpr xColor Rgb(int red, int green, int blue) {
    return {red / 255.f, green / 255.f, blue / 255.f};
}

// The braces here and in the next four functions fill Material by position, so moving its fields
// would put numbers into the wrong ones. Fields not given keep the defaults of the struct.
Material Tooth(xColor base) {
    return {base, Rgb(255, 255, 255), Rgb(232, 221, 187), 0.334247, 0.219728, 0.52712,
            128,  -1.95889,           -0.150684,          3.4356,   3.40546,  true};
}
// The same numbers as Tooth, but with bulge and furrow colours of its own and a colour for the
// object, which is white unless given.
Material Gums(xColor base, xColor bulge, xColor furrow, xColor object = {1, 1, 1}) {
    return {base, bulge, furrow, 0.334247, 0.219728, 0.52712, 128, -1.95889, -0.150684, 3.4356, 3.40546, true, object};
}
Material Plaster(xColor base, xColor bulge, xColor furrow) {
    return {base, bulge, furrow, 0.28263423, 0.36488074, 0.6938668, 64.75197, -1.1162025, 0, 3.466103, 2.8198805, true};
}
Material Resin(xColor base, xColor bulge, xColor furrow, double ambient = 0.5030137, double power = 128) {
    return {base, bulge, furrow, 1, 0.56630105, ambient, power, -2.199988, 0.090410456, 0.030137744, 1.5671151, true};
}
// One colour for all three, so curvature makes no difference to the colour.
Material Metal(xColor base, double diffuse, double power) {
    return {base, base, base, 1, diffuse, 0, power, 0, 0, 0, 0, false};
}

/// The names that the settings have for them.
const std::map<TCurvatureRendering, const char*>& Names() {
    using M = TCurvatureRendering;
    // Decides which materials have settings at all. Present is filled from this list, so
    // SetMaterial ignores a material that is missing here, and Group throws for it. The texts are
    // part of the group names: changing one loses what users have kept.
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

constexpr const char* Switch = "Object_PhysicallyBasedRendering";
// Reading and writing both go through these tables, so a field added here is kept from then on.
// The keys say Groove for the bulge fields and Ridge for the furrow fields; the pairing is what
// kept settings rely on.
constexpr std::pair<const char*, double Material::*> Numbers[]{
    {"Object_Specular", &Material::specular},
    {"Object_SpecularPower", &Material::specularPower},
    {"Object_Diffuse", &Material::diffuse},
    {"Object_Ambient", &Material::ambient},
    {"Object_Groove", &Material::bulgeFrom},
    {"Object_Ridge", &Material::furrowFrom},
    {"Object_BaseStart", &Material::baseFrom},
    {"Object_BaseEnd", &Material::baseTo},
    {"Object_Metallic", &Material::metallic},
    {"Object_Roughness", &Material::roughness},
    {"Object_ToneMap", &Material::toneMap},
    {"Object_Fresnel", &Material::fresnel},
    {"Object_TranslucencyStrength", &Material::translucencyStrength},
    {"Object_TranslucencyPower", &Material::translucencyPower},
    {"Object_TranslucencyWrap", &Material::translucencyWrap}};
constexpr std::pair<const char*, xColor Material::*> Colors[]{
    {"Base", &Material::base},     {"Groove", &Material::bulge}, {"Ridge", &Material::furrow},
    {"Object", &Material::object}, {"Light", &Material::light},  {"Translucency", &Material::translucency}};
// Put behind a colour's key, so Base gives Base_Red, Base_Green and Base_Blue.
constexpr std::pair<const char*, float xColor::*> Parts[]{
    {"_Red", &xColor::red}, {"_Green", &xColor::green}, {"_Blue", &xColor::blue}};

/// Each light has a look of its own, which is there again when the user goes back to it.
QString Group(TCurvatureRendering material, bool physical) {
    // For Tooth this gives ToothRendering or ToothPhysicallyBasedRendering.
    return QString(Names().at(material)) + (physical ? "PhysicallyBasedRendering" : "Rendering");
}

/// What differs from the plain look when the surface is lit as a real one.
Material Physical(TCurvatureRendering material, Material look) {
    using M = TCurvatureRendering;
    struct Shine {
        double metallic, roughness, toneMap, fresnel, strength, power, wrap;
    };
    // Model, ModelAntagonist, Blockout, Denture and BiteSplint aren't listed. They keep the values
    // of their plain look and differ from it only in the physical flag.
    static const std::map<M, Shine> shines{
        {M::Tooth, {0, 0.01, 0.62, 0.76, 0.16, 5.25, 0}},
        {M::Bar, {1, 0.34, 0.55, 0.67, 0.02, 3, 0.4}},
        {M::Gingiva, {0, 0, 0.93, 0.38, 0, 10, 0.35}},
        {M::Titanium, {0.78, 0.11, 1, 1, 0.02, 3, 0.4}},
        {M::ColorScan, {0.78, 0.11, 1, 1, 0.02, 3, 0.4}},
        {M::ToothA1, {0, 0.02, 0.7, 0.76, 0.16, 5.8, 0}},
        {M::ToothA2, {0, 0.02, 0.62, 0.76, 0.16, 5.25, 0}},
        {M::ToothA3, {0, 0.01, 0.6, 0.76, 0.16, 4.9, 0}},
        {M::ToothB1, {0, 0.01, 0.75, 0.76, 0.16, 6.2, 0}},
        {M::ToothB2, {0, 0.01, 0.68, 0.76, 0.16, 5.6, 0}},
        {M::GingivaLight, {0, 0.01, 0.58, 0.76, 0.16, 4.6, 0}},
        {M::GingivaMedium, {0, 0.01, 0.6, 0.76, 0.16, 4.8, 0}},
        {M::GingivaDark, {0, 0.01, 0.55, 0.76, 0.17, 5.52, 0.99}},
    };
    look.physical = true;
    if (const auto found = shines.find(material); found != shines.end()) {
        const Shine& s = found->second;
        look.metallic = s.metallic, look.roughness = s.roughness, look.toneMap = s.toneMap, look.fresnel = s.fresnel;
        look.translucencyStrength = s.strength, look.translucencyPower = s.power, look.translucencyWrap = s.wrap;
    }
    // Sets the four limits together, from bulge over base to furrow; each call below gives them in
    // ascending order.
    const auto curvature = [&](double bulge, double from, double to, double furrow) {
        look.bulgeFrom = bulge, look.baseFrom = from, look.baseTo = to, look.furrowFrom = furrow;
    };
    // Rests on the order of the enumeration: whatever lies between ToothA1 and ToothB2 counts as a
    // tooth. In the same way, the condition below takes in GingivaLight and all values after it.
    const bool tooth = material == M::Tooth || (material >= M::ToothA1 && material <= M::ToothB2);
    // Only Tooth changes its base colour, to the one that ToothA2 has in the plain table. The
    // shades keep their own base and share just furrow and bulge.
    if (material == M::Tooth) look.base = Rgb(245, 193, 129);
    if (tooth) look.furrow = Rgb(186, 131, 68), look.bulge = Rgb(212, 213, 239);
    if (tooth || material >= M::GingivaLight) {
        look.diffuse = 1, look.ambient = 0.24;
        look.translucency = Rgb(255, 226, 180);
        curvature(-1.14, 1.05, 2.5, 2.59);
    }
    // Has to follow the shared block, which has just set -1.14 to 2.59 for Tooth as well.
    if (material == M::Tooth) curvature(-1.26, 1.26, 2.5, 2.69);
    if (material == M::GingivaLight) look.furrow = Rgb(186, 131, 68);
    // Keeps the diffuse, ambient and translucency colour of its plain look, and gets limits far
    // lower than the others, from -5 to 0.
    if (material == M::Gingiva) {
        look.base = Rgb(255, 255, 255), look.furrow = Rgb(247, 104, 130);
        curvature(-5, -2.5, -2.3, 0);
    }
    if (material == M::Bar) look.diffuse = 0.54;
    if (material == M::Titanium || material == M::ColorScan) look.diffuse = 0.6, look.ambient = 0.36;
    return look;
}

bool IsPhysicalByDefault(TCurvatureRendering material) {
    using M = TCurvatureRendering;
    // Takes ToothA1 and all values after it in the enumeration, so a material added at the end
    // starts with the physical light too.
    return material == M::Tooth || material == M::Gingiva || material >= M::ToothA1;
}

/// All of them from the start, so that readers on other threads never see the table grow.
std::map<TCurvatureRendering, Material>& Present() {
    // Filled once, at the first use. ReadMaterial runs during that, so neither it nor what it
    // calls may come back to Present or GetMaterial, as entering the initialisation again is
    // undefined.
    static std::map<TCurvatureRendering, Material> present = [] {
        std::map<TCurvatureRendering, Material> all;
        for (const auto& [material, name] : Names())
            all[material] = ReadMaterial(
                material, ReadIntegerSetting(Group(material, false), Switch, IsPhysicalByDefault(material)) != 0);
        return all;
    }();
    return present;
}

}  // namespace

const Material& GetMaterial(TCurvatureRendering material) {
    const auto found = Present().find(material);
    // A material outside the table gets its built-in look. Otherwise the reference points into the
    // table, and a later SetMaterial shows through it.
    return found == Present().end() ? GetDefaultMaterial(material) : found->second;
}

void SetMaterial(TCurvatureRendering material, const Material& look) {
    const auto found = Present().find(material);
    if (found == Present().end()) return;
    // Assigned in place, so the table keeps its size and references to the entry stay valid.
    found->second = look;
    // Always into the plain group, where Present looks for it. The values below go to the group of
    // the look's own light, and those of the other light stay untouched.
    WriteIntegerSetting(Group(material, false), Switch, look.physical);
    const QString group = Group(material, look.physical);
    for (const auto& [key, member] : Numbers) WriteFloatSetting(group, key, look.*member);
    for (const auto& [key, member] : Colors)
        for (const auto& [part, value] : Parts)
            WriteIntegerSetting(group, QString(key) + part, qRound(look.*member.*value * 255));
}

Material ReadMaterial(TCurvatureRendering material, bool physical) {
    // The built-in look is the base, and each key that is missing in the settings leaves its
    // value. The physical flag comes from here too, not from the settings.
    Material look = GetDefaultMaterial(material, physical);
    // The name must be checked first, because Group throws for a material without one.
    if (!Names().contains(material) || !ExistsSection(Group(material, physical))) return look;
    const QString group = Group(material, physical);
    for (const auto& [key, member] : Numbers) look.*member = ReadFloatSetting(group, key, look.*member);
    for (const auto& [key, member] : Colors)
        for (const auto& [part, value] : Parts) {
            float& channel = look.*member.*value;
            // The default passes through the same rounding as a kept value: 242 / 255 becomes 242
            // and then the same fraction again.
            channel = ReadIntegerSetting(group, QString(key) + part, qRound(channel * 255)) / 255.f;
        }
    return look;
}

const Material& GetDefaultMaterial(TCurvatureRendering material) {
    // The light chosen here is the one a material has before the user switches it.
    return GetDefaultMaterial(material, IsPhysicalByDefault(material));
}

const Material& GetDefaultMaterial(TCurvatureRendering material, bool physical) {
    using M = TCurvatureRendering;
    // The plain looks, from which the physical ones are derived below. ColorScan has the same
    // numbers as Titanium, here and in Physical.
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
        {M::GingivaDark, Gums(Rgb(255, 89, 111), Rgb(239, 80, 82), Rgb(186, 31, 31), Rgb(177, 177, 177))},
    };
    // The answer for a material without an entry: black, with no curvature limits. It lets callers
    // always get a valid reference.
    static const Material none{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, 0.334247, 0.219728, 0.52712,  128,
                               0,         0,         0,         0,        false,    {0, 0, 0}};
    // Derived once from the plain table, so a change there also reaches the physical look wherever
    // Physical doesn't set the value itself.
    static const std::map<M, Material> shining = [] {
        std::map<M, Material> all;
        for (const auto& [made, look] : materials) all[made] = Physical(made, look);
        return all;
    }();
    const auto& lit = physical ? shining : materials;
    const auto found = lit.find(material);
    return found == lit.end() ? none : found->second;
}
