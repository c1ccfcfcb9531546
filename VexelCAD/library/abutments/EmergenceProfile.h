#pragma once

#include <optional>

#include "VexelCAD/library/abutments/Rings.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// How the profile leaves its ends: 0 goes on as it came, above that steeper, below that flatter.
struct TEmergencyProfileParams {
    float TopShape = 0, BottomShape = 0;
    bool operator==(const TEmergencyProfileParams&) const = default;
};

namespace abutments {

/// The surface on which an abutment comes out of the gum, from the implant's platform to its margin.
struct Profile {
    Rings controls;  ///< the last is the margin
    TEmergencyProfileParams shape;
    bool operator==(const Profile&) const = default;
};

/// A margin for a new abutment: about `radius` wide, and `depth` below the gum that the scan has around the implant, or
/// less where that is thin. It is narrower where a neighbour stands, or where the gum falls off below the implant.
/// Fails when there is no gum.
Result<Ring> FindMargin(xPolyData* scan, const Seat& seat, float radius, float depth);
/// A margin along a closed line that was traced on the gum. Fails when it doesn't run around the implant.
Result<Ring> TakeMargin(std::span<const ml::vec3f> line, const Seat& seat);
/// How far the margin stands out of the gum at most, as it does where the implant does; 0 when it is under it.
double FindBareMargin(xPolyData* scan, const Seat& seat, const Ring& margin);
/// A profile that widens evenly up to a margin.
Profile StartProfile(const Seat& seat, const Ring& margin);

/// The rings of the surface, with the platform first and the margin last.
Rings SampleProfile(const Seat& seat, const Profile& profile);
/// Smooth curves from the points of the first ring through those of all others, with rings between them.
Rings Connect(const Rings& rings, const ml::vec3f& axis, const TEmergencyProfileParams& shape);

/// The gum over or under a place of the frame, up to `below` under its middle. Overhanging neighbours don't count.
std::optional<double> GumHeight(xPolyData* scan, const Frame& frame, const ml::vec3d& place, double below = 2);
/// Where a closed curve is farthest out on a level way of unit length; nothing when it doesn't run around the middle.
std::optional<ml::vec3d> FindPassing(std::span<const ml::vec3d> curve, const ml::vec3d& way);

/// The scan without what the margin encloses, which is the scan body and the gum that gives way.
Result<xPolyDataPtr> OpenGum(xPolyData* scan, const Seat& seat, const Ring& margin);
/// The same, which then lies against the abutment: from the opening's edge it goes down to the margin.
xPolyDataPtr LeadToMargin(xPolyData* open, const Seat& seat, const Ring& margin);

}  // namespace abutments
