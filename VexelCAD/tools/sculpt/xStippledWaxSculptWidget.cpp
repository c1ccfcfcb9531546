/*
 * Gives a painted area a relief in two phases, marked by which of m_area and m_pattern is set.
 * MakeArea opens the painting phase; Define cuts the painted patch out, lays a WaxPattern on it
 * and drops the area. While the pattern lies, mouse and wheel change its place, turn and size, and
 * ShowPattern renews the preview. ApplyPattern works the relief into the mesh and starts with a
 * fresh area, while Reject goes back to the painted marks.
 */
#include "VexelCAD/tools/sculpt/xStippledWaxSculptWidget.h"

#include <vtkTexture.h>
#include <vtkTransform.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

xStippledWaxSculptWidget::xStippledWaxSculptWidget(xMeshLabel* object) : xMeshEditWidget(object) {
    m_parts.Add(m_actors);
    m_actors.Add(m_shape, xColor(1, 1, 1))->SetUserTransform(object->GetTransform());
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    std::vector<int> items;
    for (std::size_t i = 0; i < WaxPattern::GetNames().size(); ++i) items.push_back(static_cast<int>(i));
    m_params.SetWaxPatternItems(std::move(items), WaxPattern::GetNames());
    // The control holds the full size and the area gets half of it: 10 becomes 5. While a pattern
    // lies there is no area to tell.
    m_params.ToolSize.ChangedCallback = [this](float size, float) {
        if (m_area) m_area->SetToolSize(size / 2);
    };
    // These three need m_area, which is why UpdateControls disables them while a pattern lies.
    m_params.ClearArea.InvokeCallback = [this] { m_area->ClearSelection(); };
    m_params.Invert.InvokeCallback = [this] { m_area->InvertSelection(); };
    m_params.SelectAll.InvokeCallback = [this] { m_area->SelectAll(); };
    Bind(m_params.DefineWaxPattern, [this] { Define(); });
    Bind(m_params.ApplyWaxPattern, [this] { ApplyPattern(); });
    Bind(m_params.RejectWaxPattern, [this] { Reject(); });
    m_params.WaxPattern.ChangedCallback = [this](int, int) { ShowPattern(); };
    m_params.WaxPatternSize.ChangedCallback =
        m_params.BoundaryProtection.ChangedCallback = [this](float, float) { ShowPattern(); };
    m_params.RestoreDefaultSettings.InvokeCallback = [this] {
        if (m_pattern) m_pattern->Reset();
        m_params.SetWaxPatternSizeEmit(1, false);
        m_params.SetBoundaryProtectionEmit(1, false);
        ShowPattern();
    };
    MakeArea({});
}

// The pattern goes first, so that ShowPattern empties the preview and UpdateControls offers
// painting again. Reject hands the old marks back; after applying, the list is empty, because
// subdividing can add vertices and the marks count one per old vertex.
void xStippledWaxSculptWidget::MakeArea(std::vector<float> scalars) {
    m_pattern.reset();
    m_parts.Remove(m_area);
    m_area = m_parts.Own(std::make_unique<xAreaSelectionWidget>(m_object, this, TAreaSelectionMode::Brush));
    m_area->SetToolSize(m_params.ToolSize.Value / 2);
    m_area->SetScalars(std::move(scalars));
    ShowPattern();
    UpdateControls();
}

void xStippledWaxSculptWidget::UpdateControls() {
    const bool lies = m_pattern != nullptr;
    m_params.SetToolSizeEnable(!lies);
    m_params.SetClearAreaEnable(!lies);
    m_params.SetInvertEnable(!lies);
    m_params.SetSelectAllEnable(!lies);
    m_params.SetDefineWaxPatternEnable(!lies);
    m_params.SetWaxPatternVisible(lies);
    m_params.SetWaxPatternSizeVisible(lies);
    m_params.SetBoundaryProtectionVisible(lies);
    m_params.SetWaxPatternOffsetVisible(lies);
    m_params.SetRestoreDefaultSettingsVisible(lies);
    m_params.SetApplyWaxPatternVisible(lies);
    m_params.SetRejectWaxPatternVisible(lies);
    SetHint(lies ? QObject::tr("Drag the pattern. With Control it turns, and the wheel scales it.")
                 : QObject::tr("Paint the gums that get the relief. With Control the brush wipes."));
    xDocument::GetDocumentState()->SceneRepaint();
}

void xStippledWaxSculptWidget::Define() {
    if (!IsObjectAlive() || m_pattern) return;
    if (!m_area->IsSelectionValid())
        return (void)xError::ShowError(QObject::tr("No brushed area exists!"), QObject::tr("Error"));
    // Marks at or below 0 mean painted, so the patch is what lies below a cut at 0. ApplyPattern
    // reads the marks the same way.
    ml::vtk::poly::scalar_cutter cutter;
    xPolyDataPtr patch = MakePolyData();
    if (cutter.build<float>(m_object->GetMesh(), m_area->GetScalars(), 0))
        (void)patch->Adopt(cutter.take(ml::csg::classification::below, false).mesh);
    auto pattern =
        RunWithProgress(QObject::tr("Initialize Wax Pattern"),
                        [&](Job&) -> Result<std::unique_ptr<WaxPattern>> { return WaxPattern::On(std::move(patch)); },
                        {.cancelable = false});
    // A failed job and a job that yields no pattern both stop here. The area is still in place
    // then, so painting can go on.
    if (!Succeeded(pattern, GetLabel())) return;
    if (!*pattern) return (void)xError::ShowError(QObject::tr("No single brushed area exists!"), QObject::tr("Error"));
    // Taken before the area is removed, since ApplyPattern and Reject need the marks later.
    m_marked = m_area->GetScalars();
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    m_parts.Remove(std::exchange(m_area, nullptr));
    m_pattern = std::move(*pattern);
    ShowPattern();
    UpdateControls();
}

