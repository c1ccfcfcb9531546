#pragma once

#include <memory>

class xPolyData;

namespace xMeshLibrary {

/// Draws a closed curve along the longest border of a mesh that keeps clear of narrow parts: where the line at a given
/// distance from the border doesn't enter a spur, the curve cuts the spur off. One object serves one thread.
class xBoundaryCurveGeodesicClipper {
public:
    xBoundaryCurveGeodesicClipper();
    ~xBoundaryCurveGeodesicClipper();

    /// Measures the mesh up to `limit` from the border. False without a border.
    bool Initialize(xPolyData* mesh, float limit);

    /// The curve for a distance up to the limit; 0 gives the border itself. `offsetLine`, which may be null, gets the
    /// line at that distance. The curve is smoothed `iterations` times over `halfWindow` points to each side. False
    /// when there is no such line: the curve then stays as it was.
    bool Compute(float distance, xPolyData* curve, xPolyData* offsetLine, int halfWindow, int iterations, int passes);
    bool Compute(float distance, xPolyData* curve, int halfWindow, int iterations, int passes) {
        return Compute(distance, curve, nullptr, halfWindow, iterations, passes);
    }

private:
    struct xImpl;
    std::unique_ptr<xImpl> m_impl;
};

}  // namespace xMeshLibrary
