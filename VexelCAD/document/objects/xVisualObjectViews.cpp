/*
 * Puts a visual object into the views and takes it out again. OnViewWidgetEvent drives this: a
 * repaint adds the main and outline actors to a view of the object's own mode, or an extra actor
 * to a smile design view, flat views get slices, and closing a view removes what it showed. Extra
 * actors share the look and transform of the main actor but have their own mapper and visibility,
 * so changes of mesh or visibility must be passed to each. UndoRender empties all views, and later
 * repaints fill them again.
 */
#include <vtkActor.h>
#include <vtkOpenGLActor.h>
#include <vtkOpenGLPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/objects/silhouette.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"

namespace {

// One flag for all objects. It starts off, so extra actors made for smile design views stay hidden
// until SetSmileDesignVisibility turns it on.
bool SmileDesignVisible = false;

/// Every object listens, for as long as it lives.
xLambdaObserver& SmileDesignObserver() {
    // Built on first use, so it doesn't depend on the order in which static objects of different
    // files are initialised.
    static xLambdaObserver observer;
    return observer;
}

/// What stands in space is also seen in the patient's mouth. His own gum is there already, so that of a scan isn't.
bool IsInSmile(TCADObjectType type, int render, TViewMode mode) {
    constexpr TCADObjectType scannedGum{197};
    // The mode is that of the object, not of the view asking. With only RenderInView set, an
    // object of mode View3D that is neither a picture nor of the excluded type passes, while one
    // of mode Axial doesn't.
    const bool isInSpace = (render & RenderInView) && mode == TViewMode::View3D;
    return (render & RenderInSmileDesign) || (isInSpace && !IsPicture(type) && type != scannedGum);
}

}  // namespace

void xVisualObject::SetSmileDesignVisibility(bool visible) {
    if (SmileDesignVisible == visible) return;
    SmileDesignVisible = visible;
    // Listeners get the former value, which is the opposite of the new one because equal values
    // returned above. The flag is set first, since the listeners read it.
    SmileDesignObserver().Notify<std::function<void(bool)>>(!visible);
}

/// An actor that is hidden while its object and the view's objects are shown was hidden by somebody else.
void xVisualObject::UpdateSmileDesignVisibility(bool before) {
    // Extra actors in views of other modes don't depend on the flag and are left alone.
    for (const auto& [view, actor] : m_viewActors)
        if (view->GetViewMode() == TViewMode::SmileDesign && (!before || actor->GetVisibility() || !m.visible))
            actor->SetVisibility(m.visible && SmileDesignVisible);
}

// Looks among the extra actors only; m_actor isn't in this map.
vtkActor* xVisualObject::GetActor(xView* view) const {
    const auto found = m_viewActors.find(view);
    return found == m_viewActors.end() ? nullptr : found->second.Get();
}

void xVisualObject::Create3DRepresentation(xView* view) {
    auto& actor = m_viewActors[view];
    if (!actor) {
        // The lookup above has already inserted the empty entry, so a size of 1 means the first
        // extra actor. A second view finds 2 and doesn't register the object again.
        if (m_viewActors.size() == 1)
            SmileDesignObserver().RegisterLambda(this, [this](bool before) { UpdateSmileDesignVisibility(before); });
        vtkNew<vtkOpenGLPolyDataMapper> mapper;
        xRenderer::CopyRenderingProperties(nullptr, nullptr, m_mapper, mapper);
        mapper->SetInputData(m_mapper->GetInput());
        actor = vtkSmartPointer<vtkOpenGLActor>::New();
        actor->SetMapper(mapper);
        // Shared, so that every change of the look shows here too.
        actor->SetProperty(m_actor->GetProperty());
        actor->SetBackfaceProperty(m_actor->GetBackfaceProperty());
        actor->SetShaderProperty(m_actor->GetShaderProperty());
        // Pickability and texture are taken over once. Setting another on m_actor later doesn't
        // reach this actor by itself, unlike a change inside the shared property.
        actor->SetPickable(m_actor->GetPickable());
        actor->SetUserTransform(m_transform);
        actor->SetTexture(m_actor->GetTexture());
        actor->SetVisibility(m_actor->GetVisibility() &&
                             (view->GetViewMode() != TViewMode::SmileDesign || SmileDesignVisible));
    }
    view->AddActor(actor, m_layer, TActorProperties::Kept, m_glossy ? 1 : 0, true);
}

