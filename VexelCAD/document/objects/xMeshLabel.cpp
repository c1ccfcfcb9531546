/*
 * Builds the labels that show a mesh and keeps their look in step with their state. Most setters
 * store a value and end in UpdateLook, which works out light, texture, point array and colour
 * table afresh from the members. Changes of material or colour go through UpdateCurvatureColors
 * first, because the curvature table is relative to the object's own colour. Observers on m_mesh
 * and m_transform pass on changes made elsewhere, so the mesh has to be in place before Observe
 * runs.
 */
#include "VexelCAD/document/objects/xMeshLabel.h"

#include <vtkActor.h>
#include <vtkColorTransferFunction.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkPolyDataMapper.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/objects/Curvature.h"
#include "VexelCAD/document/objects/PointValues.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/vtk/xCallbackCommand.h"

bool xMeshLabel::sStaticMode = false;

namespace {

/// Under which objects keep their own colours with values over them.
constexpr auto MixedArray = "ValueColors";

/// Points keep what they look like as far as the table is transparent. Under a texture that is white, which leaves the
/// picture as it is.
void MixColors(xPolyData& mesh, const std::vector<float>& values, vtkScalarsToColors& table) {
    // Null when the mesh has no such array or one of another type; white then stands in for it
    // below.
    auto* const own = vtkUnsignedCharArray::SafeDownCast(mesh.GetPointData()->GetArray(xArrayNames::Colors));
    vtkNew<vtkUnsignedCharArray> mixed;
    mixed->SetName(MixedArray);
    mixed->SetNumberOfComponents(3);
    // ShowValues has checked that there is one value for each point, so tuple i belongs to point
    // i.
    mixed->SetNumberOfTuples(static_cast<vtkIdType>(values.size()));
    for (std::size_t i = 0; i < values.size(); ++i) {
        const auto id = static_cast<vtkIdType>(i);
        double color[3];
        table.GetColor(values[i], color);
        const double share = table.GetOpacity(values[i]);
        for (int k = 0; k < 3; ++k) {
            const double under = own ? own->GetTypedComponent(id, k) : 255;
            // A linear blend, cut down to a whole byte: 200 under a table colour of 0.5 with
            // opacity 0.25 gives 200 + 0.25 * (127.5 - 200) = 181.875, stored as 181. Opacity 0
            // keeps what is under it, opacity 1 replaces it.
            mixed->SetTypedComponent(id, k, static_cast<unsigned char>(under + share * (255 * color[k] - under)));
        }
    }
    mesh.GetPointData()->AddArray(mixed);
}

}  // namespace

xMeshLabel::xMeshLabel() = default;

xMeshLabel::xMeshLabel(const QString& name, TCADObjectType type, int id, int render)
    : xVisualObject(name, type, id, render) {
    Observe();
    UpdateLook();
}

xMeshLabel::xMeshLabel(const QString& name, TCADObjectType type, int id, xPolyData* mesh, bool sharedMesh, int render)
    : xVisualObject(name, type, id, render) {
    // This has to come before Observe, which attaches to whatever mesh m_mesh refers to at that
    // moment.
    if (sharedMesh)
        m_mesh = mesh;
    else
        InstallMesh(mesh, false);
    Observe();
    FinishInstall();
}

// Fast mode, freezing, the notification flags and shown values are not taken over here; they start
// from the defaults in the class.
xMeshLabel::xMeshLabel(const xMeshLabel* source, int id, bool sharedMesh, std::optional<int> render)
    : xVisualObject(*source, id, render),
      m_customActorProperties(source->m_customActorProperties),
      m_textureColor(source->m_textureColor),
      m_static(source->m_static),
      m_splitMesh(source->m_splitMesh) {
    if (source->m_curvatureRendering != TCurvatureRendering::None) m_diffuse = 1;
    const auto origin = source->GetOrigin();
    m_textureImage = source->m_textureImage;
    // When shared, both labels refer to one mesh, and each puts its own observer on it, so a
    // change made through one label reaches the other.
    if (sharedMesh)
        m_mesh = source->m_mesh;
    else
        InstallMesh(source->m_mesh, false);
    m_protectionMask = source->m_protectionMask;
    Observe();
    FinishInstall();
    // Set last, so that the source's pivot wins over one that installing the mesh may have set.
    SetOrigin(origin.data());
}

// The commands capture `this`, while a shared mesh can outlive the label; without removal its next
// change would call into a destroyed object. Both are null in a label from the default constructor
// that has not reached Observe.
xMeshLabel::~xMeshLabel() {
    if (m_transformCommand) m_transform->RemoveObserver(m_transformCommand);
    if (m_meshCommand) m_mesh->RemoveObserver(m_meshCommand);
}

std::unique_ptr<xVisualObject> xMeshLabel::Clone(bool sharedMesh) {
    return std::make_unique<xMeshLabel>(this, -1, sharedMesh);
}

