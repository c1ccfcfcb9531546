/*
 * Keeps an area of a mesh as one value per point, negative inside, and lets the user change it
 * with a curve, with a brush along the surface or along the view, or with a lasso. In Spline mode
 * mouse events go to the curve, whose changes start a job that computes the values anew. In the
 * other modes a drag keeps a copy of the values, edits them and at its end records the copy for
 * undo. Tint, borders and validity checks of a painted area are derived from these same values.
 */
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"

#include <vtkConeSource.h>
#include <vtkPoints.h>
#include <vtkProperty.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/BrushedRegion.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/cut/xProjectCurveToMesh.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/tools/base/OwnLength.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Outside of the brush's reach, and of every selection.
constexpr float Far = 1;
const xColor BrushColor(0.22f, 0.87f, 0.13f), WipeColor(1, 0, 0);
constexpr double LassoStep = 3;      ///< pixels
constexpr double OwnSurface = 0.01;  ///< mm in front of a point, where its own triangles are
/// On steep walls the roughness of a scan hides so many points here and there.
constexpr int Noise = 6;

/// For each selected piece the scalars without the others, the one with most points first.
std::vector<std::vector<float>> Pieces(const xMeshLabel& object, const std::vector<float>& scalars) {
    const auto around = object.GetMesh()->point_point_connectivity();
    std::vector<int> piece(scalars.size());
    // Neighbours are joined when both are selected or both are not, so unselected parts get
    // numbers too; they are told apart below by their count of 0.
    std::vector<std::pair<long, int>> order(ml::graph::find_connected_components(piece, [&](int i, auto&& push) {
        for (const int other : (*around)[i])
            if ((scalars[other] < 0) == (scalars[i] < 0)) push(other);
    }));
    for (std::size_t id = 0; id < order.size(); ++id) order[id].second = static_cast<int>(id);
    // Counts go down from 0 so that an ascending sort puts the largest piece first. Pieces of 9
    // and 500 points and the unselected rest sort as -500, -9, 0.
    for (std::size_t i = 0; i < scalars.size(); ++i)
        if (scalars[i] < 0) --order[piece[i]].first;
    std::ranges::sort(order);
    constexpr long Speck = 50;  // of the largest
    std::vector<std::vector<float>> pieces;
    for (const auto& [size, id] : order) {
        // Pieces below a fiftieth of the largest are dropped. Beside 500 points a piece of 10
        // stays, as 10 * 50 is not below 500, and one of 9 goes. What follows in the order is no
        // larger, so the loop can end.
        if (!size || -size * Speck < -order.front().first) break;
        std::vector<float>& own = pieces.emplace_back(scalars);
        // Unselected values stay as they are, because the border is interpolated between them and
        // the selected ones.
        for (std::size_t i = 0; i < own.size(); ++i)
            if (own[i] < 0 && piece[i] != id) own[i] = Far;
    }
    return pieces;
}

long CountSelected(const std::vector<float>& scalars) {
    return std::ranges::count_if(scalars, [](float value) { return value < 0; });
}

double Length(const std::vector<vec3f>& line) {
    double length = 0;
    // The index wraps around so that the closing edge counts; the line doesn't repeat its first
    // point.
    for (std::size_t i = 0; i < line.size(); ++i) length += ml::length(line[i] - line[(i + 1) % line.size()]);
    return length;
}

}  // namespace

// Swaps its values with the tool's, so the record holds the other state after each step and one
// function serves both undo and redo.
class xAreaSelectionWidget::Undo : public xWidgetUndo {
public:
    Undo(xAreaSelectionWidget* tool, std::vector<float> scalars) : m_tool(tool), m_scalars(std::move(scalars)) {}
    void OnUndo() override {
        std::swap(m_tool->m_scalars, m_scalars);
        m_tool->Refresh();
    }
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_scalars.size() * sizeof(float) / 1000; }

private:
    xAreaSelectionWidget* m_tool;
    std::vector<float> m_scalars;
};

/// A curve is undone by its points and an area by its values. Between them stands a record of both.
class xAreaSelectionWidget::ModeUndo : public xWidgetUndo {
public:
    ModeUndo(xAreaSelectionWidget* tool, Marked marked) : m_tool(tool), m_marked(std::move(marked)) {}
    void OnUndo() override {
        // The current state is read before SetMarked replaces it and then takes the place of the
        // stored one, ready for the opposite step.
        Marked now = m_tool->GetMarked();
        m_tool->SetMarked(std::exchange(m_marked, std::move(now)));
        if (m_tool->ModeChanged) m_tool->ModeChanged();
    }
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_marked.scalars.size() * sizeof(float) / 1000; }

