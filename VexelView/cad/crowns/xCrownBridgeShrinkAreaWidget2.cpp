/*
 * Edits one of two areas on a crown, `keep` or `custom`, by painting or by drawing a closed curve.
 * Begin() loads the chosen area into the brush and shows the other one in red. TakeChange()
 * compares the brush with m_before and builds a new set of areas in which the two don't overlap,
 * leaving the widget as it was.
 */
#include "VexelView/cad/crowns/xCrownBridgeShrinkAreaWidget2.h"

#include <algorithm>

xCrownBridgeShrinkAreaWidget2::xCrownBridgeShrinkAreaWidget2(xMeshLabel* crown)
    : m_crown(crown), m_brush(crown, this, TAreaSelectionMode::Brush) {
    m_parts.Add(m_brush);
    m_brush.SetToolSize(m_params.ToolSize.Value / 2);
    m_params.ToolSize.ChangedCallback = [this](float now, float) { m_brush.SetToolSize(now / 2); };
    m_params.FromView.ChangedCallback = [this](bool now, bool) {
        m_brush.SetMode(now ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    };
    // A drawn boundary is reset by removing the curve, a painted area by setting its scalars to 1.
    Bind(m_params.ResetArea, [this] { m_boundary ? m_brush.ClearSelection() : ShowAll(1); });
    Bind(m_params.SelectAll, [this] { ShowAll(-1); });
    SetHint(QObject::tr("Paint the area. With Control it is wiped."));
}

void xCrownBridgeShrinkAreaWidget2::ShowAll(float value) {
    m_brush.SetScalars(std::vector<float>(m_brush.GetScalars().size(), value));
}

void xCrownBridgeShrinkAreaWidget2::Begin(Area area, int tooth, const ShrinkAreas& painted, bool boundary) {
    m_area = area;
    m_tooth = tooth;
    m_painted = painted;
    m_boundary = boundary;
    if (boundary) {
        m_brush.SetMode(TAreaSelectionMode::Spline);
        m_params.SetToolSizeVisible(false);
        m_params.SetFromViewVisible(false);
        m_params.SetSelectAllVisible(false);
        SetHint(QObject::tr("Draw a closed curve around what is cut back. All beyond it stays."));
    } else if (!(painted.*area).empty())
        m_brush.SetScalars(painted.*area);
    // Taken after the mode and the scalars are set, so that loading an area doesn't count as a
    // change.
    m_before = m_brush.GetScalars();
    const std::vector<float>& other = area == &ShrinkAreas::keep ? painted.custom : painted.keep;
    if (!other.empty()) m_parts.Own(std::make_unique<AreaOverlay>(m_crown, xColor(0.8f, 0, 0)))->Show(other);
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);  // the title is another one
}

std::optional<ShrinkAreas> xCrownBridgeShrinkAreaWidget2::TakeChange() const {
    std::vector<float> now = m_brush.GetScalars();
    if (now == m_before) return std::nullopt;
    // The brush is negative inside the curve, but the area is what lies beyond it, so the signs
    // are turned.
    if (m_boundary)
        for (float& value : now) value = -value;
    ShrinkAreas all = m_painted;
    const bool any = std::ranges::any_of(now, [](float value) { return value < 0; });
    all.*m_area = any ? now : std::vector<float>();
    std::vector<float>& other = m_area == &ShrinkAreas::keep ? all.custom : all.keep;
    // Takes the new area out of the other one. Where now is -2, an old -0.5 becomes 2 and is
    // outside; where now is 3, it stays -0.5. Both vectors must list the same points in the same
    // order.
    for (std::size_t i = 0; any && i < other.size(); ++i) other[i] = std::max(other[i], -now[i]);
    return all;
}

bool xCrownBridgeShrinkAreaWidget2::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift) return xWidget::OnMouseWheel(steps, keys, view);
    const auto& size = m_params.ToolSize;
    m_params.SetToolSizeEmit(size.Clamped(size.Value + static_cast<float>(steps) * size.Step), true);
    return true;
}
