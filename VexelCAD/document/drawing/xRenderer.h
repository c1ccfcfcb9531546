#pragma once

#include "VexelCAD/document/drawing/xRenderProperty.h"

class vtkActor;
class vtkPolyDataMapper;
struct Material;
struct xColor;

/// Sets the look of actors. An actor may have another look on its back faces, which then changes along.
namespace xRenderer {

void SetActorProperties(vtkActor* actor, TActorProperties properties, double diffuse, bool glossy);
/// With its own light, if it is lit as a real surface; otherwise the actor keeps the one that it has.
void SetActorMaterial(vtkActor* actor, const Material& material, bool glossy);
void SetActorOpacity(vtkActor* actor, double opacity);
void SetActorColor(vtkActor* actor, const xColor& color);
void SetActorRepresentation(vtkActor* actor, TRepresentation representation);
void InitializeBackfaceProperty(vtkActor* actor);

void CopyShaderReplacements(vtkActor* source, vtkActor* target);
/// Everything about the look, as it is now, but for the opacity: the copy is opaque. Null actors and mappers are left
/// out.
void CopyRenderingProperties(vtkActor* sourceActor, vtkActor* targetActor, vtkPolyDataMapper* sourceMapper,
                             vtkPolyDataMapper* targetMapper, bool withoutTexture = false,
                             bool withoutTransform = false);
/// Lights both sides of a surface from the eye, so that scans with turned triangles look whole.
void ReplaceNormalsLightShader(vtkActor* actor);

}  // namespace xRenderer
