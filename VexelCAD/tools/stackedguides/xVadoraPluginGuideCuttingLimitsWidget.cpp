/*
 * Lets the user drag the two ends of a line while its inner points stay put, and labels the
 * outermost stretches with their lengths. SplineHandles asks Slide for the place of a dragged
 * point, calls ShowLengths on changes and Take on release. m_known is the last accepted line,
 * against which Slide and Take check the number of points.
 */
#include "VexelCAD/tools/stackedguides/xVadoraPluginGuideCuttingLimitsWidget.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

xVadoraPluginGuideCuttingLimitsWidget::xVadoraPluginGuideCuttingLimitsWidget(xMeshLabel*)
    : m_line(nullptr, false, xColor(1, 0, 0)) {
    m_line.Place = [this](int point, int x, int y, xViewWidget* view) { return Slide(point, x, y, view); };
    m_line.Changed = [this] { ShowLengths(); };
    m_line.Released = [this] { Take(); };
    m_parts.Add(m_line, m_lengths);
    SetHint(QObject::tr("Drag the ends of the line to where the guides end."));
}

void xVadoraPluginGuideCuttingLimitsWidget::SetLine(const std::vector<vec3d>& line, const vec3d& up) {
    m_known = line;
    m_up = up;
    m_line.SetPoints(line);
    ShowLengths();
}

void xVadoraPluginGuideCuttingLimitsWidget::LookThrough(const std::vector<xMeshLabel*>& bodies) {
    constexpr double Clear = 0.3;
    // Old looks go before new ones are taken, so a body in both lists isn't borrowed twice at
    // once.
    m_clear.clear();
    for (xMeshLabel* const body : bodies)
        if (body)
            m_clear.push_back(
                std::make_unique<BorrowedLook>(body, [](xVisualObject& object) { object.SetOpacity(Clear, false); }));
}

std::optional<vec3d> xVadoraPluginGuideCuttingLimitsWidget::Slide(int point, int x, int y, xViewWidget* view) const {
    constexpr double Steep = 0.2;
    const auto& points = m_line.GetPoints();
    if (points.size() != m_known.size() || (point != 0 && point + 1 != std::ssize(points))) return {};
    const vec3d from = points[point], under = view->DisplayToWorld(x, y, &from);
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    const double across = dot(look, m_up);
    // Seen nearly edge-on, within about 11.5 degrees, a small move of the mouse would throw the
    // end far away.
    if (std::abs(across) < Steep) return {};
    // Goes along the line of sight until the height along m_up is that of the old place. With look
    // (0, 0.6, -0.8) and `under` 4 mm too high, the way is -4 / -0.8 = 5, which adds (0, 3, -4).
    return under + look * (dot(from - under, m_up) / across);
}

void xVadoraPluginGuideCuttingLimitsWidget::ShowLengths() {
    constexpr std::size_t Least = 4;
    const auto& points = m_line.GetPoints();
    std::vector<ToolLabels::Label> labels;
    // With fewer than four points there aren't two inner ones to measure from.
    if (points.size() >= Least)
        for (const std::size_t from : {std::size_t(0), points.size() - 2}) {
            const double far = distance(points[from], points[from + 1]);
            labels.push_back({QString::number(far, 'f', 2) + " mm", (points[from] + points[from + 1]) / 2});
        }
    m_lengths.Show(labels);
}

/// Points that were put in or taken out don't count: the others stand where the implants are.
void xVadoraPluginGuideCuttingLimitsWidget::Take() {
    if (m_line.GetPoints().size() != m_known.size()) return SetLine(m_known, m_up);
    m_known = m_line.GetPoints();
    if (Keep) Keep(m_known);
}