private:
    xAreaSelectionWidget* m_tool;
    Marked m_marked;
};

xAreaSelectionWidget::xAreaSelectionWidget(xMeshLabel* object, xUndo* owner, TAreaSelectionMode mode)
    : xWidget(false),
      m_object(object),
      m_owner(owner),
      m_mode(mode),
      m_curve(object, owner),
      m_overlay(object),
      m_distances(object->GetMesh(), object->GetTransform()),
      m_scalars(object->GetMesh()->GetNumberOfPoints(), Far) {
    m_curve.CurveChanged = [this] { UpdateRegion(); };
    // SetBrushColor reaches the brush and the cone by their positions 0 and 2, so the order of
    // these calls matters.
    m_marks.Add(m_brush, BrushColor);
    m_marks.Add(m_lassoLine, xColor(1, 0, 0));
    m_marks.Add(m_cone, xColor(BrushColor.red, BrushColor.green, BrushColor.blue, 0.6f));
    m_marks.SetViewMode(object->GetViewMode());
    m_curve.SetVisibility(mode == TAreaSelectionMode::Spline);
}

bool xAreaSelectionWidget::IsIn(const xViewWidget& view) const {
    return view.GetViewMode() == m_object->GetViewMode();
}

void xAreaSelectionWidget::SetMode(TAreaSelectionMode mode) {
    // A stroke ends in the mode in which it began, since the end of the drag depends on the mode.
    if (mode == m_mode || m_dragging) return;
    const bool isCurve = mode == TAreaSelectionMode::Spline, wasCurve = m_mode == TAreaSelectionMode::Spline;
    Marked before = GetMarked();
    // A curve starts with an empty area. When the mode changes away from the curve, or between the
    // other tools, the values are carried over and can be edited further.
    SetMarked({mode, isCurve ? std::vector<float>(m_scalars.size(), Far) : m_scalars, {}, false});
    // Without a curve on either side the values stay the same and need no record, nor does a
    // change that starts from nothing selected.
    if ((isCurve || wasCurve) && (!before.points.empty() || CountSelected(before.scalars) > 0))
        xDocument::GetUndoManager()->PushPop(m_owner, std::make_unique<ModeUndo>(this, std::move(before)), GetLabel(),
                                             TUndoEvent::Refresh);
}

xAreaSelectionWidget::Marked xAreaSelectionWidget::GetMarked() const {
    return {m_mode, m_scalars, m_curve.GetControlPoints(), m_curve.GetClosed()};
}

void xAreaSelectionWidget::SetMarked(Marked marked) {
    // A job for the earlier curve could otherwise deliver its values after the new state is in
    // place.
    m_preview.Drop();
    m_mode = marked.mode;
    m_scalars = marked.scalars;  // they tell the curve on which side its area lies
    m_curve.SetControlPoints(std::move(marked.points), marked.closed);
    // Set once more because UpdateRegion, which the curve calls when it changes, clears them when
    // there are fewer than three points.
    m_scalars = std::move(marked.scalars);
    m_curve.SetVisibility(m_mode == TAreaSelectionMode::Spline);
    ShowBrush(nullptr);
    Refresh();
}

void xAreaSelectionWidget::ClearSelection() {
    m_curve.SetControlPoints({}, false);
    // Dropped after the points are cleared, so that neither an earlier job nor one started by that
    // change can bring an area back.
    m_preview.Drop();
    m_scalars.assign(m_scalars.size(), Far);
    Refresh();
}

void xAreaSelectionWidget::InvertSelection() {
    // In Spline mode this also decides the side for later changes, as UpdateRegion compares its
    // result with these values. A value of exactly 0 stays unselected.
    for (float& value : m_scalars) value = -value;
    Refresh();
}

void xAreaSelectionWidget::SelectAll() {
    m_scalars.assign(m_scalars.size(), -1);
    Refresh();
}

bool xAreaSelectionWidget::IsSelectionValid() const {
    // Three points are the least that enclose something, and a painted area needs at least 11 mesh
    // points.
    return m_mode == TAreaSelectionMode::Spline ? m_curve.GetControlPoints().size() > 2
                                                : CountSelected(m_scalars) > 10;  // fewer were touched by chance
}

