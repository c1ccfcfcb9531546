#pragma once

#include "VexelCAD/library/abutments/EmergenceProfile.h"

/// The way of a crown through the gum: from the edge of its inside, which crowns::MakeCrownBottom makes, to where the
/// wax comes out. `direction` is the one in which the crown comes off.
namespace waxups {

/// Follows the gum around, as wide as the wax is there. Fails when the scan has no gum around the crown. `onTooth`: it
/// doesn't run down a steep wall, where the crown would become a thin skirt along the root. Nothing where such a wall
/// stands clear of the gum: the crown ends with its inside.
Result<std::optional<abutments::Profile>> FindGumProfile(xPolyData* scan, xPolyData* wax, xPolyData* inside,
                                                         const ml::vec3f& direction, bool onTooth);
/// Ends on a closed line that was traced on the gum. Fails when that doesn't run around the crown.
Result<abutments::Profile> TakeGumProfile(std::span<const ml::vec3f> line, xPolyData* scan, xPolyData* inside,
                                          const ml::vec3f& direction);

/// Follows the outside of a crown up to a closed line on it. Fails when that doesn't run around the crown, or runs
/// above its widest place, where nothing could be put over what is below.
Result<abutments::Profile> TakeCrownProfile(std::span<const ml::vec3f> line, xPolyData* crown, xPolyData* inside,
                                            const ml::vec3f& direction);

/// The rings of its surface, with the edge of the inside first.
abutments::Rings SampleGumProfile(const abutments::Profile& profile, xPolyData* inside, const ml::vec3f& direction);
/// The inside with that surface around it, or with as much of it as is `widest` wide, if that is above 0. Fails when it
/// would be folded.
Result<xPolyDataPtr> LeadToGum(const abutments::Profile& profile, xPolyData* inside, const ml::vec3f& direction,
                               Job& job = Job::Silent(), float widest = 0);

/// The wax without its underside, which lies within the border of the inside that was led to the gum.
Result<xPolyDataPtr> OpenWax(xPolyData* wax, xPolyData* inside, const ml::vec3f& direction);

}  // namespace waxups
