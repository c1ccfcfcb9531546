/*
 * Measures how deep teeth are from cheek to tongue and estimates from this how large a back
 * tooth's crown should be. DepthOf takes a thin band of points below a tooth's top and measures
 * its extent along x. BulkBeside compares this for the neighbours in the scan with the same teeth
 * in the library, and FindBulk weighs the result against the size of the margin.
 */
#include "VexelCAD/library/teeth/placement/depths.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kBelow = 2, kBand = .6, kHalf = 1.5;  ///< mm from its top, around that, and along the row
constexpr double kNoise = .02;                         ///< of the points

// Reorders the values, which must not be empty. Of 101 values, a share of .02 picks the third
// smallest.
double At(std::vector<double>& values, double share) {
    const auto at = values.begin() + static_cast<long>(share * static_cast<double>(values.size() - 1));
    std::ranges::nth_element(values, at);
    return *at;
}

std::vector<vec3d> LibraryPoints(int tooth) {
    std::vector<vec3d> points;
    if (const auto found = FindLibraryTooth(tooth))
        for (const vec3f& p : (*found)->crown->Points()) points.emplace_back(p);
    return points;
}

/// Of the teeth beside it, the nearer one counts more.
std::optional<double> BulkBeside(std::span<const vec3d> around, int tooth, int before, int after) {
    constexpr double Least = .75, Most = 1.25, Across = 8, Near = 10;  // of the library's; mm
    double sum = 0, weights = 0;
    for (const int side : {-1, 1}) {
        const int next = side < 0 ? before : after;
        if (next == tooth || PlaceOf(next) <= 3) continue;  // canines vary, and are thin there
        double first = 1e9;
        std::vector<vec3d> crown;
        for (const vec3d& q : around) {
            if (q.y * side > 0 && q.z > kLeastHeight) first = std::min(first, std::hypot(q.x, q.y));
            if (std::abs(q.x) < Across) crown.push_back(q);
        }
        if (first > Near) continue;
        const double width = generic_teeth::CrownForm::Of(PlaceOf(next), IsUpper(next)).width;
        // The neighbour's middle isn't known, so it is assumed half a usual width beyond its
        // nearest point.
        const auto depth = DepthOf(crown, side * (first + width / 2)), usual = DepthOf(LibraryPoints(next), 0);
        if (!depth || !usual) continue;
        const double bulk = depth->Size() / usual->Size();
        if (bulk < Least || bulk > Most) continue;
        // Gaps of 1 and 3 mm weigh .5 and .1, so bulks of 1.1 and .9 give .64 / .6 = 1.07.
        const double weight = 1 / (1 + first * first);
        sum += weight * bulk, weights += weight;
    }
    return weights > 0 ? std::optional(sum / weights) : std::nullopt;
}

}  // namespace

std::optional<ToothDepth> DepthOf(std::span<const vec3d> points, double y, double height) {
    constexpr std::size_t Few = 12;
    std::vector<double> heights, sides;
    for (const vec3d& p : points)
        if (std::abs(p.y - y) < kHalf) heights.push_back(p.z);
    if (heights.size() < Few) return {};
    // The top half percent is left out, so that a few stray points don't lift the band. Dividing
    // by `height` turns mm into the frame's units: 2 mm are 1.6 at a height of 1.25.
    const double middle = At(heights, 1 - kNoise / 4) - kBelow / height;
    for (const vec3d& p : points)
        if (std::abs(p.y - y) < kHalf && std::abs(p.z - middle) < kBand / height) sides.push_back(p.x);
    if (sides.size() < Few) return {};
    const double low = At(sides, kNoise);
    return ToothDepth{low, At(sides, 1 - kNoise)};
}

std::optional<double> FindBulk(const Seat& seat, std::span<const vec3d> around, int before, int after) {
    constexpr double Bulge = .3;    // mm, of a crown over its margin
    constexpr double Spare = 1.05;  // it loses some of that where it is drawn to the margin
    const std::vector<vec3d> library = LibraryPoints(seat.tooth);
    if (library.empty()) return {};
    const auto reach = [](std::span<const vec3d> points) {
        const auto ends = std::ranges::minmax(points, {}, &vec3d::x);
        return ends.max.x - ends.min.x;
    };
    const double own = (reach(seat.line) + Bulge) / reach(library);
    const auto beside = BulkBeside(around, seat.tooth, before, after);
    // A margin of 8.5 on a library tooth of 11 gives 8.8 / 11 = .8; with .95 beside it the result
    // is 1.05 * .95, about 1. Without usable neighbours it is 1.05 * .8 = .84.
    return Spare * std::max(own, beside.value_or(own));  // margins at the neck are narrower than their crowns
}

}  // namespace teeth