void xAreaSelectionWidget::SetScalars(std::vector<float> scalars) {
    // Values for another number of points don't belong to this mesh and are ignored, which leaves
    // the selection as it was.
    if (scalars.size() != m_scalars.size()) return;
    m_scalars = std::move(scalars);
    Refresh();
}

std::vector<xAreaSelectionWidget::Borders> xAreaSelectionWidget::GetBorders() const {
    // A curve has one piece with one border, already in world coordinates.
    if (m_mode == TAreaSelectionMode::Spline) return {{m_curve.GetPath(true)}};
    std::vector<Borders> all;
    for (const std::vector<float>& piece : Pieces(*m_object, m_scalars)) {
        // Traces the line where the values cross zero, in the object's own coordinates.
        const auto lines =
            ml::vtk::poly::make_embedded_graph<float>(m_object->GetMesh(), piece, 0, ml::csg::classification::below);
        Borders borders;
        for (int i = 0; i < lines.paths.size(); ++i) {
            const auto path = lines.paths[i];
            // A closed path repeats its first point at the end, so a triangle has 4 entries. Open
            // or shorter paths aren't borders.
            if (path.size() < 4 || path.front() != path.back()) continue;
            std::vector<vec3f>& border = borders.emplace_back();
            // Leaves out the repeated last point, since a border is taken as closed.
            for (const auto id : path.first(path.size() - 1)) {
                vec3f& p = border.emplace_back();
                m_object->GetTransform()->TransformPoint(lines.points[id].data(), p.data());
            }
        }
        // The longest loop comes first, usually the outer border, with the holes after it.
        std::sort(borders.begin(), borders.end(), [](const auto& a, const auto& b) { return Length(a) > Length(b); });
        if (!borders.empty()) all.push_back(std::move(borders));
    }
    return all;
}

/// Finds what the curve encloses: the smaller part of the surface, until the user takes the other one. After that the
/// area stays on its side, however the curve is changed.
void xAreaSelectionWidget::UpdateRegion() {
    if (m_mode != TAreaSelectionMode::Spline) return;
    std::vector<vec3f> path = m_curve.GetPath(true);
    // Nothing is enclosed yet. The job is dropped first, or its late result would undo the
    // clearing.
    if (m_curve.GetControlPoints().size() < 3 || path.size() < 3) {
        m_preview.Drop();
        m_scalars.assign(m_scalars.size(), Far);
        m_overlay.Show(m_scalars);
        return;
    }
    vtkNew<vtkPoints> loop;
    for (const vec3f& p : path) {
        vec3f own;
        // The path is in world coordinates, the mesh in the object's own.
        m_object->GetInverseTransform()->TransformPoint(p.data(), own.data());
        loop->InsertNextPoint(own.data());
    }
    // The copy is made once and shared by later jobs. The job reads this copy and its own
    // captures, not the members that the user may be changing meanwhile.
    if (!m_copy) m_object->GetMesh((m_copy = MakePolyData()).get());
    m_preview.Ask(
        [mesh = m_copy, loop = vtkSmartPointer<vtkPoints>(loop), before = m_scalars](Job& job) {
            std::vector<float> scalars(mesh->GetNumberOfPoints(), Far);
            if (!xMeshLibrary::CurveToScalars(mesh.get(), loop, scalars, job)) return scalars;
            const bool known = CountSelected(before) > 0;
            // Counts the points on the wrong side. With an earlier area these are the points that
            // differ from it; without one they are the selected points, so the smaller part wins.
            long wrong = known ? 0 : CountSelected(scalars);
            for (std::size_t i = 0; known && i < scalars.size(); ++i) wrong += (scalars[i] < 0) != (before[i] < 0);
            // With 1000 points and no earlier area, 700 selected ones give 1400 > 1000, and the
            // signs are turned to leave 300. If the 700 are the other side of an area of 300,
            // about 1000 differ and they are turned as well.
            if (2 * wrong > static_cast<long>(scalars.size()))
                for (float& value : scalars) value = -value;
            return scalars;
        },
        [this](std::vector<float> scalars) {
            m_scalars = std::move(scalars);
            Refresh();
        });
}

