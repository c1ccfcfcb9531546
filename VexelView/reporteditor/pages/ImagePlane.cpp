/*
 * Converts between picture pixels and volume points. The way back solves for both steps together,
 * so X and Y needn't be perpendicular or of unit length.
 */
#include "VexelView/reporteditor/pages/ImagePlane.h"

#include "VexelView/core/VectorMath.h"

VolumePoint ImagePlane::Convert2D_3D(const QPointF& pixel) const {
    return Origin + X * (pixel.x() + Offset.x()) + Y * (pixel.y() + Offset.y());
}

QPointF ImagePlane::Convert3D_2D(const VolumePoint& point) const {
    const auto dot = [](const VolumeVector& a, const VolumeVector& b) { return planner::ScalarProd(a, b); };
    const VolumeVector d = point - Origin;
    const double xx = dot(X, X), xy = dot(X, Y), yy = dot(Y, Y), dx = dot(d, X), dy = dot(d, Y);
    const double determinant = xx * yy - xy * xy;
    // Parallel or zero steps, and NaN, have no solution; the origin's pixel is returned instead.
    if (!(determinant > 0)) return -Offset;
    return QPointF((dx * yy - dy * xy) / determinant, (dy * xx - dx * xy) / determinant) - Offset;
}