// To be called once for each label. A second call would replace the stored commands while the
// earlier ones stayed registered, and the destructor could no longer remove those.
void xMeshLabel::Observe() {
    // Strokes of a brush would wait for it.
    m_curvatureLater.setSingleShot(true);
    // Starting a running timer begins its interval again, so starts that follow each other within
    // 150 ms lead to a single computation after the last one.
    m_curvatureLater.setInterval(150);
    m_curvatureLater.callOnTimeout([this] {
        UpdateCurvature();
        Refresh(true);
    });
    // New already returns one reference; Take adopts it, where a plain assignment would add
    // another and leak the command.
    m_meshCommand = vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New());
    m_meshCommand->SetCallbackVoid([this] { MeshModifiedCallback(); });
    m_mesh->AddObserver(vtkCommand::ModifiedEvent, m_meshCommand);
    m_transformCommand = vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New());
    m_transformCommand->SetCallbackVoid([this] { ForEachSlice([](x2DRepresentation& slice) { slice.Update(true); }); });
    m_transform->AddObserver(vtkCommand::ModifiedEvent, m_transformCommand);
}

// The first match decides, so the order is the priority: material, custom properties, picture,
// texture, colours of the points, and the object's own setting last. Custom properties count only
// while texture and colours are switched on.
TActorProperties xMeshLabel::GetActorProperties() const {
    // A material has its own light, which views have to leave alone.
    if (m_textureColor && m_curvatureRendering != TCurvatureRendering::None) return TActorProperties::Unchanged;
    if (m_textureColor && m_customActorProperties) return *m_customActorProperties;
    if (IsPicture(GetType())) return TActorProperties::Picture;
    if (m_textureImage && m_textureColor) return m_texturedActorProperties;
    if (m_mesh->GetPointData()->HasArray(xArrayNames::Colors)) return TActorProperties::VertexColors;
    return m_actorProperties;
}

