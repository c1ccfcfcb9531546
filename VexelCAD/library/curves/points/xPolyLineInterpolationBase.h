#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkPoints;

/// A curve by a parameter from 0 to 1 that grows with its length, or in `angular` mode with the angle that it sweeps
/// about an axis of unit length. It keeps its own points and never changes.
class xPolyLineInterpolationBase {
public:
    /// Angular mode needs an axis. Without a centre it is that of the points.
    explicit xPolyLineInterpolationBase(vtkPoints* points, bool angular = false, const float* axis = nullptr,
                                        const float* center = nullptr);

    /// Goes on before the start, but beyond the end nothing is written. `tangent`, which may be null, gets the
    /// direction of the piece; it needs two points.
    void Evaluate(float t, float* point, float* tangent = nullptr) const;
    /// The parameter of a point.
    void Evaluate(long long index, float& t) const;
    long long GetNumberOfPoints() const { return static_cast<long long>(m_points.size()); }
    /// The parameters of all points but the first.
    const float* GetLocations() const { return m_locations.data(); }

private:
    std::vector<ml::vec3f> m_points;
    std::vector<float> m_locations;
};
