#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Joining the crowns of one jaw to a bridge. Crowns are closed bodies that lie in the patient; they are only read.
/// `up` leads out of the gum. Lengths in mm.
namespace bridges {

/// A closed outline: how far it reaches from its middle at even angles, beginning across the arch and going upwards.
using Outline = std::vector<float>;
/// `angle` in radians. Between its values the outline is round.
double ReachAt(const Outline& outline, double angle);
/// Of a polygon, with x across the arch and y upwards. Its size doesn't count: the outline fills a square of two mm.
/// Empty when the polygon doesn't enclose its own middle.
Outline ShapeOf(std::span<const std::array<double, 2>> polygon);

/// A bar between two neighbours. Where it ends it widens and follows their surfaces.
struct Connector {
    std::array<ml::vec3f, 3> points;  ///< on the first crown, in the middle, on the second
    ml::vec3f along;                  ///< from the first to the second: the section in the middle lies across it
    ml::vec3f up;
    ml::vec3f facing;                   ///< where the section in the middle looks, when it is turned; zero: along
    float width = 1.2f, height = 1.2f;  ///< half of the section's, across the arch and upwards
    Outline shape;                      ///< of the section, which fills its size; empty: an ellipse
    /// Drawn by hand around each of the points, in mm, in place of what the section makes; empty: none.
    std::array<Outline, 3> contours;
    bool operator==(const Connector&) const = default;
};

/// Where the two come nearest over the whole section, with its lower edge clear of the margins between them, and the
/// connector clear of the crowns' `insides` and of the other jaw, which may be null. The section has that many mm2, or
/// the most that ends on both crowns.
Result<Connector> FindConnector(xPolyData* first, xPolyData* second, const ml::vec3f& up,
                                std::span<const ml::vec3f> margins, float area = 5,
                                std::span<xPolyData* const> insides = {}, xPolyData* otherJaw = nullptr);
/// The same after its points were dragged: the ends lie on the crowns again.
Connector Settled(Connector connector, xPolyData* first, xPolyData* second);

struct ConnectorBody {
    xPolyDataPtr body;  ///< closed; its ends lie just below the surfaces of the crowns
    float section = 0;  ///< its thinnest, in mm2
    /// Where it leaves the first crown, in the middle, and where it reaches the second one. All turn alike, and begin
    /// across the arch.
    std::array<std::vector<ml::vec3f>, 3> contours;
};
/// Fails where one of the crowns isn't in front of the connector, or where that would reach one of their `insides`.
/// Where the section in the middle is turned into a crown, the end there goes deeper.
Result<ConnectorBody> MakeConnector(const Connector& connector, xPolyData* first, xPolyData* second,
                                    std::span<xPolyData* const> insides = {});

/// The section at each point of a connector's body, in mm2; within the crowns that at its end. Empty for another body.
std::vector<float> SectionsAlong(const Connector& connector, xPolyData* body);

/// The area that the plane cuts out of a closed body.
double SectionArea(xPolyData* body, const ml::vec3d& point, const ml::vec3d& normal);
/// The area in which two bodies pass through each other, seen along a direction; 0 when they don't.
Result<double> CommonSection(xPolyData* first, xPolyData* second, const ml::vec3f& along, Job& job = Job::Silent());

/// Crowns and connectors as one closed body in one piece.
Result<xPolyDataPtr> Unite(const std::vector<xPolyData*>& crowns, const std::vector<xPolyData*>& connectors,
                           Job& job = Job::Silent());

struct Link {
    const Connector* connector;
    xPolyData* body;
};
/// Rounds the edges at which crowns and connectors meet in their bridge, except near `keep`, which may be null. An edge
/// stays as it is where that would harm the body or make the connector thinner.
Status RoundSeams(xPolyDataPtr& bridge, const std::vector<xPolyData*>& crowns, const std::vector<Link>& links,
                  xPolyData* keep, Job& job = Job::Silent());

/// Cuts a pontic so far that it is `distance` above the gum, or presses into it when that is negative.
Result<xPolyDataPtr> RestOnGum(xPolyData* pontic, xPolyData* jaw, const ml::vec3f& up, float distance,
                               Job& job = Job::Silent());

}  // namespace bridges