void xAreaSelectionWidget::Paint(int x, int y, bool wipe, xViewWidget* view) {
    vec3d place;
    // Off the object there is no place to paint, so the brush disappears. The stroke goes on, and
    // continues from its last place when the mouse comes back.
    if (!view->Pick(x, y, {m_object->GetActor()}, place)) return ShowBrush(nullptr);
    if (m_mode == TAreaSelectionMode::FromView) ShowCone(place, view);
    ShowBrush(&place, wipe);
    // Without a drag the mouse just moves the brush mark about.
    if (!m_dragging) return;
    if (m_mode == TAreaSelectionMode::FromView) return PaintFromView(place, wipe, view);
    // A quick stroke leaves no gaps.
    const vec3d from = m_painted.value_or(place);
    // Steps are at most half a radius long until the limit of 50 is reached. For a radius of 4 and
    // a way of 10 it is 1 + 20 / 4 = 6 steps of 1.67.
    const int steps = std::min(50, 1 + static_cast<int>(2 * length(place - from) / m_radius));
    for (int step = 1; step <= steps; ++step) {
        const vec3d at = from + (place - from) * (double(step) / steps);
        const long long seed = m_object->FindClosestPoint(at.data(), true);
        // Reaches beyond the rim by Far, so that points just outside get their true distance and
        // the border can run smoothly between mesh points.
        m_distances.SelectVerticesInsideRadius(seed, m_radius + Far);
        for (std::size_t i = 0; i < m_distances.selectedIds.size(); ++i) {
            float& value = m_scalars[m_distances.selectedIds[i]];
            const float distance = m_distances.selectedDistances[i] - m_radius;
            // The smaller value adds to the area, the greater one cuts from it. With a radius of 4
            // a point 3 away has -1: painting turns 1 into -1, and wiping turns it back into 1.
            value = wipe ? std::max(value, -distance) : std::min(value, distance);
        }
    }
    m_painted = place;
    m_overlay.Show(m_scalars);
}

void xAreaSelectionWidget::SetBrushColor(bool wipe) const {
    const xColor& color = wipe ? WipeColor : BrushColor;
    // The lasso line, at position 1, keeps its own colour.
    for (const std::size_t mark : {0, 2})
        m_marks.Get(mark)->GetProperty()->SetColor(color.red, color.green, color.blue);
}

void xAreaSelectionWidget::ShowCone(const vec3d& place, const xViewWidget* view) {
    constexpr double Above = 10, Height = 4.5, Radius = 2.5;  // mm
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    // The cone points along the view at the place. Its centre is 10 mm in front and half its
    // height is 2.25, so the tip ends 7.75 mm before the surface.
    const vec3d middle = place - look * Above;
    vtkNew<vtkConeSource> cone;
    cone->SetCenter(middle.x, middle.y, middle.z);
    cone->SetDirection(look.x, look.y, look.z);
    cone->SetHeight(Height);
    cone->SetRadius(Radius);
    cone->SetResolution(24);
    cone->CappingOff();
    cone->Update();
    m_cone->ShallowCopy(cone->GetOutput());
}

