#pragma once

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/library/stackedguides/GuideConnectors.h"

/// What only sets have whose prosthesis stands on the pinned base itself.
namespace stacked {

/// What of a shell over the ridge lies above the osteotomy guide, beside the prosthesis: along it the bone is shaped.
/// The prosthesis may part it; the rim joins it again.
Result<xPolyDataPtr> MakeScallopGuide(xPolyData* shell, xPolyData* jaw, xPolyData* prosthesis,
                                      const GuideLevels& levels, Job& job = Job::Silent());
/// Joins it to a plate around the jaw, within an outline, as thick as the osteotomy guide.
Result<xPolyDataPtr> AddRim(xPolyData* guide, const std::vector<ml::vec3f>& outline, xPolyData* jaw,
                            const GuideLevels& levels, Job& job = Job::Silent());

/// How a bar leads from a connector into the prosthesis, `thick` as it is: from the plate up to the middle of its
/// side, or to the nearest place where it isn't straight ahead.
std::vector<ml::vec3d> ProposeHolder(const PlacedConnector& connector, xPolyData* prosthesis, double thick,
                                     const GuideLevels& levels);

/// How a bar leads through places, and `beyond` the outermost ones. Empty for fewer than two.
std::vector<ml::vec3d> LeadThrough(const std::vector<ml::vec3d>& places, double beyond);

}  // namespace stacked
