#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/plane/triangulate.h"

namespace ml::holes {

/// Point ids in order; the last one leads back to the first.
using contour = std::vector<int>;

/// Joins lines that share end points, in either direction, to closed contours. Open chains are closed, or joined with
/// each other, where all points lie on one side; others are left out.
std::vector<contour> assemble_contours(std::vector<contour> lines, std::span<const plane::point> points);

/// For each contour how many others lie around it, and the innermost of them, or -1.
struct nesting {
    int depth = 0, parent = -1;
};
std::vector<nesting> nest_contours(std::span<const contour> contours, std::span<const plane::point> points);

/// Whether the point lies inside, by the even-odd rule.
bool contains(const contour& c, std::span<const plane::point> points, const plane::point& p);

}  // namespace ml::holes