/// Light, colour and what colours the points, after anything that decides about them has changed.
void xMeshLabel::UpdateLook() {
    xRenderer::SetActorProperties(m_actor, GetActorProperties(), m_diffuse, m_glossy);
    xRenderer::SetActorColor(m_outlineActor, m.outlineColor ? *m.outlineColor : GetOverrideColor());
    // Shown values push a material aside, and so does switching off texture and colours.
    const bool material = m_curvatureRendering != TCurvatureRendering::None && m_textureColor && !m_valueColors;
    if (!material || !GetMaterial(m_curvatureRendering).physical) xRenderer::ReplaceNormalsLightShader(m_actor);
    if (material) xRenderer::SetActorMaterial(m_actor, GetMaterial(m_curvatureRendering), m_glossy);
    const bool mixed = m_valueColors && m_textureColor && m_mesh->GetPointData()->HasArray(MixedArray);
    // With values shown the texture stays only if the mixed array exists, as that one was blended
    // over white for it.
    UpdateTexture(m_textureColor && !material && (!m_valueColors || mixed));
    const bool colors = m_textureColor && !material && m_mesh->GetPointData()->HasArray(xArrayNames::Colors);
    // No table means that the array holds finished colours. With values shown but texture and
    // colours switched off, `mixed` is false, so ValuesArray goes through m_valueColors. A
    // material without a curvature table ends with neither table nor array.
    vtkScalarsToColors* const table = mixed           ? nullptr
                                      : m_valueColors ? m_valueColors
                                      : material      ? m_curvatureColors
                                                      : nullptr;
    const char* const array = mixed           ? MixedArray
                              : m_valueColors ? ValuesArray
                              : table         ? xArrayNames::Curvature
                                              : xArrayNames::Colors;
    const auto update = [&](vtkPolyDataMapper* mapper) {
        // What has no colours of its own may show sharper edges than the mesh has.
        if (table || colors || mixed || m_textureImage || !mapper->GetInput()) mapper->SetInputData(m_mesh);
        ColorByPoints(mapper, table || colors || mixed ? array : nullptr, table);
    };
    update(m_mapper);
    // Views with an actor of their own also have their own mapper, which would otherwise keep the
    // old array and table. The cast relies on each of these being a vtkPolyDataMapper.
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
    // The curvature table is built around the object's colour and has to be made again. This also
    // ends in UpdateLook, which recolours the outline.
    UpdateCurvatureColors();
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

void xMeshLabel::SetCurvatureRendering(TCurvatureRendering material, bool refresh) {
    if (m_curvatureRendering == material) return;
    m_curvatureRendering = material;
    // The colour has to be in place before UpdateCurvature builds its table from it. Going back to
    // None leaves the colour of the last material.
    if (material != TCurvatureRendering::None) m.color = GetMaterial(material).base;
    ClearScreenshotBuffer();
    UpdateCurvature();
    UpdateSliceLooks();
    Refresh(refresh);
}

void xMeshLabel::UpdateCurvature() {
    // A computation still waiting on the timer would only repeat this one.
    m_curvatureLater.stop();
    const bool shown = GetMaterial(m_curvatureRendering).showsCurvature && !m_static && m_mesh->HasNormals();
    // Removing the array matters as much as setting it: UpdateCurvatureColors takes its presence
    // as the sign that curvature is shown.
    shown ? SetPointValues(*m_mesh, xArrayNames::Curvature, PrincipalCurvatures(*m_mesh))
          : m_mesh->GetPointData()->RemoveArray(xArrayNames::Curvature);
    UpdateCurvatureColors();
}

/// What bends outwards and inwards is lighter or darker than the object's own colour, whatever that is.
void xMeshLabel::UpdateCurvatureColors() {
    // Cleared first, so that the early return leaves no table of an earlier material behind.
    m_curvatureColors = nullptr;
    if (!m_mesh->GetPointData()->HasArray(xArrayNames::Curvature)) return UpdateLook();
    const Material& material = GetMaterial(m_curvatureRendering);
    const xColor& own = GetOverrideColor();
    vtkNew<vtkColorTransferFunction> colors;
    const xColor tint = material.physical ? xColor(1, 1, 1) : material.object;
    const auto add = [&](double at, const xColor& color) {
        // Shifts the material's colour by the difference between the object's colour and the
        // material's base. With base 0.8, furrow 0.5 and own colour 0.6, furrows get 0.6 + 0.5 -
        // 0.8 = 0.3. An own colour of 0.9 with a bulge of 1 would give 1.1 and is clamped to 1.
        const xColor shifted = own + color - material.base;
        colors->AddRGBPoint(at, std::clamp(shifted.red, 0.f, 1.f) * tint.red,
                            std::clamp(shifted.green, 0.f, 1.f) * tint.green,
                            std::clamp(shifted.blue, 0.f, 1.f) * tint.blue);
    };
    add(material.bulgeFrom, material.bulge);
    // Two points with the same colour keep the range between them even; outside it the function
    // fades linearly towards bulge and furrow, and holds the end colours beyond those.
    add(material.baseFrom, material.base);
    add(material.baseTo, material.base);
    add(material.furrowFrom, material.furrow);
    m_curvatureColors = colors;
    UpdateLook();
}

void xMeshLabel::ShowValues(const std::vector<float>& values, vtkScalarsToColors* colors) {
    // A count that does not fit, such as 999 values for 1000 points, is treated like no values and
    // ends the display.
    const bool shown = colors && !values.empty() && static_cast<long>(values.size()) == m_mesh->GetNumberOfPoints();
    m_valueColors = shown ? colors : nullptr;
    shown ? SetPointValues(*m_mesh, ValuesArray, values) : m_mesh->GetPointData()->RemoveArray(ValuesArray);
    // UpdateLook goes by the presence of this array, so an old blend must not survive new values
    // that need none.
    m_mesh->GetPointData()->RemoveArray(MixedArray);
    if (shown && HasTextureOrColors()) MixColors(*m_mesh, values, *colors);
    UpdateLook();
}

void xMeshLabel::SetEnableTextureColor(bool enable, bool refresh) {
    m_textureColor = enable;
    UpdateLook();
    Refresh(refresh);
}

void xMeshLabel::SetMatrix(vtkMatrix4x4* matrix) {
    ml::vec3d inWorld;
    // The outline direction is kept in the object's frame but should stay fixed in the world, so
    // it is taken there with the old matrix, before m_transform changes. After a quarter turn
    // about z from identity, (1, 0, 0) becomes (0, -1, 0) in the object's frame.
    m_transform->TransformNormal(m_outlineDirection.data(), inWorld.data());
    // The inverse comes first: Modified on m_transform updates the slices at once, and they work
    // with both transforms.
    m_inverse->SetMatrix(matrix);
    m_inverse->Inverse();
    m_inverse->Update();
    m_transform->SetMatrix(matrix);
    m_transform->Modified();  // setting a matrix tells nobody
    // A zero direction means there is none, and stays zero.
    if (ml::length2(m_outlineDirection) > 0) m_inverse->TransformNormal(inWorld.data(), m_outlineDirection.data());
    NotifyTransformModified();
}

// While switched off, the outline is not updated either. Labels with id -1 update their outline
// but are not announced to the document.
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
        // Looking up a view for the first time inserts an empty pointer, which is then filled, so
        // slices come into being with the first event of their view.
        auto& slice = m_slices[i][view];
        if (!slice) {
            slice = std::make_unique<x2DRepresentation>(view, m_mesh, m_transform, m_inverse, Shifts[i]);
            // Setters reach only slices that exist, so a new one has to be given the present state
            // here.
            slice->SetInvertColorUpperLowerRepresentation(m_invertNeighbours, GetOverrideColor(), m.opacity);
            slice->SetVisibility(m.visible);
        }
        slice->OnViewWidgetEvent(event, GetRenderingLayer());
    }
}
