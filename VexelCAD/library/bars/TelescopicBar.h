#pragma once

#include "VexelCAD/library/abutments/Rings.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Lengths in mm, the angle in degrees.
struct TTelescopicBarParams {
    float Diameter = 0.8f;  ///< twice the rounding between its shoulder and its wall
    float Angle = 3;        ///< of the taper, both sides together
    float TubeThickness = 0.2f;
    bool ExtendTube = false;  ///< the screws' walls end level, as high as the bar is beside them
    float Height = 3;         ///< above the highest place of the margin
    float Roundness = 0.1f;
    bool operator==(const TTelescopicBarParams&) const = default;
};

namespace bars {

/// A bar along whose wall a denture slides down.
struct TelescopicPlan {
    std::vector<ml::vec3f> margin;  ///< a closed line on the gum around all implants
    ml::vec3f axis;                 ///< along which the denture comes off, of unit length
    ml::vec3f top, topNormal;       ///< the plane at which it ends; without a normal it lies across the axis
    TTelescopicBarParams params;
    /// By which the user has shaped it: the margin, the shoulder, where the wall ends, and the top. Empty: as the
    /// parameters have it.
    abutments::Rings curves;
    bool operator==(const TelescopicPlan&) const = default;
};

/// A place on the line through the implants, and how far around it the bar reaches.
struct Support {
    ml::vec3f place;
    float radius;
};
/// A line around all of them, which stand in their order along the arch. It keeps off standing teeth. Fails when the
/// scan has no gum there.
Result<std::vector<ml::vec3f>> StartMargin(const std::vector<Support>& supports, const ml::vec3f& axis, xPolyData* gum);

/// A place of the top over the middle of the margin. However that is tilted, it is as high over all of the margin as
/// the parameters ask.
ml::vec3f FindTop(const TelescopicPlan& plan);

/// The control curves of the bar as the parameters have it.
Result<abutments::Rings> StartCurves(const TelescopicPlan& plan);
/// Another margin line takes the bar along with all that the user has shaped.
void MoveMargin(TelescopicPlan& plan, std::vector<ml::vec3f> margin);
/// What a finished bar has above its shoulder: there the denture slides. Null when it was moved away.
xPolyDataPtr TakeWall(const TelescopicPlan& plan, xPolyData& bar);
/// After one of them was moved the others follow it where the denture wouldn't come off any more.
void KeepTaper(const TelescopicPlan& plan, abutments::Rings& curves, std::size_t moved);

/// The closed body, down to the gum, which may be null. A narrow one gets a smaller diameter in the plan, so that its
/// top stays in one piece. Fails when there is no room for a wall.
Result<xPolyDataPtr> MakeTelescopicBar(TelescopicPlan& plan, xPolyData* gum, Job& job = Job::Silent());

}  // namespace bars
