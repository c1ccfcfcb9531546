/*
 * Shows a picture cut at the lips in the smile design view and compares the design with the mouth
 * in the picture. The constructor switches the layout, prepares the parts and points the camera;
 * the destructor takes their rendering back. The clipping plane and the visible line both follow
 * `m_place`, which MoveLine keeps in step. SetPreview shows the clipped part and the line and
 * enters this object among the input companions, and the mouse handlers turn a drag into calls of
 * MoveLine.
 */
#include "VexelView/cad/SmileView.h"

#include <vtkPlane.h>
#include <vtkPointData.h>
#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/xViewLayout.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Part of the picture, where that lies.
void Prepare(xMeshLabel& part, const xMeshLabel& picture, TRenderingLayer layer) {
    part.InitializeTexture(part.GetMesh()->GetPointData()->GetTCoords(), picture.GetTextureImage());
    part.SetTransform(picture.GetTransform());
    part.SetViewMode(TViewMode::SmileDesign);
    part.SetRenderingLayer(layer);
    part.SetPickable(false, false);
    part.SetVisibility(true, false);
    part.SetOpacity(1, false);
}

}  // namespace

SmileView::SmileView(const xMeshLabel& picture, const smile::LipCut& cut)
    : m_face({}, picture.GetType(), -1, cut.face.get(), true, RenderInView),
      m_behind({}, picture.GetType(), -1, cut.mouth.get(), false, RenderInView),
      m_before({}, picture.GetType(), -1, cut.mouth.get(), true, RenderInView) {
    const PicturePlane plane(picture);
    m_right = plane.right;
    m_up = plane.up;
    const vec3d middle(cut.middle);
    // The middle of the cut goes through the picture's transform, as the parts do, so that the
    // line starts where the mouth is seen.
    picture.GetTransform()->TransformPoint(middle.data(), m_place.data());
    m_layout.Apply(TViewLayout(xViewLayouts::SmileSetup), {{TViewMode::SmileDesign, TViewMode::View3D}});
    xVisualObject::SetSmileDesignVisibility(true);
    // Must come before Prepare, which reads the texture coordinates off the part's own mesh.
    m_behind.GetMesh()->GetPointData()->SetTCoords(cut.mouth->GetPointData()->GetTCoords());
    Prepare(m_face, picture, TRenderingLayer::SmileDesign);
    Prepare(m_behind, picture, TRenderingLayer::Scene);
    Prepare(m_before, picture, TRenderingLayer::SmileDesign);
    m_before.SetVisibility(false, false);
    // A mapper keeps what lies on the side its plane's normal points to. MoveLine sets the normal
    // against `m_right`, so the mouth of the picture is cut away on the `m_right` side of the
    // line.
    m_before.GetActor()->GetMapper()->AddClippingPlane(m_plane);
    m_line.SetViewMode(TViewMode::SmileDesign);
    m_line.Add(m_tube, {1, 1, 0});
    m_line.SetVisibility(false);
    // A way of zero moves nothing, but gives the plane and the tube their first position.
    MoveLine({});

    // The layout has to be applied before the view is looked for. Without a view the camera, the
    // shift of `m_behind` and the first rendering are left out.
    xViewWidget* const view = FindView();
    if (!view) return;
    const vec3d look = -plane.front;
    constexpr double Around = 0.6;  // how much of the view the mouth takes
    m_before.UpdateCameraToMeshCenter(view, look.data(), plane.up.data(), false);
    view->MoveCamera([](xCameraInterface& camera) { camera.Zoom(Around); });
    view->SetDisableCameraRotation(true);
    constexpr double Behind = 150;  // mm, behind both jaws
    vtkNew<vtkTransform> away;
    // The shift goes against `front`, which is the way the camera looks: with a front of (0, -1,
    // 0) it is (0, 150, 0).
    away->Translate((plane.front * -Behind).data());
    m_behind.AppendMatrix(away->GetMatrix(), TMatrixAppendMode::After);
    for (xMeshLabel* const part : {&m_face, &m_behind, &m_before}) part->OnViewWidgetEvent(view, TViewEvent::Repaint);
    m_line.OnViewWidgetEvent(view, TViewEvent::Repaint);
}

SmileView::~SmileView() {
    // The list holds a bare pointer, which must be gone before the object is.
    std::erase(ViewInput::Companions, this);
    for (xMeshLabel* const part : {&m_face, &m_behind, &m_before}) part->UndoRender();
    xVisualObject::SetSmileDesignVisibility(false);
}

xViewWidget* SmileView::FindView() {
    const auto* const all = dynamic_cast<const xViewLayout*>(xDocument::GetViewLayout().get());
    return all ? all->GetViewWidget(TViewMode::SmileDesign) : nullptr;
}

void SmileView::SetPreview(bool shown) {
    m_preview = shown;
    m_before.SetVisibility(shown, false);
    m_line.SetVisibility(shown);
    // Erased in both cases, so that showing twice leaves a single entry.
    std::erase(ViewInput::Companions, this);
    if (shown) ViewInput::Companions.push_back(this);
    xDocument::GetDocumentState()->SceneRefresh();
}

void SmileView::MoveLine(const vec3d& way) {
    constexpr double Half = 1000, Radius = 0.12;  // mm; longer than any view
    // Only the share along `m_right` counts: if that is (1, 0, 0), a way of (3, 4, 0) moves the
    // place by (3, 0, 0).
    m_place += m_right * dot(way, m_right);
    m_plane->SetOrigin(m_place.data());
    m_plane->SetNormal((-m_right).data());
    shapes::SetTube(m_tube, {vec3f(m_place - m_up * Half), vec3f(m_place + m_up * Half)}, false, Radius);
    m_tube->Modified();
}

bool SmileView::IsAtLine(int x, const xViewWidget& view) const {
    constexpr double Reach = 6;  // pixels before scaling
    // The height of the place stands in for that of the mouse, so the line can be grabbed anywhere
    // along its length. At a pixel ratio of 2 the mouse must be less than 12 pixels away.
    return m_preview && view.GetViewMode() == TViewMode::SmileDesign &&
           DisplayDistance(view.WorldToDisplay(m_place - m_up), view.WorldToDisplay(m_place + m_up), x,
                           static_cast<int>(view.WorldToDisplay(m_place).y)) < Reach * view.GetPixelRatio();
}

bool SmileView::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (m_drags) {
        const vec3d now = view->DisplayToWorld(x, y);
        // `exchange` stores the new point and returns the last one, so each move adds just the
        // step since then.
        MoveLine(now - std::exchange(m_at, now));
    } else if (const bool hovered = IsAtLine(x, *view); std::exchange(m_hovered, hovered) != hovered) {
        m_line.Get(0)->GetProperty()->SetColor(1, 1, hovered ? 1 : 0);
    } else {
        // Neither dragged nor changed in colour, so no refresh is needed.
        return hovered;
    }
    xDocument::GetDocumentState()->SceneRefresh(TViewMode::SmileDesign);
    return m_drags || m_hovered;
}

bool SmileView::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    m_drags = IsAtLine(x, *view);
    if (m_drags) m_at = view->DisplayToWorld(x, y);
    return m_drags;
}

bool SmileView::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    return std::exchange(m_drags, false);
}
