/*
 * Moves a drawn curve sideways as a whole and gives the height and edges of the panorama surface
 * that rises from it. ShiftCurve sets the points anew from the unshifted input in m_fixedInput
 * plus one summed offset, recalculates the panorama and carries its origin along. The number of
 * spline points can change in this, so the origin is also kept as an index into m_fixedCPR:
 * SetCurveOrigin writes it and GetShiftOrigin turns it back.
 */
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "foundation/settings/xIni.h"

using namespace views;

bool TCPRCurve::RunsBackwards() const {
    return GetSubType() == _CPR_DENTAL_OBJECT && GetPointCount() > 1 && Points().front().v[0] > Points().back().v[0];
}

// The origin, and shifts towards cheek and tongue.

void TCPRCurve::Reset(int) {
    if (m_fixedCPR.Count() > 1) m_fixedOriginIndex = m_originIndex = m_fixedCPR.Count() / 2;
}

void TCPRCurve::SetCurveOrigin(int index) {
    m_originIndex = index;
    const int count = GetSplinePointCount();
    // With 200 fixed points and 220 on the spline, index 110 is kept as 100. If a shift makes the
    // spline 231 points long, GetShiftOrigin gets 115 from it, the same share of the way.
    m_fixedOriginIndex = count > 0 ? int(double(m_fixedCPR.Count()) * index / count) : 0;
}

VolumePoint TCPRCurve::GetShiftOrigin() {
    const int count = GetSplinePointCount();
    if (count == 0 || m_fixedCPR.Count() == 0) return {};
    m_originIndex = GetSpline()->TrimIndex(int(double(count) * m_fixedOriginIndex / m_fixedCPR.Count()));
    return GetSpline()->Points()[m_originIndex];
}

bool TCPRCurve::ShiftCurve(double delta) {
    if (GetPointCount() < 2 || m_fixedInput.Count() != GetPointCount() || GetSplinePointCount() == 0) return true;
    const double limit = Host().Volume()->ConvertScalar_mm_3D({10}).units;
    // False means that the offset already stands at the 10 mm limit on this side. Having nothing
    // to shift gives true.
    if (m_offset == (delta >= 0 ? limit : -limit)) return false;
    const VolumePoint before = GetSpline()->Points()[GetSpline()->TrimIndex(m_originIndex)];
    m_offset = std::clamp(m_offset + delta, -limit, limit);
    // Asked before the loop, because the loop moves the end points that the answer depends on. The
    // fixed input of such a curve runs the other way.
    const bool backwards = RunsBackwards();
    for (int i = 0; i < GetPointCount(); ++i) {
        SetPoint(backwards ? GetPointCount() - 1 - i : i,
                 m_fixedInput.Points()[i] + m_fixedInput.Normals()[i] * m_offset);
    }
    CalculateCPR(true);
    const VolumePoint after = GetShiftOrigin();
    m_view->SetWidgetOrigin(m_view->GetWidgetOrigin() + (after - before));
    PointsChanged();
    return true;
}

void TCPRCurve::ResetOffset() {
    m_offset = 0;
    ShiftCurve(0);
}

// The surface.

int TCPRCurve::GetCPRAngleSliderPos() const {
    // -180° is position 0 and 30° is 210. The small addend keeps a 30° that came out a hair too
    // low from falling to 209.
    return int(std::floor(planner::GetDegFromRadians(m_angle) + 180 + 1e-9));
}

double TCPRCurve::GetCPRHeight() const {
    return m_view ? m_view->GetCPRHeight() : 0;
}

void TCPRCurve::SetCPRHeight(double mm) {
    if (!m_view || !Host().Volume()) return;
    const double whole = Host().Volume()->ConvertScalar3D_mm({Host().Volume()->Get3DDims()[2]}).mm;
    const double height = std::clamp(mm, whole / 4, whole * 2);
    m_view->SetCPRHeight(height);
    WriteFloatSetting({}, "CPRHeight", height);
}

std::array<std::vector<VolumePoint>, 2> TCPRCurve::GetHeightCurves() const {
    std::array<std::vector<VolumePoint>, 2> edges;
    if (!GetSpline() || !Host().Volume()) return edges;
    const double half = Host().Volume()->ConvertScalar_mm_3D({GetCPRHeight() / 2}).units;
    for (int i = 0; i < GetSplinePointCount(); ++i) {
        const CurveFrame frame = GetSpline()->GetCrossImageVectors(i);
        edges[0].push_back(frame.Point + frame.Binormal * half);
        edges[1].push_back(frame.Point - frame.Binormal * half);
    }
    return edges;
}
