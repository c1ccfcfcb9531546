/*
 * Converts between the volume, the panorama's picture and the display. In panorama coordinates the
 * first value is the column along the curve, the second the depth along its normal and the third
 * the row. Volume points pass through the reslicer's frames to get there, and the camera then
 * takes them to display pixels; the way back runs in reverse but loses the depth.
 */
#include <vtkCamera.h>

#include <algorithm>
#include <cmath>

#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/xViewWidgetCPR.h"

using namespace views;

PanoramaPoint xViewWidgetCPR::Convert3D_CPR(const VolumePoint& point, int index, bool project) const {
    if (Columns() == 0) return {};
    // A negative index asks for the curve sample nearest to the point.
    if (index < 0) index = m_reslicer->FindNearestPoint(point);
    const CurveFrame frame = m_reslicer->GetCrossImageVectors(index);
    const VolumeVector d = point - frame.Point;
    // Rows run against the binormal from the middle: with 200 rows, a point 30 along the binormal
    // lands on row 70. With `project` the depth is dropped.
    return {{m_reslicer->TrimIndex(index) - Dot(d, frame.Tangent), project ? 0 : Dot(d, frame.Normal),
             Rows() / 2 - Dot(d, frame.Binormal)}};
}

VolumePoint xViewWidgetCPR::ConvertCPR_3D(const PanoramaPoint& point) const {
    if (Columns() < 2) return {};
    const double column = std::clamp(point.v[0], 0.0, Columns() - 1.0);
    // Stops one short of the last column because c + 1 is read too. With 100 columns, column 99
    // becomes c = 98 and a fraction of 1, which is exactly the last sample.
    const int c = std::min(int(column), Columns() - 2);
    const auto& points = m_reslicer->Points();
    return points[c] + (points[c + 1] - points[c]) * (column - c) +
           m_reslicer->Binormals()[c] * (Rows() / 2 - point.v[2]);
}

PanoramaPoint xViewWidgetCPR::DispalyToCPR(double x, double y) const {
    const QSize size = DisplaySize();
    // The parallel scale is half the height of the view, so a scale of 150 on 600 pixels makes a
    // pixel 0.5 wide. The lower bound of 1 avoids dividing by zero in a view without height.
    const double pixel = 2 * GetCamera()->GetParallelScale() / std::max(1, size.height());
    const double* const focal = GetCamera()->GetFocalPoint();
    return {{focal[0] + (x - size.width() / 2.0) * pixel, 0, focal[2] + (y - size.height() / 2.0) * pixel}};
}

DisplayPoint xViewWidgetCPR::CPRToDisplay(const PanoramaPoint& point) const {
    const QSize size = DisplaySize();
    const double pixel = 2 * GetCamera()->GetParallelScale() / std::max(1, size.height());
    const double* const focal = GetCamera()->GetFocalPoint();
    return {{size.width() / 2.0 + (point.v[0] - focal[0]) / pixel,
             size.height() / 2.0 + (point.v[2] - focal[2]) / pixel, 0}};
}

VolumeVector xViewWidgetCPR::GetCPRNormal(const VolumePoint& point) const {
    if (Columns() == 0) return {};
    return m_reslicer->Normals()[m_reslicer->FindNearestPoint(point)];
}

// The view's own place.

void xViewWidgetCPR::SetWidgetOrigin(const VolumePoint& origin) {
    m_origin = origin;
    // The vectors below come from this sample's frame; while m_current is negative, those of
    // m_plane serve instead.
    m_current = m_reslicer->FindNearestPoint(origin);
}

VolumeVector xViewWidgetCPR::GetWidgetNormal() const {
    return m_current >= 0 ? m_reslicer->GetCrossImageVectors(m_current).Normal : m_plane.Normal;
}
VolumeVector xViewWidgetCPR::GetWidgetTangent() const {
    return m_current >= 0 ? m_reslicer->GetCrossImageVectors(m_current).Tangent : m_plane.Tangent;
}
VolumeVector xViewWidgetCPR::GetWidgetViewUp() const {
    return m_current >= 0 ? m_reslicer->GetCrossImageVectors(m_current).Binormal : m_plane.ViewUp;
}

DisplayPoint xViewWidgetCPR::ProjectToPlane(const VolumePoint& point) const {
    return WorldToDisplay(point);
}
DisplayPoint xViewWidgetCPR::WorldToDisplay(const VolumePoint& point) const {
    return CPRToDisplay(Convert3D_CPR(point));
}
VolumePoint xViewWidgetCPR::DisplayToWorld(double x, double y) const {
    return ConvertCPR_3D(DispalyToCPR(x, y));
}
VolumePoint xViewWidgetCPR::DisplayToScene(double x, double y) const {
    const PanoramaPoint p = DispalyToCPR(x, y);
    // Scene points here are panorama coordinates carried in a VolumePoint, not places in the
    // volume.
    return VolumePoint::From(p);
}
DisplayPoint xViewWidgetCPR::SceneToDisplay(const VolumePoint& point) const {
    return CPRToDisplay(PanoramaPoint::From(point));
}
