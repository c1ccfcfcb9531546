#pragma once

#include "VexelCAD/library/abutments/Post.h"

/// The control rings above the margin, after the user has changed something.
namespace abutments {

/// Keeps the way free along which the crown comes off. Those below the `changed` one widen with it, as far as the
/// margin does; none is wider or lower than the one below it.
void ClearUndercuts(const Ring& margin, const ml::vec3f& direction, std::size_t changed, Rings& controls);

/// For another way in which the crown comes off. Those at the shoulder stay level with the margin.
void TurnPost(const Ring& margin, const ml::vec3f& from, const ml::vec3f& to, TAbutmentKind kind, Rings& controls);

/// For another margin: they go with it, the less the higher they lie.
void FollowMargin(const Ring& before, const Ring& now, const ml::vec3f& direction, Rings& controls);

}  // namespace abutments
