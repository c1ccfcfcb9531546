#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace abutments {

/// Points around the implant, anticlockwise as seen from outside. The last leads back to the first.
using Ring = std::vector<ml::vec3f>;
/// From the implant outwards. Points with the same number stand above each other, so all rings have as many.
using Rings = std::vector<Ring>;

/// The points that a surface has around.
constexpr int Columns = 200;

/// The smooth closed curve through control points, with even steps between any two of them. Samples of several rings
/// with the same number stand above each other again.
Ring Sample(const Ring& control, int count = Columns);
/// Of the curve, however its points are spread.
ml::vec3f Middle(const Ring& ring);

/// The surface through all rings, facing outwards. With a point below or above it is closed there.
xPolyDataPtr MakeSurface(const Rings& rings, const ml::vec3f* below, const ml::vec3f* above);

/// Puts a control point into all rings, `part` of the way from one to the next, or takes one out of each. Three stay.
void InsertPoint(Rings& rings, std::size_t after, double part);
void RemovePoint(Rings& rings, std::size_t point);

}  // namespace abutments
