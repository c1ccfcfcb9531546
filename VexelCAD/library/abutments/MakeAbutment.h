#pragma once

#include <optional>

#include "VexelCAD/library/abutments/EmergenceProfile.h"
#include "VexelCAD/library/abutments/Post.h"
#include "VexelCAD/library/abutments/ScrewChannel.h"

/// A slot with round ends, which is cut out of an abutment so that its crown can't turn. Lengths in mm.
struct TAbutmentNotchParams {
    float Thickness = 1, Width = 3, Height = 4;
    float Roundness = 0.5f;  ///< of the edge around its bottom
    float CutRoundness = 0;  ///< of the edges that it leaves on the abutment
    bool Subtract = true;    ///< otherwise it is added
    bool operator==(const TAbutmentNotchParams&) const = default;
};

namespace abutments {

/// All that the shape of one abutment comes from. It lies in the frame of the scan.
struct Plan {
    Seat seat;
    Profile profile;
    Rings post;           ///< its control rings
    ml::vec3f direction;  ///< along which a crown comes off
    TAbutmentParams params;
    TPillarParams channel;
    int type = 0;  ///< as the implant's library tells it; only 0 is screwed on through a channel
    std::vector<TAbutmentNotchParams> notches;
    std::vector<FlatTop> flatTops;  ///< of an anatomical abutment
    /// By how much the user has pulled such a one, at even steps around: outwards, nothing, and up.
    std::vector<ml::vec3f> pulled;
    bool operator==(const Plan&) const = default;
};

/// What a seat becomes when a base stands in the implant: its widest place, from which restorations rise.
Seat SeatOn(xPolyData* base, const Seat& implant);

/// The outside of a base that stands in the implant, above its widest place, which is the border: what a crown is
/// cemented onto. Its top is closed, and round above the base: a milling tool gets into no sharp corner. For a crown
/// that comes off along another `direction` than the axis, the border reaches out to what stands over it.
xPolyDataPtr MakeBaseStump(xPolyData* base, const Seat& seat, const std::optional<ml::vec3f>& direction = {});

/// What of an abutment covers a base, by the usual wall: as high as `top`, and `radius` around the seat's axis.
struct Cover {
    double radius = 0, top = 0;
};
Cover FindCover(xPolyData* base, const Seat& seat);

/// How high the post has to be above the margin, so that it covers the base.
float HeightOver(xPolyData* base, const Plan& plan);
/// Widens the post where it would leave less than the usual wall around an upright channel or over the base, which may
/// be null. The margin has to give it room there.
void KeepWalls(Plan& plan, xPolyData* base);

/// The rings of an anatomical abutment: cut back by `ShrinkValue` everywhere from the crown that it will carry, and by
/// its flat tops. It covers the base, which may be null, and the wall around the channel.
Result<Rings> MakeAnatomicalPost(const Plan& plan, xPolyData* crown, xPolyData* base);
/// Places on its surface by which the user pulls it, and what becomes of it when they are elsewhere. Towards the margin
/// it keeps its shape.
Ring FindRim(const Plan& plan);
void MoveRim(Plan& plan, const Ring& rim);

/// What fills the gum, from the platform to the margin.
xPolyDataPtr MakeProfileSurface(const Plan& plan);
/// The outside above the margin, which is its border: what a crown sits on.
xPolyDataPtr MakePostSurface(const Plan& plan);
/// The body without its channel.
xPolyDataPtr MakeOutside(const Plan& plan);
/// One for each of the plan's notches, where the user has put it; null where it was deleted.
using Notches = std::vector<xPolyData*>;
/// Any body that stands where the plan says, with them.
Result<xPolyDataPtr> CutNotches(xPolyDataPtr body, const Plan& plan, const Notches& notches, Job& job = Job::Silent());
/// The closed body that is milled, with its channel and with room for the base, which may be null. Notches end before
/// they get there. Fails where a wall becomes too thin.
Result<xPolyDataPtr> MakeAbutment(const Plan& plan, xPolyData* base, Job& job = Job::Silent(),
                                  const Notches& notches = {});
/// The surface above the margin with its notches, and with the wall around a leaning channel: what a crown is made for.
/// Its border is the margin.
Result<xPolyDataPtr> MakeStump(const Plan& plan, xPolyData* base, const Notches& notches, Job& job = Job::Silent());
/// The thinnest wall beside the channel, in mm.
float FindThinnestWall(const Plan& plan);

/// The curves along which two surfaces meet.
std::vector<Ring> FindMeetings(xPolyData* first, xPolyData* second);
/// Where the channel comes out of the abutment, below and on top.
std::pair<Ring, Ring> FindScrewMargins(const Plan& plan);
/// The same for the wall around it.
std::pair<Ring, Ring> FindTubeMargins(const Plan& plan);
/// Takes the channel out of what stands on the abutment; a crown beside it, or one that it only grazes, stays as it is.
Result<xPolyDataPtr> CutScrewAccess(xPolyData* crown, const Plan& plan, Job& job = Job::Silent());

/// What makers of implants limit. Heights are measured from the platform along its axis.
struct Measures {
    float Height, PostHeight;
    float MarginDiameter, MarginHeight;  ///< the largest,
    float LeastDiameter, LeastHeight;    ///< and the least of the same margin
    float Angulation;                    ///< between the implant and the way in which a crown comes off
    float ExtrusionAngulation;           ///< of the cone that the wall is part of
};
/// Before there is a post only the margin is measured.
Measures Measure(const Plan& plan);
/// The same, but with the height and the width of a body that was changed after it was made.
Measures Measure(const Plan& plan, xPolyData* body);

}  // namespace abutments
