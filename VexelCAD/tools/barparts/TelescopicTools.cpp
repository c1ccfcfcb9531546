/*
 * Lets the user draw closed margin lines on the gum and hands them on through Drawn, with one tool
 * for telescopic bars and one for split bars; it also carries shape values between a panel and the
 * bar's parameters. The base class owns the lines and the index of the edited one. Add and Edit
 * end in OnLines, where each tool brings its panel up to date. A changed curve reports back
 * through dispatch, and Keep collects the closed lines, at once or when the user applies the
 * changes.
 */
#include "VexelCAD/tools/barparts/TelescopicTools.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"

MarginLinesTool::MarginLinesTool(xMeshLabel* gum, const QString& hint) : xWidget(false), m_gum(gum) {
    SetHint(hint);
}

void MarginLinesTool::Add(const std::vector<ml::vec3f>& line) {
    constexpr double Spacing = 4;  // mm
    std::vector<ml::vec3d> points;
    // Thins the line to control points more than 4 mm apart: points every 1 mm from 0 to 10 on a
    // straight line leave 0, 5 and 10. Three or more make a closed curve, whose last point goes if
    // it lies within 2 mm of the first.
    for (const ml::vec3f& p : line)
        if (points.empty() || distance(points.back(), ml::vec3d(p)) > Spacing) points.emplace_back(p);
    const bool closed = points.size() > 2;
    if (closed && distance(points.back(), points.front()) < Spacing / 2) points.pop_back();
    auto* const curve = m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_gum, this));
    curve->SetControlPoints(std::move(points), closed);
    curve->CurveChanged = [this, curve] {
        dispatch([this, curve] {
            // The line may have been removed before dispatch gets here, and indexes shift, so it
            // is looked up by its curve.
            const auto own = std::ranges::find(m_lines, curve, &Line::curve);
            if (own == m_lines.end()) return;
            // The points as given no longer match the curve; from now on Keep reads the curve
            // itself.
            own->given.clear();
            if (curve->GetClosed() && KeepsAtOnce()) Keep();
            OnLines();
        });
    };
    m_lines.push_back({curve, line});
    Edit(m_lines.size() - 1);
}

void MarginLinesTool::Edit(std::optional<std::size_t> line) {
    m_edited = line;
    for (std::size_t i = 0; i < m_lines.size(); ++i) m_parts.SetActive(m_lines[i].curve, i == line);
    OnLines();
    xDocument::GetDocumentState()->SceneRepaint();
}

std::optional<std::size_t> MarginLinesTool::FindUnder(int x, int y, xViewWidget* view) const {
    const auto isUnder = [&](const Line& line) { return line.curve->FindControlPoint(x, y, view) >= 0; };
    const auto found = std::ranges::find_if(m_lines, isUnder);
    return found == m_lines.end() ? std::nullopt : std::optional<std::size_t>(found - m_lines.begin());
}

void MarginLinesTool::Remove(std::size_t line) {
    m_parts.Remove(m_lines.at(line).curve);
    m_lines.erase(m_lines.begin() + static_cast<std::ptrdiff_t>(line));
    // The old index would now mean another line or none; the callers choose the next one with
    // Edit.
    m_edited.reset();
    dispatch([this] { Keep(); });
}

/// The design has the lines, and the history their changes.
void MarginLinesTool::Keep() {
    if (!Drawn) return;
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    Lines lines;
    // Open lines are left out, so positions in the result can differ from those in m_lines.
    // Untouched lines go back with their given points, not with the thinned curve.
    for (const Line& line : m_lines)
        if (line.curve->GetClosed()) lines.push_back(line.given.empty() ? line.curve->GetPath(true) : line.given);
    Drawn(lines);
}

void MarginLinesTool::SetLines(const Lines& lines) {
    // Takes the curves out directly and not by Remove, which would send the lines back through
    // Keep.
    for (const Line& line : m_lines) m_parts.Remove(line.curve);
    m_lines.clear();
    for (const auto& line : lines) Add(line);
    Edit(lines.empty() ? std::nullopt : First());
}

xTelescopicBarMarginLineWidget::xTelescopicBarMarginLineWidget(xMeshLabel* gum)
    : MarginLinesTool(
          gum,
          QObject::tr("Drag the points of the line, or clear it and draw a closed one around all implants. More lines "
                      "make more bars.")) {
    // Not in the base constructor, where OnLines, which Add reaches, is still pure virtual.
    Add({});
    // Remove leaves no edited line, so Edit must follow at once. When the last line goes, Edit
    // leads to OnLines, which adds an empty one.
    Bind(m_params.ClearMarginLine,
         [this] { Remove(*m_edited), Edit(Count() ? std::optional(Count() - 1) : std::nullopt); });
    Bind(m_params.AddMarginLine, [this] { IsEmpty(Count() - 1) ? Edit(Count() - 1) : Add({}); });
    // Wraps around: with 3 lines, index 2 leads to 0.
    Bind(m_params.EditMarginLine, [this] { Edit((*m_edited + 1) % Count()); });
}

void xTelescopicBarMarginLineWidget::OnLines() {
    if (Count() == 0) return Add({});
    m_params.SetEditMarginLineVisible(Count() > 1);
}