// Copies relief, size and protection from the controls on each call, so those fields follow the
// panel, whereas turn and shift live in the pattern itself. Without a pattern the shape stays
// empty. A negative selection falls back to the first relief.
void xStippledWaxSculptWidget::ShowPattern() {
    m_shape->Initialize();
    if (m_pattern) {
        m_pattern->relief = std::max(m_params.WaxPattern.Selected, 0);
        m_pattern->size = m_params.WaxPatternSize.Value;
        m_pattern->protection = m_params.BoundaryProtection.Value;
        m_shape->ShallowCopy(m_pattern->GetPreview().get());
        vtkNew<vtkTexture> texture;
        texture->SetInputData(WaxPattern::GetPicture(m_pattern->relief));
        texture->RepeatOn();
        texture->InterpolateOn();
        m_actors.Get(0)->SetTexture(texture);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xStippledWaxSculptWidget::ApplyPattern() {
    if (!m_pattern) return;
    constexpr float Edge = 0.2f;
    constexpr int Passes = 10;
    const float offset = m_params.WaxPatternOffset.Value;
    const bool done = Edit([&](xPolyData& mesh, Job& job) -> Status {
        // The area and a ring around it get triangles as fine as the relief.
        const auto around = mesh.point_point_connectivity();
        // 1 holds a vertex, 0 frees it. A painted vertex frees itself and its neighbours: with
        // marks of -1, 1 and 1 along a chain of edges, the first two become 0 and the third stays
        // 1.
        std::vector<unsigned char> held(m_marked.size(), 1);
        for (std::size_t i = 0; i < held.size(); ++i) {
            if (m_marked[i] > 0) continue;
            held[i] = 0;
            for (const int next : (*around)[static_cast<int>(i)]) held[next] = 0;
        }
        // The loop below reads held for added vertices too, so the list has to grow with the mesh.
        // The neighbours are taken before this step, while the marks still fit the vertices.
        xMeshLibrary::Subdivide(&mesh, held, m_object->GetTransform(), Edge, Passes);
        mesh.ComputeNormals(false);
        const auto points = mesh.Points();
        const auto* const normals = reinterpret_cast<const vec3f*>(mesh.GetPointNormalsPointer());
        // The new places gather in a copy, so that cancelling within the loop leaves the points
        // unwritten.
        std::vector<vec3f> raised(points.begin(), points.end());
        for (std::size_t i = 0; i < raised.size(); ++i) {
            if (job.IsCancelled()) return Cancelled();
            // The sign of the offset reaches HeightAt as a flag, and its amount scales the answer:
            // -0.3 gives 0.3 times the height asked for with true. A freed vertex that the pattern
            // doesn't cover stays where it is.
            if (!held[i] && m_pattern->Covers(points[i]))
                raised[i] += normals[i] * (std::abs(offset) * m_pattern->HeightAt(points[i], offset < 0));
        }
        std::ranges::copy(raised, points.begin());
        return {};
    });
    if (done) MakeArea({});
}

// Needs a pattern, which the callers check. The picked place is in the world and is brought into
// the object's own frame before the pattern is asked.
std::optional<WaxPattern::Flat> xStippledWaxSculptWidget::Under(int x, int y, const xViewWidget* view) const {
    vec3d place;
    if (!view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place)) return {};
    return m_pattern->FlatAt(ToOwn(place));
}

bool xStippledWaxSculptWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!IsObjectAlive()) return false;
    if (!m_pattern) return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!m_held) return false;
    const auto now = Under(x, y, view);
    // Off the surface m_held keeps the last place, so the drag goes on from there when the mouse
    // comes back.
    if (!now) return true;
    const WaxPattern::Flat from = *std::exchange(m_held, now), middle = m_pattern->GetMiddle();
    // The angle around the pattern's middle: going from (1, 0) to (0, 1) about a middle at the
    // origin turns by π/2. A step across ±π is off by a full turn, which leaves the direction the
    // same.
    const auto angle = [&](const WaxPattern::Flat& at) { return std::atan2(at[1] - middle[1], at[0] - middle[0]); };
    if (keys == TModifierKeys::Control)
        m_pattern->turn += angle(*now) - angle(from);
    else
        m_pattern->Push({(*now)[0] - from[0], (*now)[1] - from[1]});
    ShowPattern();
    return true;
}

bool xStippledWaxSculptWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!IsObjectAlive()) return false;
    if (!m_pattern) return xMeshEditWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    m_held = Under(x, y, view);
    return m_held.has_value();
}

bool xStippledWaxSculptWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (std::exchange(m_held, std::nullopt)) return true;
    return !m_pattern && xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
}

// For one step up, Shift takes a tool size of 10 to 11, or with a pattern its size from 2 to 2.1,
// while Control multiplies 2 by 1.1 to 2.2. Control without a pattern is left unhandled.
bool xStippledWaxSculptWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    const auto way = static_cast<float>(steps);
    const auto& size = m_params.WaxPatternSize;
    if (keys == TModifierKeys::Shift && !m_pattern)
        m_params.SetToolSizeEmit(m_params.ToolSize.Value + 2 * way * m_params.ToolSize.Step, true);
    else if (keys == TModifierKeys::Shift)
        m_params.SetWaxPatternSizeEmit(size.Value + 10 * way * size.Step, true);
    else if (keys == TModifierKeys::Control && m_pattern)
        m_params.SetWaxPatternSizeEmit(size.Value * (1 + 0.1f * way), true);
    else
        return false;
    return true;
}
