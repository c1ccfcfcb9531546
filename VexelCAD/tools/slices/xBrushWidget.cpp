/*
 * Paints round strokes into a slice, limited on request to a range of CT values. A press begins
 * m_way, a list of places in slice coordinates that moving the mouse extends, and GetShape turns
 * it into an area whenever the preview is redrawn or the stroke ends. Accept hands that area to
 * the base class, while Reject forgets the stroke. The threshold switches feed both GetShape and
 * the tint that shows the range in the views. Sizes, switches and thresholds are read in the
 * constructor and written back in the destructor.
 */
#include "VexelCAD/tools/slices/xBrushWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/tools/slices/CtWindow.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

static const QString settings = "CONTOURING_BRUSH";

xBrushWidget::xBrushWidget(const xVolumeLabel* label)
    : xSliceDrawWidget(label), m_ct(xDatasetResampleWidget::GetCt()), m_tint(CtWindow::GetColor()) {
    m_parts.Add(m_tint, m_cursor);
    m_params.Add.Order = m_params.Remove.Order = 1;
    // A stored size is brought into the range of the parameter before it is used.
    m_params.BrushSize.Value = m_params.BrushSize.Clamped(
        static_cast<float>(ReadFloatSetting(settings, "brush_size", m_params.BrushSize.Value)));
    m_params.AutoFill.Value = ReadIntegerSetting(settings, "auto_fill", 0) != 0;
    m_params.ConnectedComponents.Value = ReadIntegerSetting(settings, "connected_components", 0) != 0;
    if (m_ct) {
        m_params.LowerThreshold.Value = static_cast<float>(ReadFloatSetting(settings, "lower_threshold", 400));
        m_params.UpperThreshold.Value = static_cast<float>(ReadFloatSetting(settings, "upper_threshold", 1e6));
        CtWindow::SetRange(m_ct, m_params.LowerThreshold, m_params.UpperThreshold);
        m_params.ThresholdEnabled.Value = ReadIntegerSetting(settings, "threshold_enabled", 0) != 0;
        m_params.ShowThreshold.Value = ReadIntegerSetting(settings, "show_threshold", 1) != 0;
    } else {
        // Without a CT the switch keeps its default of false and can't be turned on, so the code
        // that reads m_ct behind it isn't reached.
        m_params.ThresholdEnabled.Enable = false;
    }
    m_params.ThresholdEnabled.ChangedCallback = [this](bool, bool) { ShowThreshold(); };
    m_params.ShowThreshold.ChangedCallback = [this](bool, bool) { ShowThreshold(); };
    CtWindow::Connect(m_params, [this] { ShowThreshold(); });
    SetModeButtons(m_params);
    SetHint(QObject::tr("Paint in a slice. Shift and the wheel change the size."));
    // Brings the enabled states and the tint in line with the values just read.
    ShowThreshold();
}

xBrushWidget::~xBrushWidget() {
    WriteFloatSetting(settings, "brush_size", m_params.BrushSize.Value);
    WriteIntegerSetting(settings, "auto_fill", m_params.AutoFill.Value);
    WriteIntegerSetting(settings, "connected_components", m_params.ConnectedComponents.Value);
    // Without a CT no thresholds were read, so the stored ones are left as they are.
    if (!m_ct) return;
    CtWindow(m_ct, m_params.LowerThreshold, m_params.UpperThreshold).Keep(settings);
    WriteIntegerSetting(settings, "threshold_enabled", m_params.ThresholdEnabled.Value);
    WriteIntegerSetting(settings, "show_threshold", m_params.ShowThreshold.Value);
}

// Leaves early when the mode is off, which also keeps a null m_ct from being read.
void xBrushWidget::ShowThreshold() {
    const bool on = m_params.ThresholdEnabled.Value;
    m_params.SetShowThresholdEnable(on);
    m_params.SetLowerThresholdEnable(on);
    m_params.SetUpperThresholdEnable(on);
    m_params.SetConnectedComponentsEnable(on);
    if (!on || !m_params.ShowThreshold.Value) return m_tint.Show({}, {}, {}, 1);
    const CtWindow window(m_ct, m_params.LowerThreshold, m_params.UpperThreshold);
    const double* const bounds = m_ct->GetBounds();
    // The window is captured by value because it is a local that ends with this method.
    m_tint.Show([window](const vec3d& place) { return window.GetDepth(place) > 0; }, {bounds[0], bounds[2], bounds[4]},
                {bounds[1], bounds[3], bounds[5]}, xVolumeLibrary::GetMinSpacing(m_ct));
}

