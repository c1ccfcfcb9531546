/*
 * Keeps a sampled curve as four parallel arrays: point, tangent, normal and binormal of each
 * sample. SetSimpleSpline fills them from input points, while a subclass can fill them itself
 * after InitSpline. MeasureSteps has to follow any change of the points, because FindNearestPoint
 * skips samples by the longest step. FindNormalFlip likewise relies on finished normals.
 */
#include "VexelView/panorama/TCurveSource.h"

#include <algorithm>

#include "VexelView/core/VectorMath.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/views/ViewPlane.h"

using namespace views;

TCurveSource::~TCurveSource() = default;

void TCurveSource::InitSpline(int count) {
    m_points.assign(count, {});
    m_tangents.assign(count, {});
    m_normals.assign(count, {});
    m_binormals.assign(count, {});
    m_normalFlips.clear();
    m_middleFlip = -1;
    m_longestStep = 0;
}

void TCurveSource::MeasureSteps() {
    m_longestStep = 0;
    for (int i = 1; i < Count(); ++i) m_longestStep = std::max(m_longestStep, Length(m_points[i] - m_points[i - 1]));
}

void TCurveSource::GetCopy(const TCurveSource& source) {
    *this = source;
}

static VolumeVector Perpendicular(const VolumeVector& v, const VolumeVector& tangent) {
    // Takes away the part of v along the tangent, which must have unit length: (1,0,1) with
    // tangent (1,0,0) gives (0,0,1).
    return Unit(v + tangent * -Dot(v, tangent));
}

void TCurveSource::SetSimpleSpline(const std::vector<VolumePoint>& points, const VolumeVector& up) {
    const int count = int(points.size());
    // A single point has no direction, so it gives an empty curve.
    InitSpline(count > 1 ? count : 0);
    if (count < 2) return;
    m_points = points;
    for (int i = 0; i < count; ++i) m_tangents[i] = Slope(points, i);
    for (int i = 0; i < count; ++i) {
        // The slope of the tangents shows where the curve bends, hence a second loop once the
        // tangents are complete. On a straight stretch it is zero, and `up` takes the place of the
        // bend's axis.
        const VolumeVector bend = Slope(m_tangents, i);
        const VolumeVector across = Length(bend) > 0 ? Unit(Cross(m_tangents[i], bend)) : VolumeVector{};
        VolumeVector binormal = -Perpendicular(Length(across) > 0.5 ? across : up, m_tangents[i]);
        // Keeps neighbouring binormals from pointing opposite ways. A straight curve along x with
        // up (0,0,1) first gets (0,0,-1), which is turned to (0,0,1); a z of -0.3 would stay.
        if (binormal.v[2] < -0.5) binormal = -binormal;
        m_binormals[i] = binormal;
    }
    // One side of the curve stays up, and it turns to follow the curve only slowly.
    m_binormals[0] = GetFirstViewUp();
    m_normals[0] = Unit(Cross(m_binormals[0], m_tangents[0]));
    for (int i = 1; i < count; ++i) {
        // The predecessor is already smoothed and weighs nine times as much. A binormal at 90
        // degrees to it thus turns the frame by only about 6 degrees at this sample.
        const VolumeVector mixed = Unit(m_binormals[i - 1] * 0.9 + m_binormals[i] * 0.1);
        m_binormals[i] = Perpendicular(mixed, m_tangents[i]);
        m_normals[i] = Unit(Cross(m_binormals[i], m_tangents[i]));
    }
    MeasureSteps();
}

int TCurveSource::TrimIndex(int index) const {
    // An empty curve gives -1, so Count must be checked before GetCrossImageVectors, as
    // TCrossSectionFunction does.
    return std::min(std::max(index, 0), Count() - 1);
}

CurveFrame TCurveSource::GetCrossImageVectors(int index) const {
    const int i = TrimIndex(index);
    return {m_points[i], m_normals[i], m_binormals[i], m_tangents[i]};
}

int TCurveSource::FindNearestPoint(const VolumePoint& point) const {
    int nearest = -1;
    double best = HUGE_VAL;
    // With distance 50, best 10 and a longest step of 2, the next 19 samples are at least 12 away,
    // so the search goes on 20 samples further. A longest step of 0 means one sample at a time. Of
    // equally near samples the first wins.
    for (int i = 0; i < Count();) {
        const double distance = Length(m_points[i] - point);
        if (distance < best) best = distance, nearest = i;
        // The curve can't come nearer than this within so many steps.
        i += m_longestStep > 0 ? std::max(1, int((distance - best) / m_longestStep)) : 1;
    }
    return nearest;
}

