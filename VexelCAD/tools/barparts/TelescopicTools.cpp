#include "VexelCAD/tools/barparts/TelescopicTools.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"

xTelescopicBarMarginLineWidget::xTelescopicBarMarginLineWidget(xMeshLabel* gum) : xWidget(false), m_gum(gum) {
    SetHint(
        QObject::tr("Drag the points of the line, or clear it and draw a closed one around all implants. More lines "
                    "make more bars."));
    Add({});
    Bind(m_params.ClearMarginLine, [this] { Clear(); });
    Bind(m_params.AddMarginLine, [this] {
        if (!m_curves.back()->GetControlPoints().empty()) Add({});
        Edit(m_curves.size() - 1);
    });
    Bind(m_params.EditMarginLine, [this] { Edit((m_edited + 1) % m_curves.size()); });
}

void xTelescopicBarMarginLineWidget::Add(const std::vector<ml::vec3f>& line) {
    constexpr double Spacing = 4;  // mm
    std::vector<ml::vec3d> points;
    for (const ml::vec3f& p : line)
        if (points.empty() || distance(points.back(), ml::vec3d(p)) > Spacing) points.emplace_back(p);
    const bool closed = points.size() > 2;
    if (closed && distance(points.back(), points.front()) < Spacing / 2) points.pop_back();
    auto* const curve = m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_gum, this));
    curve->SetControlPoints(std::move(points), closed);
    curve->CurveChanged = [this, curve] {
        dispatch([this, curve] {
            if (std::ranges::count(m_curves, curve) && curve->GetClosed()) Keep();
        });
    };
    m_curves.push_back(curve);
    Edit(m_curves.size() - 1);
}

void xTelescopicBarMarginLineWidget::Edit(std::size_t curve) {
    m_edited = curve;
    for (std::size_t i = 0; i < m_curves.size(); ++i) m_parts.SetActive(m_curves[i], i == curve);
    m_params.SetEditMarginLineVisible(m_curves.size() > 1);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xTelescopicBarMarginLineWidget::Clear() {
    m_parts.Remove(m_curves[m_edited]);
    m_curves.erase(m_curves.begin() + static_cast<std::ptrdiff_t>(m_edited));
    if (m_curves.empty())
        Add({});
    else
        Edit(m_curves.size() - 1);
    dispatch([this] { Keep(); });
}

/// The design has the lines, and the history their changes.
void xTelescopicBarMarginLineWidget::Keep() {
    if (!Drawn) return;
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    Lines lines;
    for (const xCurveOnSurfaceWidget* const curve : m_curves)
        if (curve->GetClosed()) lines.push_back(curve->GetPath(true));
    Drawn(lines);
}

void xTelescopicBarMarginLineWidget::SetLines(const Lines& lines) {
    for (xCurveOnSurfaceWidget* const curve : m_curves) m_parts.Remove(curve);
    m_curves.clear();
    for (const auto& line : lines) Add(line);
    if (m_curves.empty()) Add({});
    Edit(0);
}

void xTelescopicBarParams::Show(const TTelescopicBarParams& shape) {
    SetDiameterEmit(shape.Diameter, false);
    SetAngleEmit(shape.Angle, false);
    SetTubeThicknessEmit(shape.TubeThickness, false);
    SetExtendTubeEmit(shape.ExtendTube, false);
    SetRoundnessEmit(shape.Roundness, false);
}

TTelescopicBarParams xTelescopicBarParams::Get(TTelescopicBarParams shape) const {
    shape.Diameter = Diameter.Value;
    shape.Angle = Angle.Value;
    shape.TubeThickness = TubeThickness.Value;
    shape.ExtendTube = ExtendTube.Value;
    shape.Roundness = Roundness.Value;
    return shape;
}
