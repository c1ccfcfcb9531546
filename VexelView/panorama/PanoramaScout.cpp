/*
 * Draws three tubes in a 3-D view: the panorama's trace on a slice and the two edges of its
 * surface. The constructor makes the lines and their colours once, and Update refills them when
 * the picture number, slice or normal differs from the last drawing.
 */
#include "VexelView/panorama/PanoramaScout.h"

#include <vtkActor.h>
#include <vtkProperty.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCurveVTK.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

PanoramaScout::PanoramaScout(xViewWidgetBase& view) : m_radius(view.Volume()->ConvertScalar_mm_3D({0.4}).units) {
    for (auto& line : m_lines) {
        line = std::make_unique<TCurveVTK>(view.GetRenderer(), _CURVE_3D_OBJECT);
        line->GetCurveActor()->GetProperty()->LightingOff();
        line->GetCurveActor()->PickableOff();
    }
    // Read only here, so a changed setting takes effect with the next scout.
    const bool edges = ReadIntegerSetting({}, "Show_CPR_Scout_Plane", 0) != 0;
    m_lines[0]->SetCurveColor(Qt::white, true);
    for (const int edge : {1, 2}) m_lines[edge]->SetCurveColor(Qt::green, edges);
}

PanoramaScout::~PanoramaScout() = default;

// The curve needs its spline and its panorama view by now, as both are used unchecked.
void PanoramaScout::Update(const TCPRCurve& curve, const VolumePoint& slice, const VolumeVector& normal) {
    const std::vector<VolumePoint>& points = curve.GetSpline()->Points();
    const Drawn drawn{curve.CPRView()->PictureNumber(), slice, normal};
    if (drawn == m_drawn) return;
    m_drawn = drawn;
    const auto edges = curve.GetHeightCurves();
    std::vector<VolumePoint> trace;
    for (std::size_t i = 0; i < points.size(); ++i) {
        VolumePoint hit;
        // Joins the two edges at each curve sample and keeps the point where that line meets the
        // slice. Samples for which the result isn't 0 are left out of the trace.
        if (planner::Plane_Line_Intersect(normal, slice, edges[0][i], edges[1][i], hit) == 0) trace.push_back(hit);
    }
    m_lines[0]->Create3DSpline(trace, m_radius);
    m_lines[1]->Create3DSpline(edges[0], m_radius);
    m_lines[2]->Create3DSpline(edges[1], m_radius);
}
