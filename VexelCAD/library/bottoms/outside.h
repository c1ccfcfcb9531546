#pragma once

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace crowns {

/// The inside without the crown's edge: that is made of even rows of triangles, which all have as many points as the
/// border.
sheet WithoutEdge(const sheet& bottom, const loop& border);

/// The piece that reaches highest along z.
sheet HighestPiece(const sheet& surface);
/// The piece that comes nearest to a place.
sheet PieceAt(const sheet& surface, const ml::vec3f& place);

/// Closes all borders but the longest, as the surface bends around them or drawn taut.
Status CloseHoles(sheet& surface, bool taut, Job& job);

/// Deforms an open surface so that it ends at the border of the inside, with the border's points as its own. z is the
/// direction in which the crown comes off.
Result<sheet> DrawToRim(const sheet& outside, const sheet& inside, float preservation, Job& job, Seat seat);

/// Border points that lie on a point of the rim, but for rounding, get its place to the bit.
void SnapTo(sheet& outside, std::span<const ml::vec3f> rim);

}  // namespace crowns
