/*
 * Deforms the outline of a volume in a slice by pulling at one place. Hovering and pressing both
 * go through Grab, which finds the outlines, picks the nearest point and gives each point of that
 * line a share of the mouse's way. While the line is held, only m_to changes, and GetPulled
 * applies the shares for the preview and for Accept. The outlines are kept until the slice or the
 * voxels change.
 */
#include "VexelCAD/tools/slices/xEditWidget.h"

#include <vtkImageData.h>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

static const QString settings = "CONTOURING_EDIT";

xEditWidget::xEditWidget(const xVolumeLabel* label) : xSliceDrawWidget(label) {
    m_turnsByControl = false;
    for (const auto& [size, key] :
         {std::pair(&m_params.HandleSize, "handle_size"), {&m_params.DeformSize, "deform_size"}})
        size->Value = size->Clamped(static_cast<float>(ReadFloatSetting(settings, key, size->Value)));
    SetHint(QObject::tr("Pull at the outline in a slice. Shift or Control and the wheel change how much goes along."));
}

xEditWidget::~xEditWidget() {
    WriteFloatSetting(settings, "handle_size", m_params.HandleSize.Value);
    WriteFloatSetting(settings, "deform_size", m_params.DeformSize.Value);
}

void xEditWidget::FindOutlines() {
    const xVolumeLabel* const label = GetTarget();
    if (!label) return m_outlines.clear();
    const ml::frame plane = GetSlicePlane(*m_view);
    // The height of the slice and its view make one number: height 12.5 in mode 2 gives 2012.5.
    // The modification time changes with the voxels, so an edit makes the outlines be sought anew.
    const std::pair now(dot(plane.origin, plane.z) + 1000 * static_cast<int>(m_view->GetViewMode()),
                        label->GetVolume()->GetMTime());
    if (std::exchange(m_known, now) == now) return;
    double bounds[6];
    label->GetTransformedBounds(bounds);
    const ml::box3d box = GetBoxAlong(plane, {bounds[0], bounds[2], bounds[4]}, {bounds[1], bounds[3], bounds[5]});
    const double inside = label->GetFlipIntensities() ? -1 : 1;
    m_outlines = PlaneShape::Where(
                     [&](const vec3d& at) { return inside * label->GetValue(vec3d(plane.Out(at))).value_or(-inside); },
                     box.min, box.max, label->GetMinSpacing())
                     .GetLines();
}

// Needs m_view, so both callers run Aim first. A mere hover also fills m_shares, which Redraw uses
// to show what would go along.
bool xEditWidget::Grab(const vec3d& place) {
    FindOutlines();
    double nearest = 1e300;
    std::size_t held = 0;
    for (std::size_t line = 0; line < m_outlines.size(); ++line)
        for (std::size_t i = 0; i < m_outlines[line].size(); ++i)
            if (const double away = distance(m_outlines[line][i], place); away < nearest) {
                nearest = away;
                m_line = line;
                held = i;
            }
    if (m_outlines.empty() || !IsNear(m_outlines[m_line][held], place)) return false;

    const PlaneShape::Line& line = m_outlines[m_line];
    const std::size_t count = line.size();
    std::vector<double> way(count, 1e300);  // along the line, on the shorter side
    double whole = 0;
    // Goes once round the closed line in each direction and keeps the shorter way to each point.
    // Either round ends with the full length.
    for (const bool forwards : {true, false}) {
        double gone = 0;
        for (std::size_t i = 0; i < count; ++i) {
            const std::size_t at = (forwards ? held + i : held + count - i) % count;
            way[at] = std::min(way[at], gone);
            gone += distance(line[at], line[(forwards ? at + 1 : at + count - 1) % count]);
        }
        whole = gone;
    }
    constexpr double Longest = 100;  // mm
    const double unit = std::min(whole, Longest) / 4;
    // For a line of 80 mm the unit is 20, so sizes 0.01 and 0.1 give a handle of 0.2 mm and a
    // reach of 2.2 mm. The limit of 0.45 keeps the reach short of the far side, half way round.
    const double handle = m_params.HandleSize.Value * unit,
                 reach = std::min(0.45 * whole, handle + m_params.DeformSize.Value * unit);
    m_shares.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        // Within the handle the share is 1 and beyond the reach 0, with a smooth fall between. In
        // the example above, a point at 1.2 mm has half the way left and gets 0.25 * 2 = 0.5.
        const double left = std::clamp((reach - way[i]) / std::max(reach - handle, 1e-6), 0., 1.);
        m_shares[i] = left * left * (3 - 2 * left);
    }
    m_from = m_to = place;
    return true;
}

PlaneShape::Line xEditWidget::GetPulled() const {
    PlaneShape::Line line = m_outlines[m_line];
    for (std::size_t i = 0; i < line.size(); ++i) line[i] += (m_to - m_from) * m_shares[i];
    return line;
}

void xEditWidget::Redraw() {
    if (m_held) return ShowLines({GetPulled()}, true);
    // Only what would go along.
    PlaneShape::Line part;
    if (m_near) {
        const PlaneShape::Line& line = m_outlines[m_line];
        // Starts at a point that stays, so that the moving part isn't split where the indices
        // wrap: of ten points, 8, 9, 0 and 1 come out in one run.
        const std::size_t count = line.size(), still = std::ranges::find(m_shares, 0.) - m_shares.begin();
        for (std::size_t i = 0; i < count; ++i)
            if (const std::size_t at = (still + i) % count; m_shares[at] > 0) part.push_back(line[at]);
    }
    ShowLines({part}, false);
}

bool xEditWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const auto place = Aim(x, y, keys, view);
    m_held = m_near = place && Grab(*place);
    if (m_held) Redraw();
    return m_held;
}

bool xEditWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_held) {
        const auto place = Aim(x, y, keys, view);
        const bool near = place && Grab(*place);
        // Redraws once more after the mouse has left the outline, to take the highlight away.
        if (std::exchange(m_near, near) || near) Redraw();
        return near;
    }
    // Off the slice or in another view, the last good place stays.
    if (const auto place = view == m_view ? Find(x, y, view) : std::nullopt) m_to = *place;
    Redraw();
    return true;
}

bool xEditWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!m_held) return false;
    Accept();
    return true;
}

void xEditWidget::Accept() {
    // All outlines are copied, since the edit replaces the slice's shape as a whole and the lines
    // that weren't touched must stay in it.
    std::vector<PlaneShape::Line> outlines = m_outlines;
    outlines[m_line] = GetPulled();
    PlaneShape::Line moved;
    for (std::size_t i = 0; i < m_shares.size(); ++i)
        if (m_shares[i] > 0) {
            // Both the old and the new place are listed, because the change covers the ground
            // between them.
            moved.push_back(m_outlines[m_line][i]);
            moved.push_back(outlines[m_line][i]);
        }
    const bool pulled = m_from != m_to;
    Reject();
    if (pulled) Draw(SliceEdit::Replace, PlaneShape(outlines), moved);
}

void xEditWidget::Reject() {
    m_held = m_near = false;
    Redraw();
}

// The shares aren't worked out here, so a new size takes effect with the next Grab.
bool xEditWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    const auto turned = [&](const params::Number<float>& size) {
        return size.Value + static_cast<float>(steps) * size.Step;
    };
    if (keys == TModifierKeys::Shift) m_params.SetHandleSizeEmit(turned(m_params.HandleSize), true);
    if (keys == TModifierKeys::Control) m_params.SetDeformSizeEmit(turned(m_params.DeformSize), true);
    return keys == TModifierKeys::Shift || keys == TModifierKeys::Control;
}
