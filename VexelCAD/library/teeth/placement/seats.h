#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"

/// The parts of PlaceCrowns.
namespace teeth {

/// One place for a crown, in a frame of its own: z out of the gum, x to the tongue, y along the row.
struct Seat {
    int tooth = 0;
    bool isPontic = false;
    ToothPose frame;              ///< rigid; its origin is the margin's middle
    std::vector<ml::vec3d> line;  ///< the margin in it
    double low = 0, high = 0;     ///< the gap along y
    bool hasLow = false, hasHigh = false;
    /// Beyond that a pontic would stand in the wall of a crown beside it.
    double leastLow = -1e9, mostHigh = 1e9;
    double top = 0;                ///< as the teeth that are left let expect; 0 without any
    std::optional<double> edge{};  ///< of a front tooth, along x: the row of the others' edges
    std::optional<double> bulk{};  ///< of a back tooth from cheek to tongue, as a share of the library's

    /// Above the margin or a little beside it; there the surface of neighbours looks at this place.
    bool IsStump(const ml::vec3d& p, const ml::vec3d& normal) const;

private:
    bool Encloses(const ml::vec3d& p, double scale) const;
};

/// What is lower over the margin isn't a neighbour's crown.
inline constexpr double kLeastHeight = 2.5;

struct Seats {
    std::vector<Seat> all;            ///< as the sites
    ml::rtree::triangles neighbours;  ///< and gum: the scan without the prepared teeth
};
Result<Seats> FindSeats(std::span<const CrownSite> sites, xPolyData* jaw, Job& job);

/// Gives pontics a round margin on the gum between the two nearest prepared teeth.
Status FindRoomForPontics(std::span<CrownSite> sites, xPolyData* jaw);

ml::vec3d Mean(std::span<const ml::vec3f> points);

}  // namespace teeth
