/*
 * Draws closed curves as tubes and lets clicks switch them between selected and not. One index
 * ties a curve to its flag, its tube and its actor, so the order given to the constructor must
 * stay. Mouse events ask the picker for an index, change a flag or the hovered index, repaint the
 * actors concerned and refresh the scene. Selecting from code changes flags and colours only; what
 * the user does also calls SelectionChanged and refreshes.
 */
#include "VexelCAD/tools/repair/xCurveSelectionWidget.h"

#include <vtkProperty.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"

namespace {
const xColor selectedColor(0, 1, 0), otherColor(1, 0, 0), hoverColor(1, 1, 0);
constexpr double tubeRadius = 0.15;
}  // namespace

xCurveSelectionWidget::xCurveSelectionWidget(const xMeshLabel* surface, std::vector<CurvePicker::Curve> curves,
                                             const QString& label, bool singleSelection)
    : xWidget(false), m_surface(surface), m_label(label), m_single(singleSelection), m_selected(curves.size()) {
    for (const CurvePicker::Curve& curve : curves) {
        const auto tube = m_tubes.emplace_back(vtkSmartPointer<vtkPolyData>::New());
        shapes::SetTube(tube, curve, true, tubeRadius);
        m_actors.Add(tube, otherColor);
    }
    m_picker.SetCurves(curves, true);
    // "All" contradicts a single choice, and without curves there is nothing to choose.
    const bool many = !singleSelection && !curves.empty();
    m_params.SetSelectAllEnable(many);
    m_params.SetSelectNoneEnable(many);
    m_params.SetExitVisible(false);
    m_params.SelectAll.InvokeCallback = [this] { SelectByUser(true); };
    m_params.SelectNone.InvokeCallback = [this] { SelectByUser(false); };
}

void xCurveSelectionWidget::Select(bool selected) {
    for (std::size_t i = 0; i < m_selected.size(); ++i) Select(static_cast<int>(i), selected);
}

// An index out of range is ignored, so a caller may pass -1 for "no curve".
void xCurveSelectionWidget::Select(int curve, bool selected) {
    if (curve < 0 || curve >= static_cast<int>(m_selected.size())) return;
    m_selected[curve] = selected;
    Paint(curve);
}

bool xCurveSelectionWidget::IsAnySelected() const {
    return std::ranges::find(m_selected, true) != m_selected.end();
}

void xCurveSelectionWidget::SelectByUser(bool selected) {
    Select(selected);
    if (SelectionChanged) SelectionChanged();
    xDocument::GetDocumentState()->SceneRefresh();
}

// Only the drawn tube changes: picking still goes by the curve given to the constructor. The index
// isn't checked, and the scene isn't refreshed here.
void xCurveSelectionWidget::ShowCourse(int curve, const CurvePicker::Curve& course) {
    shapes::SetTube(m_tubes[curve], course, true, tubeRadius);
}

void xCurveSelectionWidget::Paint(int curve) const {
    // Hovering wins over the selection, so a hovered curve doesn't show whether it is selected.
    const xColor& color = curve == m_hovered ? hoverColor : m_selected[curve] ? selectedColor : otherColor;
    m_actors.Get(curve)->GetProperty()->SetColor(color.red, color.green, color.blue);
}

void xCurveSelectionWidget::Hover(int curve) {
    // The new index has to be stored before painting, because Paint compares with m_hovered. Going
    // from curve 2 to 5, Paint(2) finds 5 hovered and gives back green or red, then Paint(5) gives
    // yellow.
    const int before = std::exchange(m_hovered, curve);
    if (before == curve) return;
    if (before >= 0) Paint(before);
    if (curve >= 0) Paint(curve);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xCurveSelectionWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    Hover(m_picker.Pick(x, y, view, m_surface).curve);
    return m_hovered >= 0;
}

bool xCurveSelectionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    const int picked = m_picker.Pick(x, y, view, m_surface).curve;  // a pen comes without moving first
    if (picked < 0) return false;
    // Read before the single mode clears all flags; afterwards a click on the selected curve would
    // select it again instead of switching it off.
    const bool selected = !m_selected[picked];
    if (m_single) Select(false);
    m_hovered = -1;  // shows at once what the click did
    Select(picked, selected);
    if (SelectionChanged) SelectionChanged();
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}
