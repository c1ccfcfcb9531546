/*
 * Draws a translucent body and a closed circle for each implant, and lets the mouse set the
 * circle's diameter. A press holds the implant whose axis lies nearest and applies the place at
 * once through the move handler; each move measures again and redraws. Only the release reports
 * the result, through Placed. The tooth in m_held links these steps, with 0 for none, so 0 can't
 * serve as a tooth number.
 */
#include "VexelCAD/tools/models/xILProvisionalMarginLinesWidget.h"

#include <vtkAppendPolyData.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// From an implant's axis, in mm: what is farther away isn't meant.
constexpr double Reach = 6;

// Distance from the implant's axis, whatever the height: the part along z is taken off, which
// needs z to have length 1. With z = (0, 0, 1), a way of (3, 4, 10) leaves (3, 4, 0), so 5.
double Beside(const ml::frame& implant, const vec3d& place) {
    const vec3d way = place - implant.origin;
    return length(way - implant.z * dot(way, implant.z));
}

}  // namespace

xILProvisionalMarginLinesWidget::xILProvisionalMarginLinesWidget(xMeshLabel*) : xWidget(false) {
    m_shapes.Add(m_bodies, xColor(248 / 255.f, 163 / 255.f, 164 / 255.f, 0.5f));
    m_marks.Add(m_lines, xColor(0.22f, 0.87f, 0.13f));
    m_parts.Add(m_shapes, m_marks);
    SetHint(QObject::tr("Press beside an implant to lead its circle through that place."));
}

// Lets go of a held circle without a call of Placed, since its tooth may be absent from the new
// map, where at() would throw.
void xILProvisionalMarginLinesWidget::Show(std::map<int, Circle> circles) {
    m_circles = std::move(circles);
    m_held = 0;
    Draw();
}

void xILProvisionalMarginLinesWidget::Draw() {
    constexpr int Steps = 90;
    constexpr double Thickness = 0.1;
    vtkNew<vtkAppendPolyData> bodies;
    std::vector<xPolyDataPtr> made;
    std::vector<std::vector<vec3f>> lines;
    for (const auto& [tooth, circle] : m_circles) {
        const ml::frame& implant = circle.implant;
        xPolyData& body = *made.emplace_back(MakeMarginLineExtrusion(circle.shape));
        // The body is made in the implant's own frame, so its points are brought into the world in
        // place.
        for (vec3f& p : body.Points()) p = implant.Out(vec3d(p));
        body.PointsModified();
        bodies->AddInputData(&body);
        auto& line = lines.emplace_back();
        // Points lie 4 degrees apart and end at 356; the first isn't repeated.
        for (int i = 0; i < Steps; ++i) {
            const double angle = 2 * M_PI * i / Steps, radius = circle.shape.Diameter / 2;
            line.push_back(implant.Out({radius * std::cos(angle), radius * std::sin(angle), 0}));
        }
    }
    shapes::Join(m_bodies, bodies);
    shapes::SetTubes(m_lines, lines, true, Thickness);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xILProvisionalMarginLinesWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const auto place = view->IsViewMode3D() ? PickPlace(x, y, view) : std::nullopt;
    double nearest = Reach;
    m_held = 0;
    // Starting at Reach with a strict comparison, a failed pick or an axis 6 mm away holds
    // nothing. Of two at 4 and 2.5 mm, the second is held.
    for (const auto& [tooth, circle] : m_circles)
        if (const double away = place ? Beside(circle.implant, *place) : Reach; away < nearest) {
            nearest = away;
            m_held = tooth;
        }
    return m_held && OnMouseMove(x, y, x, y, keys, view);
}

bool xILProvisionalMarginLinesWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_held) return false;
    constexpr double Least = 1;
    Circle& circle = m_circles.at(m_held);
    // Where the pick misses, the last diameter stays. The radius is kept within 0.5 to 6 mm: a
    // place 2.5 mm from the axis gives a diameter of 5, one at 0.2 mm gives 1.
    if (const auto place = PickPlace(x, y, view))
        circle.shape.Diameter = static_cast<float>(2 * std::clamp(Beside(circle.implant, *place), Least / 2, Reach));
    Draw();
    return true;
}

bool xILProvisionalMarginLinesWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    // Cleared before Placed runs, so that the owner may call Show from there.
    const int held = std::exchange(m_held, 0);
    if (held && Placed) Placed(held, m_circles.at(held).shape.Diameter);
    return held;
}
