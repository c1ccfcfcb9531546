#include "VexelCAD/document/drawing/PhysicalLight.h"

#include <algorithm>
#include <locale>
#include <sstream>

#include "VexelCAD/document/drawing/Materials.h"

namespace {

/// The eye's light falls along the view, so one angle serves for nearly all; a part of it comes from above the viewer's
/// left shoulder and shows how flat places lean. The room is bright above and has a small lamp;
/// rough surfaces mirror it softly. What isn't metal mirrors little, else its own colour would be lost.
constexpr const char* Light = R"(
  float facing = clamp(abs(normalVCVSOutput.z), 0.001, 1.0);
  float shape = 0.55 * facing + 0.45 * max(dot(normalVCVSOutput, vec3(-0.35, 0.5, 0.792)), 0.0);
  vec3 albedo = diffuseColor;
  vec3 mirrored = mix(vec3(0.16 * fresnel * fresnel), albedo, metallic);
  float slope = facing * facing * (roughness * roughness - 1.0) + 1.0;
  float glint = min(roughness * roughness / (3.14159265 * slope * slope), 1.5);
  float k = (roughness + 1.0) * (roughness + 1.0) / 8.0;
  float open = facing / (facing * (1.0 - k) + k);
  vec3 specular = glint * open * open * mirrored / (4.0 * facing);
  float edge = pow(1.0 - facing, 5.0);
  float scatter = 1.0 + (2.0 * roughness - 0.5) * edge;
  vec3 inside = (1.0 - mirrored) * (1.0 - metallic);
  vec3 light = (inside * albedo * scatter * scatter * shape + specular) * lightColor;
  float through = pow((facing + wrap) / (1.0 + wrap), throughPower) * throughStrength;
  light += through * (1.0 - edge) * throughColor * albedo * lightColor;
  vec3 away = reflect(vec3(0.0, 0.0, -1.0), normalVCVSOutput);
  float lamp = pow(max(dot(away, vec3(-0.36, 0.72, 0.593)), 0.001), mix(40.0, 4.0, roughness));
  vec3 room = vec3(0.35 + 0.25 * away.y + 3.0 * lamp * (1.0 - 0.7 * roughness));
  vec3 rim = mirrored + (1.0 - mirrored) * edge;
  light += ambientColor + room * rim * ambientIntensity;
  vec3 seen = 0.75 * light * exposure;
  seen = seen * (2.51 * seen + 0.03) / (seen * (2.43 * seen + 0.59) + 0.14);
  gl_FragData[0] = vec4(pow(clamp(seen, 0.0, 1.0), vec3(1.0 / 2.2)), opacity);
)";

}  // namespace

std::string PhysicalLight(const Material& material) {
    std::ostringstream code;
    code.imbue(std::locale::classic());
    code << std::fixed;
    const auto number = [&](const char* name, double value) {
        code << "  const float " << name << " = " << value << ";\n";
    };
    const auto color = [&](const char* name, const xColor& c) {
        code << "  const vec3 " << name << " = vec3(" << c.red << ", " << c.green << ", " << c.blue << ");\n";
    };
    number("metallic", material.metallic);
    number("roughness", std::max(material.roughness, 0.05));
    number("fresnel", material.fresnel);
    number("exposure", material.toneMap);
    number("throughStrength", material.translucencyStrength);
    number("throughPower", material.translucencyPower);
    number("wrap", material.translucencyWrap);
    color("lightColor", material.light);
    color("throughColor", material.translucency);
    return code.str() + Light;
}
