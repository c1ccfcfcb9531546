#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/plane/triangulate.h"

/// Bodies that an outline is swept to, as bars and connectors are. Lengths in mm.
namespace bars {

/// Closed, without its first point again at the end.
using Outline = std::vector<ml::plane::point>;

/// Above 0 when it turns left.
double SignedArea(const Outline& outline);

/// How a bar ends: it narrows in a curve to a flat face.
struct End {
    double inset = 0.25, height = 0.5;
};

/// A straight piece along z, from 0 to `length`, and at each side an end beyond. Fails when the outline crosses itself
/// or encloses nothing.
Result<xPolyDataPtr> MakePiece(Outline outline, double length, const End& end = {});

}  // namespace bars
