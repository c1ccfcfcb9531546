#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"

#include <vtkMatrix4x4.h>

#include <cmath>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

xMeshAlignmentWidget::xMeshAlignmentWidget(xMeshLabel* object)
    : xMeshEditWidget(object), m_ghost(object, -1, true, RenderInView) {
    m_first->DeepCopy(object->GetTransform()->GetMatrix());
    m_ghost.SetVisibility(false, false);
    m_ghost.SetOpacity(0.7, false);
    m_marks.Add(m_shape, xColor(1, 0.54f, 0));
    m_parts.Add(m_ghost, m_marks);
    Bind(m_params.NormalAlignment, [this] { SetAlignmentMode(TAlignmentMode::NormalAlignment); });
    Bind(m_params.ViewAlignment, [this] { SetAlignmentMode(TAlignmentMode::ViewAlignment); });
    Bind(m_params.FaceCenterAlignment, [this] { SetAlignmentMode(TAlignmentMode::FaceCenterAlignment); });
    Bind(m_params.FreeAlignment, [this] { SetAlignmentMode(TAlignmentMode::FreeAlignment); });
    // These are there while the handles are.
    m_params.ReOrientateWidget.ChangedCallback = [this](bool on, bool) { m_handles->SetReOrientate(on); };
    Bind(m_params.ResetPivot, [this] { m_handles->ResetPivot(); });
    Bind(m_params.ResetRotation, [this] { m_handles->ResetRotation(); });
    Bind(m_params.ResetTransform, [this] { MoveTo(m_first, QObject::tr("Reset Alignment")); });
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { ShowArrow(); });
    vec3d center;
    object->GetCenter(center.data(), false);
    PlaceArrow(center);
    SetAlignmentMode(m_mode);
}

xMeshAlignmentWidget::~xMeshAlignmentWidget() {
    xDocument::GetUndoManager()->UnregisterLambda(this);
    m_ghost.UndoRender();
}

void xMeshAlignmentWidget::SetAlignmentMode(TAlignmentMode mode) {
    m_mode = mode;
    EndPreview();
    m_params.SetNormalAlignmentState(mode == TAlignmentMode::NormalAlignment);
    m_params.SetViewAlignmentState(mode == TAlignmentMode::ViewAlignment);
    m_params.SetFaceCenterAlignmentState(mode == TAlignmentMode::FaceCenterAlignment);
    const bool free = mode == TAlignmentMode::FreeAlignment;
    m_params.SetFreeAlignmentState(free);
    m_parts.Remove(std::exchange(m_handles, nullptr));
    if (free) {
        m_handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(m_object));
        m_handles->SetOriginTranslationOptions(7);
        m_handles->ShowAll();
    }
    m_params.SetReOrientateWidgetEmit(false, false);
    m_params.SetReOrientateWidgetVisible(free);
    m_params.SetResetPivotVisible(free);
    m_params.SetResetRotationVisible(free);
    SetHint(free ? QObject::tr("Move the object with its handles.")
                 : QObject::tr("Click the place of the object that shall touch, then the place on another one where it "
                               "belongs. Control turns it over."));
    ShowArrow();
    xDocument::GetDocumentState()->SceneRepaint();
}

SurfacePlace xMeshAlignmentWidget::Find(const xMeshLabel& object, const vec3d& place) const {
    return m_mode == TAlignmentMode::FaceCenterAlignment ? FindFlatFace(object, place) : FindPlace(object, place);
}

void xMeshAlignmentWidget::PlaceArrow(const vec3d& place) {
    m_arrow = Find(*m_object, place);
    m_object->GetInverseTransform()->TransformPoint(m_arrow.Point.data(), m_arrow.Point.data());
    m_object->GetInverseTransform()->TransformNormal(m_arrow.Normal.data(), m_arrow.Normal.data());
    ShowArrow();
}

