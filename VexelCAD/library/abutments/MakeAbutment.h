#pragma once

#include "VexelCAD/library/abutments/EmergenceProfile.h"
#include "VexelCAD/library/abutments/Post.h"
#include "VexelCAD/library/abutments/ScrewChannel.h"

/// A slot with round ends, which is cut out of an abutment so that its crown can't turn. Lengths in mm.
struct TAbutmentNotchParams {
    float Thickness = 1, Width = 3, Height = 4;
    float Roundness = 0.5f;  ///< of the edge around its bottom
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
    TAbutmentNotchParams notch;
    bool operator==(const Plan&) const = default;
};

/// What a seat becomes when a base stands in the implant: its widest place, from which restorations rise.
Seat SeatOn(xPolyData* base, const Seat& implant);

/// How high the post has to be above the margin, so that it covers the base.
float HeightOver(xPolyData* base, const Plan& plan);

/// What fills the gum, from the platform to the margin.
xPolyDataPtr MakeProfileSurface(const Plan& plan);
/// The outside above the margin, which is its border: what a crown sits on.
xPolyDataPtr MakePostSurface(const Plan& plan);
/// The body without its channel.
xPolyDataPtr MakeOutside(const Plan& plan);
/// The closed body that is milled, with its channel and with room for the base. That and the notch may be null.
Result<xPolyDataPtr> MakeAbutment(const Plan& plan, xPolyData* base, Job& job = Job::Silent(),
                                  xPolyData* notch = nullptr);

/// The curves along which two surfaces meet.
std::vector<Ring> FindMeetings(xPolyData* first, xPolyData* second);
/// Where the channel comes out of the abutment, below and on top.
std::pair<Ring, Ring> FindScrewMargins(const Plan& plan);
/// Takes the channel out of what stands on the abutment; a crown beside it stays as it is.
Result<xPolyDataPtr> CutScrewAccess(xPolyData* crown, const Plan& plan, Job& job = Job::Silent());

/// What makers of implants limit. Heights are measured from the platform along its axis.
struct Measures {
    float Height, PostHeight;
    float MarginDiameter, MarginHeight;  ///< the largest
    float Angulation;                    ///< between the implant and the way in which a crown comes off
    float ExtrusionAngulation;           ///< of the cone that the wall is part of
};
/// Before there is a post only the margin is measured.
Measures Measure(const Plan& plan);

}  // namespace abutments