void xVisualObject::Clear3DRepresentation(xView* view) {
    const auto found = m_viewActors.find(view);
    if (found == m_viewActors.end()) return;
    // Must come before the erase, which drops the map's reference to the actor.
    view->RemoveActor(found->second);
    m_viewActors.erase(found);
    if (m_viewActors.empty()) SmileDesignObserver().UnregisterLambda(this);
}

void xVisualObject::SetMapperInput(xPolyData* mesh) {
    m_mapper->SetInputData(mesh);
    // Each extra actor has its own mapper and would go on drawing the old mesh. The cast holds
    // because Create3DRepresentation makes them all as poly data mappers.
    for (const auto& [view, actor] : m_viewActors)
        static_cast<vtkPolyDataMapper*>(actor->GetMapper())->SetInputData(mesh);
}

void xVisualObject::UpdateActorsVisibility() {
    m_outlineActor->SetVisibility(IsOutlineShown());
    m_actor->SetVisibility(m.visible && m.representation != TRepresentation::Outline);
    for (const auto& [view, actor] : m_viewActors)
        actor->SetVisibility(m.visible && (view->GetViewMode() != TViewMode::SmileDesign || SmileDesignVisible));
    ForEachSlice([this](x2DRepresentation& slice) { slice.SetVisibility(m.visible); });
    // Comes last, as the silhouette isn't computed while the outline is hidden and may be out of
    // date when it is shown again.
    UpdateOutline();
}

void xVisualObject::UpdateSliceLooks() const {
    ForEachSlice([this](x2DRepresentation& slice) { slice.SetColorOpacity(GetOverrideColor(), m.opacity); });
}

bool xVisualObject::Picked(vtkActor* actor) const {
    return actor == m_actor || actor == m_outlineActor ||
           std::any_of(m_viewActors.begin(), m_viewActors.end(), [&](const auto& a) { return a.second == actor; });
}

void xVisualObject::SetRender(int mask) {
    // The exchange stores the new mask and returns the old one, so setting the same mask again
    // doesn't take the object out of its views.
    if (std::exchange(m.render, mask) != mask) UndoRender();
}

void xVisualObject::SetRenderingLayer(TRenderingLayer layer) {
    if (std::exchange(m_layer, layer) != layer) UndoRender();
}

void xVisualObject::SetRepresentation(TRepresentation representation, bool refresh) {
    // Stored first, because UpdateActorsVisibility reads it to hide the main actor when only the
    // outline is wanted.
    m.representation = representation;
    xRenderer::SetActorRepresentation(m_actor, representation);
    UpdateActorsVisibility();
    Refresh(refresh);
}

void xVisualObject::UpdateOutline() {
    if (!IsOutlineShown() || ml::length2(m_outlineDirection) == 0) return;
    constexpr double FeatureAngle = 30;
    xMeshLibrary::Silhouette(m_mesh, ml::vec3f(m_outlineDirection), FeatureAngle, m_outline.get());
}

void xVisualObject::UpdateOutline(xCameraInterface* camera) {
    if (!camera) return;
    ml::vec3d direction;
    // Brought into the object's own coordinates, where the mesh lies, so turning the object counts
    // as much as turning the camera.
    m_inverse->TransformNormal(camera->GetViewPlaneNormal(), direction.data());
    // A hundredth of a degree is invisible, and zooming turns nothing.
    constexpr double Unseen = 1.7e-4;
    // For unit vectors this close, the distance is about the angle in radians: 0.01 degrees is
    // 0.01 * pi / 180, or about 1.7e-4. The comparison is with the direction last used, not the
    // last one seen, so many tiny turns add up until the outline is computed again.
    if (ml::distance(direction, m_outlineDirection) < Unseen) return;
    m_outlineDirection = direction;
    UpdateOutline();
}

