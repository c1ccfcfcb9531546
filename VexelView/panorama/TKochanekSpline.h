#pragma once

#include "VexelView/panorama/TCurveSource.h"

/// A smooth curve through its input points, with one sample every two units. Nerves run along it.
class TKochanekSpline : public TCurveSource {
public:
    /// Fewer than two points make an empty curve.
    void SetInput(const std::vector<VolumePoint>& points);
    /// Samples the curve, with tangents and normals.
    void CalculateSpline();

private:
    std::vector<VolumePoint> m_input;
};
