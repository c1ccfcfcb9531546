#pragma once

#include <QString>
#include <cmath>
#include <vector>

#include "VexelView/core/Coordinates.h"

class xVarororAzerudiDocument;

/// A place on a curve with its moving frame of unit vectors.
struct CurveFrame {
    VolumePoint Point;
    VolumeVector Normal;
    VolumeVector Binormal;
    VolumeVector Tangent;  ///< towards the sample before
};

/// A curve as a row of samples, each with a frame. Used by itself it holds exactly the points that it was given.
class TCurveSource {
public:
    virtual ~TCurveSource();

    int Count() const { return int(m_points.size()); }
    const std::vector<VolumePoint>& Points() const { return m_points; }
    const std::vector<VolumeVector>& Tangents() const { return m_tangents; }
    const std::vector<VolumeVector>& Normals() const { return m_normals; }
    const std::vector<VolumeVector>& Binormals() const { return m_binormals; }

    /// Becomes a copy of the other's samples.
    void GetCopy(const TCurveSource& source);
    void Clear() { InitSpline(0); }

    /// The samples become these points. `up` serves as binormal where the curve is straight.
    void SetSimpleSpline(const std::vector<VolumePoint>& points, const VolumeVector& up);

    int TrimIndex(int index) const;  ///< into the curve; -1 when it is empty
    /// Frame of the sample at TrimIndex(index). The curve must have samples.
    CurveFrame GetCrossImageVectors(int index) const;
    /// The samples nearest to a point; -1 on an empty curve. GetClosest: also when none lies within 20 units.
    int FindNearestPoint(const VolumePoint& point) const;
    int GetClosest(const VolumePoint& point) const;
    /// Where the curve turns its other side to the patient's x axis, nearest to its middle. Records all such places.
    int FindNormalFlip();
    const std::vector<int>& NormalFlips() const { return m_normalFlips; }
    int MiddleFlip() const { return m_middleFlip; }  ///< what FindNormalFlip gave last; -1: nothing
    /// The binormal that is perpendicular to most of the curve.
    VolumeVector GetFirstViewUp() const;
    double GetSimpleSplineLength() const;
    /// The binormals, turned about their tangents.
    std::vector<VolumeVector> GetCPRInputNormals(double angle) const;
    void TurnBinormals(double angle) { m_binormals = GetCPRInputNormals(angle); }

    void SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    /// False, with the curve unchanged, when the samples aren't all there.
    bool LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);

protected:
    void InitSpline(int count);
    /// Comes after the points are set: lets FindNearestPoint leap over what is too far away.
    void MeasureSteps();
    /// Unit difference of the neighbours of element `index`, from the later to the earlier, wider where they coincide.
    /// Zero when all do.
    template <class Triple>
    static VolumeVector Slope(const std::vector<Triple>& row, int index);

    std::vector<VolumePoint> m_points;
    std::vector<VolumeVector> m_tangents, m_normals, m_binormals;

private:
    std::vector<int> m_normalFlips;
    int m_middleFlip = -1;
    double m_longestStep = 0;  // between neighbouring samples; 0: not known
};

template <class Triple>
VolumeVector TCurveSource::Slope(const std::vector<Triple>& row, int index) {
    const int last = int(row.size()) - 1;
    if (index < 0 || index > last) return {};
    for (int lower = index, upper = index; lower > 0 || upper < last;) {
        lower = lower > 0 ? lower - 1 : 0;
        upper = upper < last ? upper + 1 : last;
        VolumeVector d{
            {row[lower].v[0] - row[upper].v[0], row[lower].v[1] - row[upper].v[1], row[lower].v[2] - row[upper].v[2]}};
        const double square = d.v[0] * d.v[0] + d.v[1] * d.v[1] + d.v[2] * d.v[2];
        if (square >= 1e-12) return d * (1 / std::sqrt(square));
    }
    return {};
}