xPolyData* xVisualObject::Get2DRepresentationContours(xView* view) const {
    const auto found = m_slices[0].find(view);
    return found == m_slices[0].end() ? nullptr : found->second->GetSlice();
}

xVisualObject::ClosestContourPoint xVisualObject::FindClosestPoint(xView* view, int x, int y) const {
    const auto found = m_slices[0].find(view);
    if (found == m_slices[0].end()) return {};
    x2DRepresentation& slice = *found->second;
    const long long id = slice.FindClosestPoint(x, y);
    if (id < 0) return {};
    // The same index is used in the projected slice, for the distance in pixels, and in the slice
    // itself, for the point in space. A click at (10, 10) and a contour pixel at (13, 14) give a
    // distance of 5.
    const ml::vec3f& pixel = slice.GetSliceProjected()->Points()[id];
    ClosestContourPoint closest{id, std::hypot(pixel.x - x, pixel.y - y), {}};
    m_transform->TransformPoint(slice.GetSlice()->Points()[id].data(), closest.point.data());
    return closest;
}

void xVisualObject::SetShowNeighboring2DRepresentations(bool show) {
    // Turning this on only sets the flag; turning it off drops the slices at indices 1 and 2 at
    // once and keeps the view's own at 0.
    m_showNeighbours = show;
    if (show) return;
    m_slices[1].clear();
    m_slices[2].clear();
}

void xVisualObject::SetInvertColorUpperLowerRepresentation(bool invert) {
    m_invertNeighbours = invert;
    for (int i : {1, 2})
        for (const auto& [view, slice] : m_slices[i])
            slice->SetInvertColorUpperLowerRepresentation(invert, GetOverrideColor(), m.opacity);
}

void xVisualObject::OnViewWidgetEvent(xView* view, TViewEvent event) {
    const bool own = view->GetViewMode() == m_viewMode;
    if (event == TViewEvent::Closed) {
        for (auto& slices : m_slices) slices.erase(view);
        if (own) {
            view->RemoveActor(m_actor);
            // The camera listener was registered only where the outline was added, so it goes only
            // with the outline.
            if (view->RemoveActor(m_outlineActor)) view->UnregisterLambda(this);
        }
        return Clear3DRepresentation(view);
    }
    if (!view->IsViewMode3D() && (m.render & RenderInSlices)) ShowInSlices(view, event);
    if (event != TViewEvent::Repaint) return;
    if (own && (m.render & RenderInView)) {
        // Keeps the line equally thick on dense screens: a pixel ratio of 1.5 gives a width of 3.
        m_outlineActor->GetProperty()->SetLineWidth(static_cast<float>(2 * view->GetPixelRatio()));
        if (view->AddActor(m_outlineActor, GetRenderingLayer(), TActorProperties::Kept, 1, true)) {
            // Removes an earlier registration first, so that camera changes don't reach this
            // object twice. The direct update below then fits the outline to the present camera
            // without waiting for it to move.
            view->UnregisterLambda(this);
            view->RegisterLambda(this, [this](xCameraInterface* camera) { UpdateOutline(camera); });
            UpdateOutline(view->GetCamera());
        }
        view->AddActor(m_actor, GetRenderingLayer(), GetActorProperties(), m_diffuse, m_glossy);
    } else if (!own && view->GetViewMode() == TViewMode::SmileDesign && IsInSmile(m.type, m.render, m_viewMode)) {
        Create3DRepresentation(view);
    }
}

void xVisualObject::UndoRender() {
    if (xScene* scene = xDocumentContext::Get().scene) {
        scene->RemoveActor(m_actor);
        // The view has to be found while it still holds the outline, or its camera listener
        // couldn't be removed.
        if (xView* view = scene->FindView(m_outlineActor)) {
            view->RemoveActor(m_outlineActor);
            view->UnregisterLambda(this);
        }
    }
    // An object that waits in the history doesn't hear when a view goes.
    while (!m_viewActors.empty()) Clear3DRepresentation(m_viewActors.begin()->first);
    for (auto& slices : m_slices) slices.clear();
}
