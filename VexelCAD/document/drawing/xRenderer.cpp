/*
 * Changes how VTK actors look, through their front property, their back property where there is
 * one, and the replacements in their shaders. Light comes either from a preset chosen by kind or
 * from a material, which may bring shader code of its own. Shader code is only put in when the
 * actor doesn't hold the same text yet. The copying functions carry a look from one actor and
 * mapper to another, with properties of its own for the target.
 */
#include "VexelCAD/document/drawing/xRenderer.h"

#include <vtkActor.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkScalarsToColors.h>
#include <vtkShader.h>
#include <vtkShaderProperty.h>
#include <vtkTexture.h>

#include "VexelCAD/document/drawing/Materials.h"
#include "VexelCAD/document/drawing/PhysicalLight.h"

namespace {

// VTK makes a front property on demand, but the back one stays null until somebody sets it. An
// actor without one shows its front look on both sides.
template <class F>
void ForBothSides(vtkActor* actor, F&& change) {
    change(actor->GetProperty());
    if (vtkProperty* back = actor->GetBackfaceProperty()) change(back);
}

struct Light {
    double specular, diffuse, ambient;
};

// The back has its own light, so that most presets can show the inside of a surface darker than
// its outside.
struct Preset {
    Light front, back;
};

// Empty for kinds that have no light of their own, which tells the caller to leave the actor's
// light alone.
std::optional<Preset> GetPreset(TActorProperties properties, double d) {
    // The diffuse light of dimmed back faces: 1 gives 0.5, and anything up to 0.5 gives 0 rather
    // than a negative light.
    const double dim = std::max(0., d - 0.5);
    switch (properties) {
        case TActorProperties::Surface:
            return Preset{{0.75, d, 0.05}, {0, dim, 0.05}};
        case TActorProperties::VertexColors:
            // Strong lights would hide the colours of flat places.
            return Preset{{0.2, d, 0.05}, {0, dim, 0.05}};
        case TActorProperties::Textured:
            // Pictures bring their own light: more of it would bleach them.
            return Preset{{0, 0.55 * d, 0.45}, {0, 0.55 * dim, 0.25}};
        case TActorProperties::Shiny:
            return Preset{{1, d, 0.05}, {1, d, 0.05}};
        case TActorProperties::Picture:
            // A photograph has the light that it was taken in.
            return Preset{{0, 0, 1}, {0, 0, 1}};
        case TActorProperties::Matte:
            return Preset{{0, d, 0.05}, {0, d, 0.05}};
        case TActorProperties::Contacts:
            return Preset{{0.5, d, 0.25}, {0.25, dim, 0.25}};
        case TActorProperties::TransparentContacts:
            return Preset{{0.5, d, 0.8}, {0.25, dim, 0.8}};
        // Unchanged and Kept end here.
        default:
            return {};
    }
}

void SetLight(vtkProperty* property, const Light& light) {
    property->SetSpecular(light.specular);
    property->SetDiffuse(light.diffuse);
    property->SetAmbient(light.ambient);
    // A high power keeps highlights small. It has no effect in presets whose specular part is 0.
    property->SetSpecularPower(128);
}

/// Most light comes from the eye, the rest from above the viewer's left shoulder, so that flat places differ too when
/// they lean to different sides. The first folds the brightness of surfaces that turn away back up. Highlights take a
/// share of what is left to white, which no surface reaches by its light.
constexpr const char* TwoSidedLight = R"(  float df = max(0.0, normalVCVSOutput.z);
  if (df < 0.35) df = 0.35 - df + 0.35;
  float side = max(0.0, dot(normalVCVSOutput, vec3(-0.35, 0.5, 0.792)));
  vec3 lit = min(ambientColor + (0.55 * df + 0.35 * side) * diffuseColor, vec3(1.0));
  float sf = pow(clamp(dot(normalVCVSOutput, vec3(-0.185, 0.264, 0.947)), 0.001, 1.0), specularPower);
  gl_FragData[0] = vec4(lit + 0.6 * sf * specularColor * (vec3(1.0) - lit), opacity);
)";

/// An unchanged shader isn't built again.
void SetLightCode(vtkActor* actor, const std::string& code) {
    // The mark in VTK's fragment shader template where its own light code would go.
    constexpr const char* Place = "//VTK::Light::Impl";
    vtkShaderProperty* const shader = actor->GetShaderProperty();
    for (int i = 0; i < shader->GetNumberOfShaderReplacements(); ++i) {
        std::string original, replacement;
        bool first = false, all = false;
        shader->GetNthShaderReplacement(i, original, first, replacement, all);
        // Adding a replacement marks the shader as modified even if the text is equal, so the
        // search has to come first.
        if (original == Place && replacement == code) return;
    }
    // True puts this replacement before VTK's own ones, which then no longer find the mark. A
    // later call with other code takes the place of this entry, because VTK keys replacements by
    // the mark and this flag.
    shader->AddFragmentShaderReplacement(Place, true, code, false);
}

vtkSmartPointer<vtkProperty> CopyOpaque(vtkProperty* source) {
    auto copy = vtkSmartPointer<vtkProperty>::New();
    copy->DeepCopy(source);
    // Has to follow the deep copy, which brings the opacity of the source along.
    copy->SetOpacity(1);
    return copy;
}

}  // namespace

void xRenderer::SetActorProperties(vtkActor* actor, TActorProperties properties, double diffuse, bool glossy) {
    if (const auto preset = GetPreset(properties, diffuse)) {
        SetLight(actor->GetProperty(), preset->front);
        if (vtkProperty* back = actor->GetBackfaceProperty()) SetLight(back, preset->back);
    }
    // Comes after the preset, whose highlights it takes away again. It also works for kinds
    // without a preset, so an Unchanged actor can still lose its shine.
    if (!glossy)
        ForBothSides(actor, [](vtkProperty* p) {
            p->SetSpecular(0);
            p->SetSpecularPower(0);
        });
}