void xAreaSelectionWidget::ShowBrush(const vec3d* place, bool wipe) {
    m_brush->Initialize();
    // With a place the cone is left alone, because Paint has just filled it before calling this.
    if (!place) m_cone->Initialize();
    SetBrushColor(wipe);
    if (place) {
        const long long seed = m_object->FindClosestPoint(place->data(), true);
        m_distances.SelectVerticesInsideRadius(seed, m_radius + Far);
        // Starts from empty values, not from the selection, so that the line at zero is the rim of
        // the brush itself.
        std::vector<float> values(m_scalars.size(), Far);
        for (std::size_t i = 0; i < m_distances.selectedIds.size(); ++i)
            values[m_distances.selectedIds[i]] = m_distances.selectedDistances[i] - m_radius;
        const auto ring =
            ml::vtk::poly::make_embedded_graph<float>(m_object->GetMesh(), values, 0, ml::csg::classification::below);
        if (ring.paths.size() > 0) {
            std::vector<vec3f> line;
            for (const auto id : ring.paths[0]) {
                vec3f& p = line.emplace_back();
                m_object->GetTransform()->TransformPoint(ring.points[id].data(), p.data());
            }
            shapes::SetTube(m_brush, line, false, 0.08);
        }
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xAreaSelectionWidget::TakeLasso(bool wipe, xViewWidget* view) {
    xPolyData* const mesh = m_object->GetMesh();
    const auto points = mesh->Points();
    // World units per pixel in a parallel projection, where the scale is half the height of the
    // view. A scale of 40 on 800 pixels gives 0.1.
    const double pixel = 2 * view->GetCamera()->GetParallelScale() / view->FrameSize().height();
    std::vector<float> taken(m_scalars);
    for (std::size_t i = 0; i < points.size(); ++i) {
        vec3d p(points[i]);
        m_object->GetTransform()->TransformPoint(p.data(), p.data());
        // Inside the lasso the value is negative and grows with the way to its edge: 20 pixels
        // inside at 0.1 per pixel give -2.
        const auto distance = static_cast<float>(-ml::geom::room_inside(m_lasso, view->WorldToDisplay(p)) * pixel);
        // Wiping limits the value to Far, the value of unselected points elsewhere, however deep
        // inside the lasso a point lies.
        taken[i] = wipe ? std::max(taken[i], std::min(-distance, Far)) : std::min(taken[i], distance);
    }
    TakeSeen(taken, view);
}

void xAreaSelectionWidget::PaintFromView(const vec3d& place, bool wipe, xViewWidget* view) {
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    const auto points = m_object->GetMesh()->Points();
    std::vector<float> taken(m_scalars);
    for (std::size_t i = 0; i < points.size(); ++i) {
        vec3d p(points[i]);
        m_object->GetTransform()->TransformPoint(p.data(), p.data());
        // The distance from the line of sight through the place, whatever the depth. With a radius
        // of 4 a point 3 to the side gets -1, also on the far side of the object; TakeSeen sorts
        // out the hidden ones.
        const auto distance = static_cast<float>(length(cross(p - place, look))) - m_radius;
        if (distance < Far) taken[i] = wipe ? std::max(taken[i], -distance) : std::min(taken[i], distance);
    }
    TakeSeen(taken, view);
    // Paint returns straight after this, before it would update the tint itself.
    m_overlay.Show(m_scalars);
}

void xAreaSelectionWidget::SmoothScalarsFromView() {
    const auto unit = static_cast<float>(OwnLength(*m_object, 1));
    std::vector<float> all(m_scalars.size(), Far);
    // Pieces are smoothed one by one and joined again by the smaller value. Those that Pieces
    // leaves out as specks vanish here, because the joined values start at Far.
    for (std::vector<float>& piece : Pieces(*m_object, m_scalars)) {
        if (xMeshLibrary::CutBrushedRegion(m_object->GetMesh(), piece, unit))
            xMeshLibrary::SmoothBrushedRegion(m_object->GetMesh(), piece);
        for (std::size_t i = 0; i < all.size(); ++i) all[i] = std::min(all[i], piece[i]);
    }
    m_scalars = std::move(all);
}

void xAreaSelectionWidget::TakeSeen(const std::vector<float>& taken, const xViewWidget* view) {
    xPolyData* const mesh = m_object->GetMesh();
    const auto points = mesh->Points();
    vec3d toViewer = -vec3d(view->GetCamera()->GetDirectionOfProjection());
    // Turning the one direction into the object's coordinates saves transforming the points and
    // the search tree.
    m_object->GetInverseTransform()->TransformVector(toViewer.data(), toViewer.data());
    const auto tree = mesh->polygon_tree();
    // Whole numbers rather than bool, because threads write neighbouring entries at the same time
    // and a vector of bool packs them into shared bytes.
    std::vector<int> hidden(points.size(), 0);
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            // Points whose value wouldn't change need no ray, which is the costly part.
            if (taken[i] != m_scalars[i]) hidden[i] = bool(tree->first_hit({vec3d(points[i]), toViewer}, OwnSurface));
        },
        64);
    ml::graph::enforce_unique_labels_by_min_merging(hidden, *mesh->point_point_connectivity(), Noise);
    // Hidden points keep their old value, so what was selected there before is neither extended
    // nor wiped.
    for (std::size_t i = 0; i < points.size(); ++i)
        if (!hidden[i]) m_scalars[i] = taken[i];
}

