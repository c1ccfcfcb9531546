#pragma once

#include <QPointF>

#include "VexelView/core/Coordinates.h"

/// Where a flat picture lies in the volume: pixel (u, v) shows Origin + (u + Offset.x) X + (v + Offset.y) Y. Pictures
/// that lie nowhere keep this one, so that what is drawn on them can be stored like everything else.
struct ImagePlane {
    VolumePoint Origin;
    QPointF Offset;
    VolumeVector X{{1, 0, 0}}, Y{{0, 1, 0}}, Normal{{0, 0, 1}};

    VolumePoint Convert2D_3D(const QPointF& pixel) const;
    /// The pixel of the point's foot on the plane.
    QPointF Convert3D_2D(const VolumePoint& point) const;
};
