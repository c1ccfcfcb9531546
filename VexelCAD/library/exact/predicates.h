#pragma once

// Signs that are right for any finite doubles of ordinary size, however close to zero the value is.
namespace ml::exact {

// +1: a, b, c turn left; 0: they lie on a line.
int Orient2D(const double a[2], const double b[2], const double c[2]);
// +1: d lies on the side to which the normal (b - a) x (c - a) points; 0: on the plane.
int Orient3D(const double a[3], const double b[3], const double c[3], const double d[3]);
// For a, b, c that turn left: +1 when d lies inside their circle, 0 on it. The other sign when they turn right.
int InCircle(const double a[2], const double b[2], const double c[2], const double d[2]);

}  // namespace ml::exact
