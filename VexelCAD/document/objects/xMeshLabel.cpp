#include "VexelCAD/document/objects/xMeshLabel.h"

#include <vtkActor.h>
#include <vtkPointData.h>
#include <vtkPolyDataMapper.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/vtk/xCallbackCommand.h"

bool xMeshLabel::sStaticMode = false;

xMeshLabel::xMeshLabel() = default;

xMeshLabel::xMeshLabel(const QString& name, TCADObjectType type, int id, int render)
    : xVisualObject(name, type, id, render) {
    Observe();
    UpdateLook();
}

xMeshLabel::xMeshLabel(const QString& name, TCADObjectType type, int id, xPolyData* mesh, bool sharedMesh, int render)
    : xVisualObject(name, type, id, render) {
    if (sharedMesh)
        m_mesh = mesh;
    else
        InstallMesh(mesh, false);
    Observe();
    FinishInstall();
}

xMeshLabel::xMeshLabel(const xMeshLabel* source, int id, bool sharedMesh, std::optional<int> render)
    : xVisualObject(*source, id, render),
      m_customActorProperties(source->m_customActorProperties),
      m_textureColor(source->m_textureColor),
      m_static(source->m_static),
      m_splitMesh(source->m_splitMesh) {
    if (source->m_curvatureRendering != -1) m_diffuse = 1;
    const auto origin = source->GetOrigin();
    if (sharedMesh)
        m_mesh = source->m_mesh;
    else
        InstallMesh(source->m_mesh, false);
    m_protectionMask = source->m_protectionMask;
    Observe();
    FinishInstall();
    SetOrigin(origin.data());
}

xMeshLabel::~xMeshLabel() {
    if (m_transformCommand) m_transform->RemoveObserver(m_transformCommand);
    if (m_meshCommand) m_mesh->RemoveObserver(m_meshCommand);
}

std::unique_ptr<xVisualObject> xMeshLabel::Clone(bool sharedMesh) {
    return std::make_unique<xMeshLabel>(this, -1, sharedMesh);
}

void xMeshLabel::Observe() {
    m_meshCommand = vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New());
    m_meshCommand->SetCallbackVoid([this] { MeshModifiedCallback(); });
    m_mesh->AddObserver(vtkCommand::ModifiedEvent, m_meshCommand);
    m_transformCommand = vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New());
    m_transformCommand->SetCallbackVoid([this] { ForEachSlice([](x2DRepresentation& slice) { slice.Update(true); }); });
    m_transform->AddObserver(vtkCommand::ModifiedEvent, m_transformCommand);
}

TActorProperties xMeshLabel::GetActorProperties() const {
    if (m_textureColor && m_customActorProperties) return *m_customActorProperties;
    if (IsPicture(GetType())) return TActorProperties::Picture;
    if (m_mesh->GetPointData()->HasArray(xArrayNames::Colors)) return TActorProperties::VertexColors;
    return m_actorProperties;
}

/// Light, colour and what colours the points, after anything that decides about them has changed.
void xMeshLabel::UpdateLook() {
    xRenderer::SetActorProperties(m_actor, GetActorProperties(), m_diffuse, m_glossy);
    xRenderer::SetActorColor(m_actor, GetOverrideColor());
    xRenderer::SetActorColor(m_outlineActor, m.outlineColor ? *m.outlineColor : GetOverrideColor());
    const bool colors = m_textureColor && m_mesh->GetPointData()->HasArray(xArrayNames::Colors);
    if (colors) m_mesh->GetPointData()->SetActiveScalars(xArrayNames::Colors);
    const auto update = [&](vtkPolyDataMapper* mapper) {
        mapper->SetInputData(m_mesh);
        mapper->SetScalarVisibility(colors);
        mapper->SetScalarModeToUsePointData();
        mapper->SetColorModeToDirectScalars();
        mapper->InterpolateScalarsBeforeMappingOff();
    };
    update(m_mapper);
    for (const auto& [view, actor] : m_viewActors) update(static_cast<vtkPolyDataMapper*>(actor->GetMapper()));
}

void xMeshLabel::SetVisibility(bool visible, bool refresh) {
    m.visible = visible;
    UpdateActorsVisibility();
    Refresh(refresh);
}

void xMeshLabel::SetGlossy(bool glossy, bool refresh) {
    m_glossy = glossy;
    UpdateLook();
    Refresh(refresh);
}

void xMeshLabel::SetDiffuse(double diffuse, bool refresh) {
    m_diffuse = diffuse;
    UpdateLook();
    Refresh(refresh);
}

void xMeshLabel::SetPickable(bool pickable, bool refresh) {
    m.pickable = pickable;
    m_actor->SetPickable(pickable);
    m_outlineActor->SetPickable(pickable);
    for (const auto& [view, actor] : m_viewActors) actor->SetPickable(pickable);
    Refresh(refresh);
}

void xMeshLabel::SetColor(const xColor& color, bool refresh) {
    ClearScreenshotBuffer();
    m.color = color;
    UpdateLook();
    UpdateSliceLooks();
    Refresh(refresh);
}

void xMeshLabel::SetOpacity(double opacity, bool refresh) {
    m.opacity = opacity;
    xRenderer::SetActorOpacity(m_actor, opacity);
    UpdateSliceLooks();
    Refresh(refresh);
}

void xMeshLabel::SetLocked(bool locked, bool refresh) {
    m.locked = locked;
    Refresh(refresh);
}

xColor xMeshLabel::GetLuminosityColor() const {
    return m_mesh->GetPointData()->HasArray(xArrayNames::Colors) ? xColor(1, 1, 1) : m.color;
}

void xMeshLabel::SetCustomActorProperties(TActorProperties properties) {
    m_customActorProperties = properties;
    UpdateLook();
}

void xMeshLabel::SetEnableTextureColor(bool enable, bool refresh) {
    m_textureColor = enable;
    UpdateLook();
    Refresh(refresh);
}

void xMeshLabel::SetMatrix(vtkMatrix4x4* matrix) {
    ml::vec3d inWorld;
    m_transform->TransformNormal(m_outlineDirection.data(), inWorld.data());
    m_inverse->SetMatrix(matrix);
    m_inverse->Inverse();
    m_inverse->Update();
    m_transform->SetMatrix(matrix);
    m_transform->Modified();  // setting a matrix tells nobody
    if (ml::length2(m_outlineDirection) > 0) m_inverse->TransformNormal(inWorld.data(), m_outlineDirection.data());
    NotifyTransformModified();
}

void xMeshLabel::NotifyTransformModified() {
    if (!m_notifyTransform) return;
    UpdateOutline();
    auto* events = xDocumentContext::Get().meshLabelEvents;
    if (events && GetId() != -1) events->NotifyMeshLabelTransformModified(this, this);
}

void xMeshLabel::ShowInSlices(xView* view, TViewEvent event) {
    using TPlaneShift = x2DRepresentation::TPlaneShift;
    constexpr TPlaneShift Shifts[] = {TPlaneShift::None, TPlaneShift::Along, TPlaneShift::Against};
    for (int i = 0; i < (m_showNeighbours ? 3 : 1); ++i) {
        auto& slice = m_slices[i][view];
        if (!slice) {
            slice = std::make_unique<x2DRepresentation>(view, m_mesh, m_transform, m_inverse, Shifts[i]);
            slice->SetInvertColorUpperLowerRepresentation(m_invertNeighbours, GetOverrideColor(), m.opacity);
            slice->SetVisibility(m.visible);
        }
        slice->OnViewWidgetEvent(event, GetRenderingLayer());
    }
}