bool xAreaSelectionWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_mode == TAreaSelectionMode::Spline) return m_curve.OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!IsIn(*view)) return false;
    if (m_mode != TAreaSelectionMode::Lasso) {
        // Also called without a drag, to let the brush follow the mouse.
        Paint(x, y, keys == TModifierKeys::Control, view);
        return m_dragging;
    }
    if (!m_dragging) return false;
    // Skips tiny moves to keep the polygon small, but the drag still belongs to the lasso. There
    // is always a last point, as the press puts the first one in.
    if (std::hypot(x - m_lasso.back().x, y - m_lasso.back().y) < LassoStep) return true;
    m_lasso.emplace_back(x, y, 0);
    std::vector<vec3f> line;
    for (const vec3d& p : m_lasso) line.emplace_back(view->DisplayToWorld(p.x, p.y));
    shapes::SetTube(m_lassoLine, line, true, 0.1);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xAreaSelectionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_mode == TAreaSelectionMode::Spline) return m_curve.OnMouseLeftBeginDrag(x, y, keys, view);
    vec3d place;
    const bool on = IsIn(*view) && view->Pick(x, y, {m_object->GetActor()}, place);
    // Beside the object the mouse turns the view; a lasso with Shift may begin there.
    if (!on && (m_mode != TAreaSelectionMode::Lasso || keys != TModifierKeys::Shift)) return false;
    m_dragging = true;
    // Serves both the undo record at the end of the drag and the right button, which puts it back.
    m_before = m_scalars;
    // Otherwise the first step would paint a line from the end of the last stroke to here.
    m_painted.reset();
    m_lasso = {vec3d(x, y, 0)};
    // Paints at once, so that a click without any movement leaves a spot.
    if (m_mode != TAreaSelectionMode::Lasso) Paint(x, y, keys == TModifierKeys::Control, view);
    return true;
}

bool xAreaSelectionWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_mode == TAreaSelectionMode::Spline) return m_curve.OnMouseLeftEndDrag(x, y, keys, view);
    // False when no drag is on, also after the right button has ended it; the late release then
    // changes nothing and leaves no record.
    if (!std::exchange(m_dragging, false)) return false;
    if (m_mode == TAreaSelectionMode::Lasso) {
        // For a lasso the key held at the release decides between adding and wiping.
        TakeLasso(keys == TModifierKeys::Control, view);
        m_lassoLine->Initialize();
    }
    // What is wiped out of an area stays out.
    if (m_mode == TAreaSelectionMode::FromView && keys != TModifierKeys::Control) SmoothScalarsFromView();
    // A drag that changed nothing leaves no step to undo. The copy is moved into the record, so it
    // is compared first.
    if (m_before != m_scalars)
        xDocument::GetUndoManager()->PushPop(m_owner, std::make_unique<Undo>(this, std::move(m_before)), GetLabel(),
                                             TUndoEvent::Refresh);
    Refresh();
    return true;
}

/// Takes back the drag.
bool xAreaSelectionWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_mode == TAreaSelectionMode::Spline) return m_curve.OnMouseRightBeginDrag(x, y, keys, view);
    // Ending the drag here makes the release of the left button that follows do nothing.
    if (!std::exchange(m_dragging, false)) return false;
    m_scalars = m_before;
    m_lassoLine->Initialize();
    Refresh();
    return true;
}

bool xAreaSelectionWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Control) return false;
    // Shows at once what a click would do, before the next move of the mouse sets the same colour
    // through ShowBrush.
    SetBrushColor(true);
    xDocument::GetDocumentState()->SceneRefresh();
    return false;
}

bool xAreaSelectionWidget::OnKeyRelease(int key, bool, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Control) return false;
    SetBrushColor(false);
    xDocument::GetDocumentState()->SceneRefresh();
    return false;
}

void xAreaSelectionWidget::OnLeave(xViewWidget* view) {
    if (m_mode == TAreaSelectionMode::Spline) return m_curve.OnLeave(view);
    // No move follows outside the view, so the mark would stay behind at its last place. A lasso
    // has no such mark.
    if (m_mode != TAreaSelectionMode::Lasso) ShowBrush(nullptr);
}

void xAreaSelectionWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_overlay.OnViewWidgetEvent(view, event);
    m_marks.OnViewWidgetEvent(view, event);
    m_curve.OnViewWidgetEvent(view, event);
}

void xAreaSelectionWidget::Refresh() {
    // The tint gets the new values before the redraw is asked for, so a change of m_scalars has to
    // be followed by this call to be seen.
    m_overlay.Show(m_scalars);
    xDocument::GetDocumentState()->SceneRefresh();
}