int TCurveSource::GetClosest(const VolumePoint& point) const {
    const int nearest = FindNearestPoint(point);
    // The limit is in volume units and excludes 20 itself. On an empty curve the index is -1, and
    // the first test keeps it from being used.
    return nearest >= 0 && Length(m_points[nearest] - point) < 20 ? nearest : -1;
}

int TCurveSource::FindNormalFlip() {
    m_normalFlips.clear();
    m_middleFlip = -1;
    if (Count() < 2) return -1;
    // A flip is the first sample whose normal points to the other side along the Left axis.
    const auto side = [this, across = AxesOf(m_points).Left](int i) { return m_normals[i].v[across] > 0; };
    for (int i = 1; i < Count(); ++i) {
        if (side(i) != side(i - 1)) m_normalFlips.push_back(i);
    }
    const int middle = Count() / 2;
    // Without a flip one end stands in: the last sample when the normals are on the positive side,
    // otherwise the first.
    m_middleFlip = side(0) ? Count() - 1 : 0;
    if (!m_normalFlips.empty()) {
        // Of flips at 20, 55 and 90 among 100 samples, 55 is chosen. In a tie such as 45 and 55
        // the earlier one wins.
        m_middleFlip = *std::min_element(m_normalFlips.begin(), m_normalFlips.end(), [middle](int a, int b) {
            return std::abs(a - middle) < std::abs(b - middle);
        });
    }
    return m_middleFlip;
}

// Picks the binormal that is perpendicular, within about 0.6 degrees, to the largest number of
// tangents, the first one in a tie. SetSimpleSpline calls this before smoothing, while each
// binormal is still the sample's own. The work grows with the square of the sample count.
VolumeVector TCurveSource::GetFirstViewUp() const {
    VolumeVector up;
    int most = -1;
    for (const VolumeVector& binormal : m_binormals) {
        const int count = int(std::count_if(m_tangents.begin(), m_tangents.end(),
                                            [&](const auto& t) { return std::abs(Dot(binormal, t)) < 0.01; }));
        if (count > most) most = count, up = binormal;
    }
    return Unit(up);
}

double TCurveSource::GetSimpleSplineLength() const {
    double length = 0;
    for (int i = 1; i < Count(); ++i) length += Length(m_points[i] - m_points[i - 1]);
    return length;
}

std::vector<VolumeVector> TCurveSource::GetCPRInputNormals(double angle) const {
    std::vector<VolumeVector> turned(m_binormals.size());
    // Turns copies about each sample's tangent; the stored binormals stay as they are.
    for (int i = 0; i < Count(); ++i) turned[i] = Rotated(m_binormals[i], -angle, m_tangents[i]);
    return turned;
}

void TCurveSource::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "SPLINE_POINT_COUNT", Count());
    for (int i = 0; i < Count(); ++i) {
        const QString number = QString::number(i);
        document.SetVector(prefix + "SPLINE_POINT" + number, m_points[i].v, 3);
        document.SetVector(prefix + "NORMAL" + number, m_normals[i].v, 3);
        document.SetVector(prefix + "TANGENT" + number, m_tangents[i].v, 3);
        document.SetVector(prefix + "BINORMAL" + number, m_binormals[i].v, 3);
    }
}

bool TCurveSource::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    int count = -1;
    document.GetData(prefix + "SPLINE_POINT_COUNT", count);
    // Starting from -1 sets a missing count apart from a saved curve of 0 samples, which loads as
    // empty.
    if (count < 0) return false;
    TCurveSource read;
    // Samples are taken as they come, so that a false count costs no memory.
    for (int i = 0; i < count; ++i) {
        const QString number = QString::number(i);
        CurveFrame frame;
        if (document.GetVector(prefix + "SPLINE_POINT" + number, frame.Point.v, 3) != 0 ||
            document.GetVector(prefix + "NORMAL" + number, frame.Normal.v, 3) != 0 ||
            document.GetVector(prefix + "TANGENT" + number, frame.Tangent.v, 3) != 0 ||
            document.GetVector(prefix + "BINORMAL" + number, frame.Binormal.v, 3) != 0) {
            return false;
        }
        read.m_points.push_back(frame.Point);
        read.m_normals.push_back(frame.Normal);
        read.m_tangents.push_back(frame.Tangent);
        read.m_binormals.push_back(frame.Binormal);
    }
    // The samples were gathered in a separate curve, so a document that breaks off halfway leaves
    // this one unchanged.
    GetCopy(read);
    return true;
}
