#pragma once

namespace ml::plane {

/// exact::InCircle for callers that have found the plain formula too coarse: points of a grid, or on a circle that was
/// computed. Tries twice the digits before the exact way.
int careful_in_circle(const double a[2], const double b[2], const double c[2], const double d[2]);

}  // namespace ml::plane