void xRenderer::SetActorMaterial(vtkActor* actor, const Material& material, bool glossy) {
    // Unlike the presets, a material lights front and back alike.
    ForBothSides(actor, [&](vtkProperty* p) {
        p->SetSpecular(glossy ? material.specular : 0);
        p->SetSpecularPower(glossy ? material.specularPower : 0);
        p->SetDiffuse(material.diffuse);
        p->SetAmbient(material.ambient);
    });
    if (material.physical) SetLightCode(actor, PhysicalLight(material));
}

void xRenderer::SetActorOpacity(vtkActor* actor, double opacity) {
    ForBothSides(actor, [&](vtkProperty* p) { p->SetOpacity(opacity); });
}

// VTK sets the ambient, diffuse and specular colour together here, so highlights are tinted as
// well.
void xRenderer::SetActorColor(vtkActor* actor, const xColor& color) {
    ForBothSides(actor, [&](vtkProperty* p) { p->SetColor(color.red, color.green, color.blue); });
}

void xRenderer::SetActorRepresentation(vtkActor* actor, TRepresentation representation) {
    // A number that matches none of the cases, such as 3, leaves the actor as it is.
    switch (representation) {
        case TRepresentation::Shading:
        case TRepresentation::Flat:
        case TRepresentation::Wireframe:
        case TRepresentation::Outline:
        case TRepresentation::OutlineWithSurface:
            ForBothSides(actor, [&](vtkProperty* p) {
                // Even Wireframe keeps the filled surface and draws the edges of its cells on top.
                // The two outline kinds look like Shading here.
                p->SetRepresentationToSurface();
                p->SetInterpolation(representation == TRepresentation::Flat ? VTK_FLAT : VTK_GOURAUD);
                // Set in each case, so that the edges vanish again when an actor leaves Wireframe.
                p->SetEdgeVisibility(representation == TRepresentation::Wireframe);
            });
    }
}

// Has to run before the back can get a look of its own, since the setters above skip a missing
// back property. Calling it again puts a default property in place of the present one.
void xRenderer::InitializeBackfaceProperty(vtkActor* actor) {
    if (actor) actor->SetBackfaceProperty(vtkNew<vtkProperty>());
}

// Adds to what the target has: its replacements for other marks stay.
void xRenderer::CopyShaderReplacements(vtkActor* source, vtkActor* target) {
    if (!source || !target) return;
    vtkShaderProperty* from = source->GetShaderProperty();
    vtkShaderProperty* to = target->GetShaderProperty();
    for (int i = 0; i < from->GetNumberOfShaderReplacements(); ++i) {
        std::string original, replacement;
        bool first = false, all = false;
        from->GetNthShaderReplacement(i, original, first, replacement, all);
        // VTK has a separate call for each kind of shader, so the kind has to be asked for and
        // matched.
        if (from->GetNthShaderReplacementTypeAsString(i) == "Vertex")
            to->AddVertexShaderReplacement(original, first, replacement, all);
        else if (from->GetNthShaderReplacementTypeAsString(i) == "Fragment")
            to->AddFragmentShaderReplacement(original, first, replacement, all);
        else
            to->AddGeometryShaderReplacement(original, first, replacement, all);
    }
}

void xRenderer::CopyRenderingProperties(vtkActor* sourceActor, vtkActor* targetActor, vtkPolyDataMapper* sourceMapper,
                                        vtkPolyDataMapper* targetMapper, bool withoutTexture, bool withoutTransform) {
    if (sourceMapper && targetMapper) {
        targetMapper->SetScalarVisibility(sourceMapper->GetScalarVisibility());
        targetMapper->SetScalarMode(sourceMapper->GetScalarMode());
        targetMapper->SetColorMode(sourceMapper->GetColorMode());
        // The lookup table is shared, not copied: later changes to it show on both actors. The
        // same goes for the transform and the texture below.
        if (vtkScalarsToColors* table = sourceMapper->GetLookupTable()) targetMapper->SetLookupTable(table);
        targetMapper->SetInterpolateScalarsBeforeMapping(sourceMapper->GetInterpolateScalarsBeforeMapping());
        targetMapper->SetUseLookupTableScalarRange(sourceMapper->GetUseLookupTableScalarRange());
        if (const char* array = sourceMapper->GetArrayName()) targetMapper->SelectColorArray(array);
    }
    // Mappers are done by now, so they are copied even when an actor is null.
    if (!sourceActor || !targetActor) return;
    CopyShaderReplacements(sourceActor, targetActor);
    if (vtkProperty* front = sourceActor->GetProperty()) targetActor->SetProperty(CopyOpaque(front));
    // Without a back property in the source, the target keeps the one it has.
    if (vtkProperty* back = sourceActor->GetBackfaceProperty()) targetActor->SetBackfaceProperty(CopyOpaque(back));
    if (!withoutTransform && sourceActor->GetUserTransform())
        targetActor->SetUserTransform(sourceActor->GetUserTransform());
    if (!withoutTexture && sourceActor->GetTexture()) targetActor->SetTexture(sourceActor->GetTexture());
}

// The light depends on how far the normal turns to the eye. From 0.35 up that value counts as it
// is; 0.2 is folded to 0.5, and 0 or a normal that points away to 0.7, so turned triangles don't
// go black.
void xRenderer::ReplaceNormalsLightShader(vtkActor* actor) {
    SetLightCode(actor, TwoSidedLight);
}
