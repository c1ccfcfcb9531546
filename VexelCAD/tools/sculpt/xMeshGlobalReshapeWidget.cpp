/*
 * Pulls the surface by one vertex, together with its surroundings and, where there is one, the
 * mirrored place. Hover finds the place and sets m_start and m_normal, from which a press takes
 * its grips. Each move asks Target where the place should be and hands the grips the difference
 * from m_previous. The release drops the grips, ends the stroke and hovers again. Take is virtual,
 * so a derived tool can put another kind of grip into the same course.
 */
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeWidget.h"

#include <vtkConeSource.h>
#include <vtkTransform.h>
#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor handleColor(1, 0.62f, 0.1f), heldColor(0.2f, 0.9f, 0.3f);
/// What follows the mouse reaches further than the brush shows.
constexpr float Reach = 1.5f;

}  // namespace

xMeshGlobalReshapeWidget::xMeshGlobalReshapeWidget(xMeshLabel* object, const QString& settings,
                                                   std::optional<float> size)
    : xReshapeWidget(object), m_remembered(settings) {
    m_parts.Add(m_actors);
    if (size) m_params.ToolSize.Value = *size;
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    m_params.ToolSize.ChangedCallback = [this](float, float) {
        // m_view is set by Hover together with m_place, so a valid place means there is a view to
        // draw in.
        if (!m_dragging && m_place) ShowBrush(m_place, Radius(), m_view);
    };
    SetHint(QObject::tr("Take hold of the surface and pull. With Shift it follows the mouse."));
    m_outline.SetColor(handleColor);
    m_outline.SetDashed(true);
    m_actors.Add(m_cone, handleColor);
    m_actors.SetVisibility(false);
}

void xMeshGlobalReshapeWidget::ShowCone(TModifierKeys keys) {
    // The place is tested first because m_view is null until the first Hover.
    const bool shown = m_place && m_view->IsViewMode3D() && keys == TModifierKeys::None;
    m_actors.SetVisibility(shown);
    if (!shown) return;
    constexpr double Height = 0.7, Width = 0.24, Gap = 1.3;
    // The centre of a VTK cone lies halfway up its axis: 1.3 + 0.7 / 2 = 1.65 from the surface. So
    // the base stands at 1.3 and the tip at 2.0.
    const vec3d middle = (m_dragging ? m_previous : m_start) + m_normal * (Gap + Height / 2);
    vtkNew<vtkConeSource> cone;
    cone->SetHeight(Height);
    cone->SetRadius(Width);
    cone->SetResolution(30);
    cone->SetDirection(m_normal.x, m_normal.y, m_normal.z);
    cone->SetCenter(middle.x, middle.y, middle.z);
    cone->Update();
    m_cone->ShallowCopy(cone->GetOutput());
}

void xMeshGlobalReshapeWidget::Hover(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_view = view;
    m_place = Find(x, y, view);
    if (!m_place) {
        m_actors.SetVisibility(false);
        return HideBrush();
    }
    xPolyData* const mesh = m_place.mesh->GetObject()->GetMesh();
    // The vertex counts, not the exact spot under the mouse, since it is the vertex that a press
    // takes hold of.
    m_start = m_place.mesh->ToWorld(mesh->Points()[m_place.vertex]);
    // Three floats for each vertex: the normal of vertex 5 starts at value 15. The wide type keeps
    // the product from overflowing an int.
    const vec3d normal(mesh->GetPointNormalsPointer() + 3 * static_cast<std::ptrdiff_t>(m_place.vertex));
    // VTK turns normals by the transposed inverse, which keeps them at right angles to the surface
    // even when the object is scaled unevenly.
    m_place.mesh->GetObject()->GetTransform()->TransformNormal(normal.data(), m_normal.data());
    m_normal = normalized(m_normal);
    ShowCone(keys);
    ShowBrush(m_place, Radius(), view);
}

vec3d xMeshGlobalReshapeWidget::Target(int x, int y, TModifierKeys keys, const xViewWidget* view) const {
    const ml::rtree::ray ray = RayAt(x, y, view);
    const vec3d direction = normalized(ray.direction), way = m_previous - ray.origin;
    // In the plane of the view, through the place where the last move ended.
    const vec3d inPlane = ray.origin + direction * dot(way, direction);
    if (keys != TModifierKeys::None || !view->IsViewMode3D()) return inPlane;
    // Where the normal comes nearest to the ray. The nearer it points at the viewer, the farther away that is: never
    // more than twice the mouse's way, and seen from its end it leads nowhere.
    constexpr double Steepest = 0.25;
    // This is the squared sine of the angle between normal and ray. At right angles it is 1; at 30
    // degrees it is 1 - 0.75 = 0.25, and below that angle the limit holds, which also prevents a
    // division by zero.
    const double across = dot(m_normal, direction), slant = std::max(Steepest, 1 - across * across);
    const vec3d offset = ray.origin - m_start;
    // Reckoned from m_start and not from m_previous, so letting go of Shift during a drag brings
    // the place back onto the normal where it was taken hold of.
    return m_start + m_normal * ((dot(offset, m_normal) - dot(offset, direction) * across) / slant);
}

