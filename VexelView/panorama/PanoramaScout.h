#pragma once

#include <array>
#include <memory>

#include "VexelView/core/Coordinates.h"

class TCPRCurve;
class TCurveVTK;
class xViewWidgetBase;

/// Shows in a 3-D view where the panorama runs: its trace on the axial slice, and on demand the edges of its surface.
class PanoramaScout {
public:
    explicit PanoramaScout(xViewWidgetBase& view);
    ~PanoramaScout();

    /// Builds it anew when curve or slice have changed.
    void Update(const TCPRCurve& curve, const VolumePoint& slice, const VolumeVector& normal);

private:
    std::array<std::unique_ptr<TCurveVTK>, 3> m_lines;  // trace, lower and upper edge
    double m_radius;
    struct Drawn {
        int Picture = -1;  // of the panorama
        VolumePoint Slice;
        VolumeVector Normal;
        bool operator==(const Drawn&) const = default;
    } m_drawn;
};
