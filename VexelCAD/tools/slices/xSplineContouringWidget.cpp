/*
 * Lets the user lay a spline through points in a slice and draws the area it encloses into the
 * volume. A press that nothing else takes adds a point to the handles, which own the points and
 * report back when they change. Accept samples the curve into plane coordinates, empties the
 * handles and draws. The points are kept in m_last on the way, so that Duplicate can lay them into
 * the slice shown later.
 */
#include "VexelCAD/tools/slices/xSplineContouringWidget.h"

#include <vtkTransform.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

static const QString settings = "CONTOURING_SPLINE";

xSplineContouringWidget::xSplineContouringWidget(const xVolumeLabel* label) : xSliceDrawWidget(label) {
    m_turnsByControl = false;  // it takes points out
    m_parts.Add(m_handles);
    m_params.HardConstraints.Value = ReadIntegerSetting(settings, "Constraints", 0) != 0;
    m_params.Closed.Value = ReadIntegerSetting(settings, "Closed", 1) != 0;
    // One callback serves both switches, since it reads both values and ignores its arguments. It
    // is also run once below to bring the handles in line with the stored settings.
    const auto shape = [this](bool, bool) {
        m_handles.SetSpline(m_params.HardConstraints.Value ? SplineSCurve : SplineKochanek);
        m_handles.SetClosed(m_params.Closed.Value);
    };
    m_params.HardConstraints.ChangedCallback = m_params.Closed.ChangedCallback = shape;
    shape(true, true);
    m_handles.Changed = [this] { UpdateButtons(); };
    m_handles.Released = [this] { Redraw(); };
    m_params.Clear.InvokeCallback = [this] {
        // Taken before the handles are emptied, so that cleared points can be brought back with
        // Duplicate.
        m_last = m_handles.GetPoints();
        m_handles.Clear();
    };
    Bind(m_params.Apply, [this] { Accept(); });
    m_params.Duplicate.InvokeCallback = [this] { Duplicate(); };
    SetModeButtons(m_params);
    UpdateButtons();
    SetHint(
        QObject::tr("Click points around a place in a slice, then press Apply. With Control a point goes, with Alt it "
                    "is dragged onto surfaces."));
}

xSplineContouringWidget::~xSplineContouringWidget() {
    WriteIntegerSetting(settings, "Constraints", m_params.HardConstraints.Value);
    WriteIntegerSetting(settings, "Closed", m_params.Closed.Value);
}

void xSplineContouringWidget::UpdateButtons() {
    m_params.SetClearEnable(HasDrawing());
    m_params.SetApplyEnable(m_handles.GetPoints().size() > 2);
    m_params.SetDuplicateEnable(!m_last.empty());
}

void xSplineContouringWidget::Redraw() {
    if (m_view && HasDrawing()) {
        const ml::frame plane = GetSlicePlane(*m_view);
        std::vector<vec3d> points = m_handles.GetPoints();
        // Takes away the part along the normal: a point 2 above the slice moves 2 down and stays
        // where it was within the plane.
        for (vec3d& p : points) p -= plane.z * dot(p - plane.origin, plane.z);
        if (points != m_handles.GetPoints()) m_handles.SetPoints(std::move(points));
    }
    UpdateButtons();
}

void xSplineContouringWidget::Accept() {
    // A key may lead here as well as the button, and fewer than three points enclose nothing.
    if (m_handles.GetPoints().size() < 3) return;
    const ml::frame plane = GetSlicePlane(*m_view);
    constexpr int SamplesPerPoint = 20;
    PlaneShape::Line line;
    // The number of samples grows with the points, so a long curve is not coarser than a short
    // one: 5 points give 100 samples.
    for (const ml::vec3f& p : m_handles.Sample(SamplesPerPoint * static_cast<int>(m_handles.GetPoints().size())))
        line.push_back(plane.In(p));
    // Empties the handles and fills m_last, so the line has to be sampled before.
    Reject();
    Draw(PlaneShape({line}));
}

void xSplineContouringWidget::Reject() {
    m_last = m_handles.GetPoints();
    m_handles.Restart({});
    UpdateButtons();
}

void xSplineContouringWidget::Duplicate() {
    if (m_last.empty() || !m_view) return;
    // The points still lie in the slice they were drawn in. Redraw then moves them into the
    // present one.
    m_handles.Restart(m_last);
    Redraw();
}

/// Where the slice cuts the surface that is nearest there.
static vec3d OntoSurface(vec3d place, const ml::frame& slice) {
    constexpr int Steps = 4;  // a surface may cross the slice at a slant
    // Each round goes to the nearest surface point and then straight back into the slice, which
    // closes in on the line where they meet. On a flat surface at 45 degrees each round halves the
    // distance: 8 becomes 4, 2, 1 and 0.5.
    for (int step = 0; step < Steps; ++step) {
        std::optional<vec3d> nearest;
        for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
            const auto* const mesh = dynamic_cast<const xMeshLabel*>(object.get());
            vec3d found;
            if (!mesh || !mesh->GetVisibility() || mesh->FindClosestPointOnMesh(place.data(), found.data(), true) < 0)
                continue;
            // Brings the found point into the world, where its distance can be compared with those
            // from other meshes.
            mesh->GetTransform()->TransformPoint(found.data(), found.data());
            if (!nearest || distance(found, place) < distance(*nearest, place)) nearest = found;
        }
        if (!nearest) break;
        place = *nearest - slice.z * dot(*nearest - slice.origin, slice.z);
    }
    return place;
}

bool xSplineContouringWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    // Set anew on each move, so Alt can be pressed or let go in the middle of a drag.
    m_handles.Place = nullptr;
    if (keys == TModifierKeys::Alt)
        m_handles.Place = [this](int, int toX, int toY, xViewWidget*) -> std::optional<vec3d> {
            return OntoSurface(m_view->PickedWorldPoint(toX, toY), GetSlicePlane(*m_view));
        };
    return xSliceDrawWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xSplineContouringWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // The base class goes first, so that a press it uses does not add a point as well.
    if (xSliceDrawWidget::OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    if (keys != TModifierKeys::None || (HasDrawing() && view != m_view)) return false;
    // The first point may choose the view and its slice through Aim. Later ones must be found in
    // that same view, or the curve would not lie in one plane.
    if (HasDrawing() ? !Find(x, y, view) : !Aim(x, y, keys, view)) return false;
    m_handles.SetViewMode(m_view->GetViewMode());
    m_handles.Extend(m_view->PickedWorldPoint(x, y));
    xDocument::GetDocumentState()->SceneRepaint();
    return true;
}

bool xSplineContouringWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (key != Qt::Key_V || keys != TModifierKeys::Control)
        return xSliceDrawWidget::OnKeyPress(key, autoRepeat, keys, view);
    // A held key is swallowed without pasting again.
    if (!autoRepeat) Duplicate();
    return true;
}
