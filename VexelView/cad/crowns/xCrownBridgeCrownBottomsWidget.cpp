/*
 * Offers two ways of drawing on one mesh, a closed curve or a painted area, each done by a tool of
 * its own. Begin switches one of them on, loads what was drawn before and remembers that state.
 * TakeChange compares the present state with the remembered one and returns the updated drawing,
 * or nothing. So Begin has to come first, and the owner must ask for the result itself.
 */
#include "VexelView/cad/crowns/xCrownBridgeCrownBottomsWidget.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/area/AreaPlaces.h"

using ml::vec3d;
using ml::vec3f;

xCrownBridgeCrownBottomsWidget::xCrownBridgeCrownBottomsWidget(xMeshLabel* bottom)
    : m_bottom(bottom), m_curve(bottom, this), m_area(bottom, this, TAreaSelectionMode::Brush) {
    // The parameter is the width of the brush and the area tool takes half of it: 3 mm gives 1.5.
    // The callback below covers later changes only, hence the call here.
    m_area.SetToolSize(m_params.ToolSize.Value / 2);
    m_params.ToolSize.ChangedCallback = [this](float now, float) { m_area.SetToolSize(now / 2); };
    m_params.FromView.ChangedCallback = [this](bool now, bool) {
        m_area.SetMode(now ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    };
    Bind(m_params.ClearArea, [this] { m_area.ClearSelection(); });
    Bind(m_params.SelectAll, [this] { m_area.SelectAll(); });
    m_parts.Add(m_curve, m_area);
}

TWidgetParams xCrownBridgeCrownBottomsWidget::GetParams() {
    if (m_draws == Draws::Curve) return {};
    return {{QObject::tr("Define Custom Gap Area"), &m_params, false, false}};
}

bool xCrownBridgeCrownBottomsWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift || m_draws == Draws::Curve) return xWidget::OnMouseWheel(steps, keys, view);
    const auto& size = m_params.ToolSize;
    // One notch up turns 3 mm into 3.5; at the ends of the range Clamped holds the value.
    m_params.SetToolSizeEmit(size.Clamped(size.Value + static_cast<float>(steps) * size.Step), true);
    return true;
}

void xCrownBridgeCrownBottomsWidget::Begin(Draws what, int tooth, const GapDrawing& drawn,
                                           const std::vector<vec3f>& curve) {
    m_draws = what;
    m_tooth = tooth;
    m_drawn = drawn;
    m_parts.SetActive(&m_curve, what == Draws::Curve);
    m_parts.SetActive(&m_area, what == Draws::Area);
    // GetParams depends on m_draws, so this has to follow its assignment.
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    if (what == Draws::Curve) {
        SetHint(
            QObject::tr("Drag the points of the curve. Press on it for more, and on one with Control to remove it."));
        const std::vector<vec3f>& line = drawn.tightCurve.empty() ? curve : drawn.tightCurve;
        constexpr std::size_t Points = 16;  // that the user can drag
        std::vector<vec3d> points;
        // Evenly spread by index: a line of 100 points gives 0, 6, 12, 18, 25 and so on. An empty
        // line gives no points.
        for (std::size_t i = 0; i < Points && !line.empty(); ++i) points.emplace_back(line[i * line.size() / Points]);
        m_curve.SetControlPoints(points, true);
        // Read back from the tool, so that TakeChange compares like with like.
        m_points = m_curve.GetControlPoints();
        return;
    }
    SetHint(QObject::tr("Paint the area. With Control it is wiped."));
    if (!drawn.customArea.empty()) m_area.SetScalars(MarkPlaces(*m_bottom, drawn.customArea));
    // Taken after the old areas are loaded; they would otherwise count as a change.
    m_marked = m_area.GetScalars();
}

std::optional<GapDrawing> xCrownBridgeCrownBottomsWidget::TakeChange() const {
    // Starts from the whole drawing, so a new area keeps the curve drawn earlier, and the other
    // way round.
    GapDrawing now = m_drawn;
    if (m_draws == Draws::Curve) {
        // A curve that is still open is no result either.
        if (m_curve.GetControlPoints() == m_points || !m_curve.GetClosed()) return std::nullopt;
        now.tightCurve = m_curve.GetPath(true);
    } else {
        const std::vector<float>& marked = m_area.GetScalars();
        if (marked == m_marked) return std::nullopt;
        now.customArea = MarkedPlaces(*m_bottom, marked);
    }
    return now;
}
