#include "VexelCAD/tools/barparts/TelescopicTools.h"

#include "VexelCAD/document/observers/xUndoManager.h"

xTelescopicBarMarginLineWidget::xTelescopicBarMarginLineWidget(xMeshLabel* gum) : xWidget(false), m_curve(gum, this) {
    m_parts.Add(m_curve);
    SetHint(QObject::tr("Drag the points of the line, or clear it and draw a closed one around all implants."));
    m_curve.CurveChanged = [this] {
        dispatch([this] {
            if (m_curve.GetClosed()) Keep();
        });
    };
    Bind(m_params.ClearMarginLine, [this] {
        m_curve.SetControlPoints({}, false);
        dispatch([this] { Keep(); });
    });
}

/// The design has the line, and the history its changes.
void xTelescopicBarMarginLineWidget::Keep() {
    if (!Drawn) return;
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    Drawn(m_curve.GetPath(true));
}

void xTelescopicBarMarginLineWidget::SetLine(const std::vector<ml::vec3f>& line) {
    constexpr double Spacing = 4;  // mm
    std::vector<ml::vec3d> points;
    for (const ml::vec3f& p : line)
        if (points.empty() || distance(points.back(), ml::vec3d(p)) > Spacing) points.emplace_back(p);
    const bool closed = points.size() > 2;
    if (closed && distance(points.back(), points.front()) < Spacing / 2) points.pop_back();
    const auto changed = std::exchange(m_curve.CurveChanged, {});  // that is for the user's changes
    m_curve.SetControlPoints(std::move(points), closed);
    m_curve.CurveChanged = changed;
}

void xTelescopicBarParams::Show(const TTelescopicBarParams& shape) {
    SetDiameterEmit(shape.Diameter, false);
    SetAngleEmit(shape.Angle, false);
    SetTubeThicknessEmit(shape.TubeThickness, false);
    SetRoundnessEmit(shape.Roundness, false);
}

TTelescopicBarParams xTelescopicBarParams::Get(TTelescopicBarParams shape) const {
    shape.Diameter = Diameter.Value;
    shape.Angle = Angle.Value;
    shape.TubeThickness = TubeThickness.Value;
    shape.Roundness = Roundness.Value;
    return shape;
}