// Works in slice coordinates; plane.Out leads each place back to space, where the CT is looked up.
// The box around the way is grown by the radius, so a way from 10 to 30 with a diameter of 6 is
// sampled from 7 to 33.
PlaneShape xBrushWidget::GetShape() const {
    const double radius = m_params.BrushSize.Value / 2;
    PlaneShape shape = PlaneShape::Stroke(m_way, radius);
    if (m_params.ThresholdEnabled.Value) {
        const CtWindow window(m_ct, m_params.LowerThreshold, m_params.UpperThreshold);
        const ml::frame plane = GetSlicePlane(*m_view);
        ml::box3d box;
        for (const vec3d& p : m_way) box.add(p);
        box.grow(radius);
        shape =
            shape.Within(PlaneShape::Where([&](const vec3d& place) { return window.GetDepth(vec3d(plane.Out(place))); },
                                           box.min, box.max, xVolumeLibrary::GetMinSpacing(m_ct)));
        // Keeps the pieces that the way itself touches, and drops others that merely lie under the
        // brush.
        if (m_params.ConnectedComponents.Value) shape = shape.PiecesAt(m_way);
    }
    return shape;
}

void xBrushWidget::Redraw() {
    ShowLines(HasDrawing() ? GetShape().GetLines() : std::vector<PlaneShape::Line>(), true);
}

// A stroke of a single place is a circle. Its first point is added again at the end to close the
// drawn line.
void xBrushWidget::ShowCursor(xViewWidget* view, const vec3d& place) {
    const ml::frame plane = GetSlicePlane(*view);
    const PlaneShape brush = PlaneShape::Stroke({place}, m_params.BrushSize.Value / 2);
    SliceLines::Lines circle(1);
    for (const vec3d& p : brush.GetLines().front()) circle.front().push_back(plane.Out(p));
    circle.front().push_back(circle.front().front());
    m_cursor.Hide();
    m_cursor.Show(view, circle, xColor(1, 1, 1));
    xDocument::GetDocumentState()->SceneRefresh(view);
}

bool xBrushWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    const auto place = Find(x, y, view);
    if (place) ShowCursor(view, *place);
    if (!HasDrawing()) return false;
    // While a stroke is under way the event counts as used, even if the mouse is in another view
    // or has moved too little to add a point.
    if (!place || view != m_view || distance(*place, m_way.back()) <= 0.1) return true;
    m_way.push_back(*place);
    Redraw();
    return true;
}

// Raises a brush that is too small before the first preview: with voxels of 2 mm the diameter
// becomes at least 3 mm.
bool xBrushWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const auto place = Aim(x, y, keys, view);
    if (!place) return false;
    // Smaller than a voxel it would paint nothing.
    const auto least = static_cast<float>(1.5 * GetTarget()->GetMaxSpacing());
    if (m_params.BrushSize.Value < least) m_params.SetBrushSizeEmit(m_params.BrushSize.Clamped(least), false);
    m_way = {*place};
    Redraw();
    return true;
}

bool xBrushWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!HasDrawing()) return false;
    Accept();
    return true;
}

void xBrushWidget::Accept() {
    // The shape must be taken before Reject, which empties the way that GetShape reads.
    const PlaneShape shape = m_params.AutoFill.Value ? GetShape().WithoutHoles() : GetShape();
    Reject();
    Draw(shape);
}

void xBrushWidget::Reject() {
    m_way.clear();
    Redraw();
}

bool xBrushWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    constexpr float Fine = 0.1f, FineBelow = 2;  // mm
    const float size = m_params.BrushSize.Value;
    // At exactly 2 mm the direction decides: with a normal step of 0.5, one notch up gives 2.5 and
    // one notch down 1.9.
    const float step = size < FineBelow || (size == FineBelow && steps < 0) ? Fine : m_params.BrushSize.Step;
    m_params.SetBrushSizeEmit(size + static_cast<float>(steps) * step, true);
    return true;
}

void xBrushWidget::OnLeave(xViewWidget*) {
    m_cursor.Hide();
    xDocument::GetDocumentState()->SceneRefresh();
}