void xMeshAlignmentWidget::ShowArrow() {
    if (!IsObjectAlive()) return;
    constexpr double length = 5, radius = 0.3;
    vec3d from = m_arrow.Point, way = m_arrow.Normal;
    m_object->GetTransform()->TransformPoint(from.data(), from.data());
    m_object->GetTransform()->TransformNormal(way.data(), way.data());
    shapes::SetTube(m_shape, {ml::vec3f(from), ml::vec3f(from + way * length)}, false, radius);
    m_shape->Modified();
    m_marks.SetVisibility(!m_hidden && !m_handles);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshAlignmentWidget::Preview(const xMeshLabel& target, const vec3d& place, bool turned, const xViewWidget& view) {
    SurfacePlace goal = Find(target, place);
    if (m_mode != TAlignmentMode::FaceCenterAlignment) goal.Point = place;
    if (m_mode == TAlignmentMode::ViewAlignment) goal.Normal = -vec3d(view.GetCamera()->GetDirectionOfProjection());
    vec3d from = m_arrow.Point, way = m_arrow.Normal;
    m_object->GetTransform()->TransformPoint(from.data(), from.data());
    m_object->GetTransform()->TransformNormal(way.data(), way.data());
    if (!turned) way = -way;  // the surfaces meet face to face
    vec3d about = cross(way, goal.Normal);
    const double angle = std::atan2(length(about), dot(way, goal.Normal)) * 180 / M_PI;
    if (length(about) < 1e-9) about = cross(way, std::abs(way.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0));
    vtkNew<vtkTransform> there;
    there->PostMultiply();
    there->SetMatrix(m_object->GetTransform()->GetMatrix());
    there->Translate((-from).data());
    there->RotateWXYZ(angle, about.data());
    there->Translate(goal.Point.data());
    m_ghost.SetMatrix(there->GetMatrix());
    if (!m_hidden) {
        m_hidden = std::make_unique<BorrowedLook>(m_object, HideObject);
        m_ghost.SetVisibility(true, false);
        ShowArrow();
        xDocument::GetDocumentState()->SceneRepaint();
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshAlignmentWidget::EndPreview() {
    if (!m_hidden) return;
    m_hidden.reset();
    m_ghost.SetVisibility(false, false);
    ShowArrow();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshAlignmentWidget::MoveTo(vtkMatrix4x4* matrix, const QString& step) {
    if (!IsObjectAlive()) return;
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object), step);
    m_object->SetMatrix(matrix);
    ShowArrow();
}

bool xMeshAlignmentWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!view->IsViewMode3D()) return false;
    vec3d place;
    if (m_dragging) {
        if (view->Pick(x, y, {m_object->GetActor()}, place)) PlaceArrow(place);
        return true;
    }
    std::vector<vtkActor*> actors;
    if (!m_hidden) actors.push_back(m_object->GetActor());  // it may lie before the others
    std::vector<xMeshLabel*> others;
    for (const auto& object : m_document->GetVisualObjects())
        if (xMeshLabel* const mesh = m_document->GetMeshLabelById(object->GetId());
            mesh && mesh != m_object && mesh->GetVisibility())
            others.push_back(mesh), actors.push_back(mesh->GetActor());
    const vtkActor* const hit = others.empty() ? nullptr : view->Pick(x, y, actors, place);
    const auto target = std::ranges::find_if(others, [&](const xMeshLabel* one) { return one->GetActor() == hit; });
    if (!hit || target == others.end())
        EndPreview();
    else
        Preview(**target, place, keys == TModifierKeys::Control, *view);
    return false;
}

bool xMeshAlignmentWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseLeftBeginDrag(x, y, keys, view);
    if (m_hidden) {
        vtkNew<vtkMatrix4x4> there;
        there->DeepCopy(m_ghost.GetTransform()->GetMatrix());
        EndPreview();
        MoveTo(there, GetLabel());
        return true;
    }
    vec3d place;
    if (!view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place)) return false;
    PlaceArrow(place);
    return m_dragging = true;
}

bool xMeshAlignmentWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseLeftEndDrag(x, y, keys, view);
    return std::exchange(m_dragging, false);
}

void xMeshAlignmentWidget::OnLeave(xViewWidget* view) {
    EndPreview();
    m_parts.OnLeave(view);
}