std::unique_ptr<xMeshGlobalReshapeWidget::Grip> xMeshGlobalReshapeWidget::Take(Place& place) const {
    // Ties the end of the translation to the life of the grip. It refers to the mesh without
    // owning it, and asks IsAlive because the object may go during a drag.
    struct Surroundings : Grip {
        explicit Surroundings(SculptedMesh& held) : mesh(held) {}
        ~Surroundings() override {
            if (mesh.IsAlive()) mesh.GetTool().EndLocalTranslate();
        }
        void Move(const vec3d& way) override { mesh.GetTool().LocalTranslate(mesh.WayToMesh(way)); }
        SculptedMesh& mesh;
    };
    SculptedMesh& mesh = *place.mesh;
    // Refining comes before the translation begins, so that the translation starts from the final
    // triangles. Both use the wider reach: a tool size of 4 gives a radius of 2 and a reach of 3.
    mesh.Refine(place.vertex, mesh.ToMesh(place.point), Reach * Radius());
    mesh.GetTool().BeginLocalTranslate(place.vertex, Reach * Radius());
    return std::make_unique<Surroundings>(mesh);
}

bool xMeshGlobalReshapeWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_dragging) {
        Hover(x, y, keys, view);
        return false;
    }
    if (!m_place) return false;  // the object has gone
    const vec3d target = Target(x, y, keys, view);
    const auto move = [view](Place& place, Grip& grip, const vec3d& way) {
        grip.Move(way);
        place.mesh->Refresh(view);
    };
    move(m_place, *m_grip, target - m_previous);
    // The other side follows by the mirrored way, and may be absent: there may be no mirrored
    // place, or its object may not allow pulling.
    if (m_otherGrip && m_other) move(m_other, *m_otherGrip, MirroredWay(target - m_previous));
    m_previous = target;
    ShowCone(keys);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xMeshGlobalReshapeWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::None && keys != TModifierKeys::Shift) return false;
    Hover(x, y, keys, view);
    if (!m_place) return false;
    const auto take = [&](Place& place) -> std::unique_ptr<Grip> {
        if (!place || !(place.mesh->GetObject()->GetFreeformOptions() & MayPull)) return nullptr;
        Join(*place.mesh, view);
        return Take(place);
    };
    // Moved onto the vertex before mirroring, so that both sides start from matching spots.
    m_place.point = m_start;
    m_other = Mirrored(m_place);
    BeginStroke(GetLabel());
    m_grip = take(m_place);
    if (!m_grip) {
        // The place under the mouse decides: without a grip there, the stroke is closed again and
        // the other side is not tried.
        EndStroke(false);
        return false;
    }
    m_otherGrip = take(m_other);
    m_dragging = true;
    // Target reads m_previous for the depth of the view plane, so it needs a start value. Its
    // result then replaces that value, and the first move counts from the mouse: pressing beside
    // the vertex causes no jump.
    m_previous = m_start;
    m_previous = Target(x, y, keys, view);
    m_outline.SetColor(heldColor);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xMeshGlobalReshapeWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!std::exchange(m_dragging, false)) return false;
    const vec3d last = m_previous;
    // The grips go first, so that EndLocalTranslate has run by the time the stroke ends.
    m_grip.reset();
    m_otherGrip.reset();
    EndStroke();
    ShowInSlices(last, view);
    m_outline.SetColor(handleColor);
    Hover(x, y, keys, view);
    return false;
}

bool xMeshGlobalReshapeWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    const auto& size = m_params.ToolSize;
    // One step of the wheel changes the size by twice its Step, up or down with the sign.
    m_params.SetToolSizeEmit(size.Value + 2 * static_cast<float>(steps) * size.Step, true);
    return true;
}

bool xMeshGlobalReshapeWidget::OnKeyPress(int key, bool, TModifierKeys keys, xViewWidget*) {
    // Shift switches between the normal and the plane of the view, so the cone has to go or come
    // back even if the mouse rests.
    if (key != Qt::Key_Shift || !m_place) return false;
    ShowCone(keys);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xMeshGlobalReshapeWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    return OnKeyPress(key, autoRepeat, keys, view);
}

void xMeshGlobalReshapeWidget::OnLeave(xViewWidget* view) {
    // A drag goes on when the mouse leaves the view, so its cone stays.
    if (!m_dragging) m_actors.SetVisibility(false);
    xReshapeWidget::OnLeave(view);
}
