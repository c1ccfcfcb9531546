#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// How the inside of a crown sits on its stump, and what its edge looks like. Lengths in mm.
struct TMilledBottomParams {
    float TightHeight = 1;   ///< width of the band along the margin that has no cement gap
    float Offset = 0.03f;    ///< the cement gap above that band
    float CustomOffset = 0;  ///< the gap in areas that the user drew
    float TightOffset = 0;   ///< the gap within the band
    bool ApplyTool = true;   ///< more room where the milling tool can't follow the stump
    bool FlatTool = false;   ///< the tool has a flat end
    float ToolDiameter = 1.04f;
    float ToolRoundness = 0.2f;  ///< radius of the tool's rim as a share of its own
    int FillIters = 10;          ///< how often the places are smoothed that only the tool needs
    /// The inside nowhere narrows towards the margin, so that on steep walls the gap reaches into the tight band.
    /// Otherwise that keeps its fit. The crown comes off either way.
    bool ExtendUndercuts = false;
    bool AllowUndercuts = false;
    float UndercutUpTo = 0.1f;       ///< how deep undercuts may stay when they are allowed
    float HorizontalOffset = 0.15f;  ///< the edge: straight outwards from the margin,
    float Angle = 1.0471976f;        ///< then rising by this angle in radians
    float AngledLength = 0.3f;       ///< for this length,
    float VerticalOffset = 0.01f;    ///< then along the direction
    float MinimalThickness = 0.4f;   ///< of the finished crown, from half a millimetre above the margin on
    bool operator==(const TMilledBottomParams&) const = default;
};

/// What the user drew on the prepared tooth to change the cement gap.
struct GapDrawing {
    std::vector<ml::vec3f> tightCurve;  ///< closed; the tight band ends here, whatever its height
    std::vector<ml::vec3f> customArea;  ///< places within the areas, not farther apart than points of the scan
    bool operator==(const GapDrawing&) const = default;
};

/// Making a crown, from the prepared surface of a tooth to the closed body. Everything lies in the frame of the scan.
/// `prepared` is what the margin line encloses of the scan, with its top; its border is the margin. `direction` leads
/// out of the tooth; the crown comes off along it. Inputs are only read.
namespace crowns {

/// What a crown sits on: it covers a stump, with an edge of its own around the margin; an inlay or onlay fills a cavity
/// and ends at the margin, flush with the tooth around it.
enum class Seat : int { Stump = 0, Cavity = 1 };

/// The direction in which the crown comes off most easily, near `start`, which leads out of the tooth. `prepared` may
/// hold several teeth, for a bridge.
Result<ml::vec3f> FindInsertionDirection(xPolyData* prepared, const ml::vec3f& start, Job& job = Job::Silent());

/// The surface on which the crown sits, and around it the crown's edge. It faces the crown, and its border is where the
/// outside begins. Fails when the stump holds the crown back.
Result<xPolyDataPtr> MakeCrownBottom(xPolyData* prepared, const ml::vec3f& direction, const TMilledBottomParams& params,
                                     Job& job = Job::Silent(), const GapDrawing& drawn = {}, Seat seat = Seat::Stump);

/// The closed curve `height` above the margin, measured along the surface: where the tight band ends, to be changed by
/// hand.
Result<std::vector<ml::vec3f>> FindTightCurve(xPolyData* prepared, float height);

/// The outside of a crown, drawn down to the bottom's border, on which its own then lies. A closed crown is opened
/// first. `preservation`: the larger, the less of the crown's shape changes (0 to 1). For a cavity only the part of the
/// crown above it is taken.
Result<xPolyDataPtr> MergeCrown(xPolyData* crown, xPolyData* bottom, const ml::vec3f& direction,
                                float preservation = 0.8f, Job& job = Job::Silent(), Seat seat = Seat::Stump);

/// What the outside has to leave free, so that the crown is nowhere thinner.
Result<xPolyDataPtr> MakeMinimalThickness(xPolyData* bottom, const ml::vec3f& direction, float thickness,
                                          Job& job = Job::Silent(), Seat seat = Seat::Stump);

struct FinishedCrown {
    xPolyDataPtr body;  ///< closed, in one piece, facing outwards
    float thinnest;     ///< its thinnest wall, measured where it stands clear of the edge
};

/// `outside` comes from MergeCrown and may have been changed since. Where it is thinner than `thickness` it grows
/// outwards; 0 leaves it as it is.
Result<FinishedCrown> FinishCrown(xPolyData* outside, xPolyData* bottom, const ml::vec3f& direction, float thickness,
                                  Job& job = Job::Silent(), Seat seat = Seat::Stump);

struct ThinWall {
    float thickness;
    ml::vec3f place;  ///< on the outside
};
/// The thinnest wall over that inside, of a body that was changed or joined with others since. Its edge doesn't count,
/// which is wider the thicker walls have to be.
ThinWall FindThinnestWall(xPolyData* body, xPolyData* bottom, Seat seat = Seat::Stump, float wanted = 0);

struct Obstacle {
    float depth = 0;  ///< 0: none
    ml::vec3f place;  ///< on the inside
};
/// Where the tooth is most in the way while the inside is lifted off along `way`, and by how much. The last half
/// millimetre before the margin doesn't count.
Obstacle FindObstacle(xPolyData* inside, xPolyData* prepared, const ml::vec3f& way, Job& job = Job::Silent());
/// Teeth give way by less than that.
inline constexpr float TightSeat = 0.05f;

}  // namespace crowns
