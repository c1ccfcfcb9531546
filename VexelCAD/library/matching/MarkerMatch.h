#pragma once

#include <functional>
#include <span>

#include "VexelCAD/library/matching/SurfaceMatch.h"

/// Markers that a prosthesis carries, found in a CT of it alone and again in the CT of the patient who wears it.
namespace ml::matching {

struct Spot {
    vec3d Place;
    double Peak = 0;  ///< of its voxels
};

/// A volume of 16-bit voxels, x fastest.
struct Voxels {
    std::span<const short> Values;
    std::array<int, 3> Size;
    std::array<double, 3> Spacing;
    vec3d Origin;  ///< of the first voxel
};

/// The middles of all bright bodies that are small enough for a marker, the brightest first.
std::vector<Spot> FindSpots(const Voxels& volume, int threshold);

struct MarkerMatch {
    Matrix Move{};
    int Pairs = 0;        ///< markers that were found again
    double Distance = 0;  ///< mean, of the pairs
};

enum class MarkerFault {
    TooFew,     ///< less than three markers, or less than half of them, were found again
    Apart,      ///< they stay more than a millimetre apart
    Mirrored,   ///< they only fit as a mirror image
    Ambiguous,  ///< they fit in several places alike
};

/// Finds the markers among other spots. `fault` tells why there is no match.
std::optional<MarkerMatch> MatchMarkers(std::span<const vec3d> markers, std::span<const vec3d> spots,
                                        MarkerFault& fault);

}  // namespace ml::matching
