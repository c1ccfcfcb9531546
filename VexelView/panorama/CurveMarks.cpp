/*
 * Draws a curve's points, its direction arrows and the shade beside a nerve into one view. Update
 * first brings the number of marks in line with the curve, then shows, paints and places each one,
 * and at last draws the shapes anew. Sprites live on between calls and get a new picture only when
 * their look changes, while the shapes are cleared each time.
 */
#include "VexelView/panorama/CurveMarks.h"

#include <QImage>
#include <algorithm>

#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TCurve3D.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

CurveMarks::CurveMarks(xViewWidgetBase& view) : m_view(view), m_shapes(view) {}

/// How far from a slice a point still belongs to it, in volume units.
static constexpr double Reach = 5;

bool CurveMarks::Shows(const VolumePoint& point, const xViewWidgetBase& view) {
    if (view.GetImageType() == TImageType::CPR) return true;
    // The distance is measured along the slice's normal, so a point far off to the side still
    // counts. Exactly 5 units away is already too far.
    return std::abs(Dot(point - view.GetWidgetOrigin(), view.GetWidgetNormal())) < Reach;
}

void CurveMarks::Update(const TCurve3D& curve, int hot) {
    const int count = curve.GetPointCount();
    while (int(m_points.size()) > count) m_points.pop_back();
    while (int(m_points.size()) < count) m_points.push_back(std::make_unique<Mark>(m_view));
    const int pixels = int(PointSize * xViewWidgetParams::sPixelRatio);
    for (int i = 0; i < count; ++i) {
        Mark& mark = *m_points[i];
        const bool shown = Shows(curve.GetPoint(i), m_view);
        mark.Sprite.SetVisible(shown);
        if (!shown) continue;
        // A fresh mark has look -1 and thus always gets its first picture. A hidden one keeps its
        // old look, which is compared again as soon as it shows.
        if (const int look = i == hot; look != mark.Look) {
            mark.Sprite.SetImage(HandlePicture(pixels, look ? QColor(0, 255, 0) : QColor(Qt::magenta)));
            mark.Look = look;
        }
        const DisplayPoint at = m_view.ProjectToPlane(curve.GetPoint(i));
        mark.Sprite.SetPosition(at.v[0] - pixels / 2.0, at.v[1] - pixels / 2.0);
    }
    m_shapes.Clear();
    DrawArrows(curve);
    DrawShade(curve);
}

void CurveMarks::DrawArrows(const TCurve3D& curve) {
    const TCurveSource* const spline = curve.GetSpline();
    const double size = PointSize * xViewWidgetParams::sPixelRatio;
    for (const int i : spline ? spline->NormalFlips() : std::vector<int>()) {
        const CurveFrame frame = spline->GetCrossImageVectors(i);
        const VolumeVector way = m_view.WorldToDisplayVector(frame.Normal);
        // A normal that points straight out of the view has no direction on the screen, so there
        // is no arrow to draw.
        if (!Shows(frame.Point, m_view) || Length(way) == 0) continue;
        const DisplayPoint at = m_view.ProjectToPlane(frame.Point);
        // The tip lies on the curve and the base one size behind it. For a size of 15, a tip at
        // (100, 100) and a way of (1, 0), the other corners are (85, 107.5) and (85, 92.5).
        const auto corner = [&](double along, double across) {
            return DisplayPoint{{at.v[0] + size * (along * way.v[0] - across * way.v[1]),
                                 at.v[1] + size * (along * way.v[1] + across * way.v[0]), 0}};
        };
        m_shapes.Area({corner(0, 0), corner(-1, 0.5), corner(-1, -0.5)}, QColor(0, 255, 255, 128));
    }
}

void CurveMarks::DrawShade(const TCurve3D& nerve) {
    const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(&m_view);
    const bool left = nerve.GetSubType() == _LEFT_NERVE_OBJECT, right = nerve.GetSubType() == _RIGHT_NERVE_OBJECT;
    if (!panorama || (!left && !right)) return;
    const int middle = panorama->GetReslicer().MiddleFlip();
    if (middle < 0) return;
    const QSize size = m_view.DisplaySize();
    // When the flip is scrolled out of the picture, the clamp leaves the shade covering either the
    // whole width or none of it.
    const double edge = std::clamp(panorama->CPRToDisplay({{double(middle), 0, 0}}).v[0], 0.0, double(size.width()));
    const double from = left ? 0 : edge, to = left ? edge : size.width(), top = size.height();
    m_shapes.Area({{{from, 0, 0}}, {{to, 0, 0}}, {{to, top, 0}}, {{from, top, 0}}}, QColor(255, 0, 255, 64));
}