xSplitBarMarginLineWidget::xSplitBarMarginLineWidget(xMeshLabel* gum)
    : MarginLinesTool(gum, QObject::tr("Each closed margin line makes a bar of its own.")) {
    // m_adds must be set first, because Add already reaches OnLines, which reads it.
    Bind(m_params.AddMarginLine, [this] { m_adds = true, Add({}); });
    Bind(m_params.ApplyAddingMarginLine, [this] { End(); });
    Bind(m_params.RejectAddingMarginLine, [this] { Remove(Count() - 1), End(); });
    Bind(m_params.EditMarginLine, [this] { Edit(Selected()); });
    Bind(m_params.EndEditingMarginLine, [this] { End(); });
    Bind(m_params.ApplyChanges, [this] { Keep(); });
    Bind(m_params.DiscardChanges, [this] {
        if (Discarded) Discarded();
    });
    const auto remove = [this](std::optional<std::size_t> line) {
        if (line) Remove(*line), End();
    };
    Bind(m_params.RemoveLastMarginLine, [=, this] { remove(Count() ? std::optional(Count() - 1) : std::nullopt); });
    Bind(m_params.RemoveSelectedMarginLine, [=, this] { remove(Selected()); });
    Bind(m_params.RemoveAllMarginLines, [=, this] {
        while (Count()) remove(Count() - 1);
    });
}

void xSplitBarMarginLineWidget::EditOnly() {
    m_editsOnly = true;
    SetHint(QObject::tr("Drag the points of the margin lines. The bars follow when you apply the changes."));
}

bool xSplitBarMarginLineWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    // The line does not change during a drag: passing over a point of another line would otherwise
    // take the mouse from the dragged one.
    const auto under = m_editsOnly && !m_drags ? FindUnder(x, y, view) : std::nullopt;
    if (under && under != m_edited) Edit(under);
    return MarginLinesTool::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xSplitBarMarginLineWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_drags = true;
    return MarginLinesTool::OnMouseLeftBeginDrag(x, y, keys, view);
}

bool xSplitBarMarginLineWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_drags = false;
    return MarginLinesTool::OnMouseLeftEndDrag(x, y, keys, view);
}

std::optional<std::size_t> xSplitBarMarginLineWidget::Selected() const {
    const int row = m_params.MarginLines.Selected;
    return row >= 0 && static_cast<std::size_t>(row) < Count() ? std::optional<std::size_t>(row) : std::nullopt;
}

void xSplitBarMarginLineWidget::End() {
    m_adds = false;
    Edit({});
}

void xSplitBarMarginLineWidget::OnLines() {
    m_params.SetApplyChangesVisible(m_editsOnly);
    m_params.SetDiscardChangesVisible(m_editsOnly);
    m_params.SetMarginLinesVisible(!m_editsOnly);
    // Three states: editing only, working on one line, or choosing in the list. The buttons shown
    // below belong to just one of them.
    const bool works = m_edited.has_value() && !m_editsOnly, chooses = !works && !m_editsOnly, some = Count() > 0;
    const int selected = works ? static_cast<int>(*m_edited) : m_params.MarginLines.Selected;
    std::vector<int> rows;
    std::vector<QString> names;
    for (std::size_t i = 0; i < Count(); ++i) {
        rows.push_back(static_cast<int>(i));
        names.push_back(QObject::tr("Margin Line %1").arg(i + 1));
    }
    m_params.SetMarginLinesItems(rows, names);
    // Keeps the choice in range after a removal: row 3 with 3 lines left becomes 2, and no lines
    // give -1.
    m_params.MarginLines.Selected = some ? std::clamp(selected, 0, static_cast<int>(Count()) - 1) : -1;
    m_params.MarginLines.Enable = !works;
    m_params.NotifyMarginLinesAllChanged();
    m_params.SetApplyAddingMarginLineVisible(works && m_adds);
    m_params.SetRejectAddingMarginLineVisible(works && m_adds);
    m_params.SetEndEditingMarginLineVisible(works && !m_adds);
    if (works) {
        // An open line cannot be finished here, since Keep would leave it out.
        m_params.SetApplyAddingMarginLineEnable(IsClosed(*m_edited));
        m_params.SetEndEditingMarginLineEnable(IsClosed(*m_edited));
    }
    m_params.SetAddMarginLineVisible(chooses);
    m_params.SetEditMarginLineVisible(chooses);
    m_params.SetRemoveLastMarginLineVisible(chooses);
    m_params.SetRemoveSelectedMarginLineVisible(chooses);
    m_params.SetRemoveAllMarginLinesVisible(chooses);
    m_params.SetEditMarginLineEnable(some);
    m_params.SetRemoveLastMarginLineEnable(some);
    m_params.SetRemoveSelectedMarginLineEnable(some);
    m_params.SetRemoveAllMarginLinesEnable(some);
}

void xTelescopicBarParams::Show(const TTelescopicBarParams& shape) {
    SetDiameterEmit(shape.Diameter, false);
    SetAngleEmit(shape.Angle, false);
    SetTubeThicknessEmit(shape.TubeThickness, false);
    SetExtendTubeEmit(shape.ExtendTube, false);
    SetRoundnessEmit(shape.Roundness, false);
}

// Only these five values are replaced; the rest of the shape passed in comes back as it was, so
// pass the bar's present parameters.
TTelescopicBarParams xTelescopicBarParams::Get(TTelescopicBarParams shape) const {
    shape.Diameter = Diameter.Value;
    shape.Angle = Angle.Value;
    shape.TubeThickness = TubeThickness.Value;
    shape.ExtendTube = ExtendTube.Value;
    shape.Roundness = Roundness.Value;
    return shape;
}
