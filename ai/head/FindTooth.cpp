#include "ai/head/FindTooth.h"

#include <algorithm>
#include <cmath>

#include "ai/head/Clumps.h"
#include "ai/head/GrowTeeth.h"
#include "ai/head/ToothRow.h"

namespace ai {
namespace {

constexpr std::uint8_t kNeighbour = 255;

/// Which way the row runs at a place, seen from above, and how much longer than wide it is there.
struct Course {
    ml::vec3d along;
    double ratio;
};

Course CourseOf(const std::vector<ml::vec3d>& places, const ml::vec3d& middle, double reach) {
    double xx = 0, xy = 0, yy = 0, x = 0, y = 0, count = 0;
    for (const ml::vec3d& p : places) {
        const double dx = p.x - middle.x, dy = p.y - middle.y;
        if (std::hypot(dx, dy) > reach) continue;
        x += dx, y += dy, xx += dx * dx, xy += dx * dy, yy += dy * dy, ++count;
    }
    xx = xx / count - x * x / count / count, yy = yy / count - y * y / count / count;
    xy = xy / count - x * y / count / count;
    const double mean = (xx + yy) / 2, off = std::hypot((xx - yy) / 2, xy), angle = std::atan2(2 * xy, xx - yy) / 2;
    return {{std::cos(angle), std::sin(angle), 0}, std::sqrt((mean + off) / std::max(mean - off, 1e-6))};
}

/// The voxels that hang together with what lies at the place, or at most `reach` mm beside it.
std::vector<std::uint32_t> ClumpAt(const Grid& grid, std::vector<std::uint8_t>& inside, const ml::vec3d& place,
                                   double reach) {
    std::vector<std::uint32_t> nearest;
    for (Clump& clump : TakeClumps(grid, inside))
        for (const std::uint32_t voxel : clump.voxels)
            if (const double away = ml::length(grid.Place(voxel) - place); away < reach) {
                reach = away;
                if (nearest.size() != clump.voxels.size()) nearest = clump.voxels;
            }
    return nearest;
}

}  // namespace

Status FindTooth(const Grid& grid, std::span<const std::uint8_t> likely, int number, const ml::vec3d& place,
                 std::span<std::uint8_t> teeth) {
    constexpr double beside = 1.5, slice = 3, least = 50;  // mm, mm, mm3
    std::vector<std::uint8_t> inside(likely.size());
    for (std::size_t i = 0; i < inside.size(); ++i) inside[i] = likely[i] > kSurely && !teeth[i];
    const std::vector<std::uint32_t> clump = ClumpAt(grid, inside, place, beside);

    // Roots lean into their neighbours' places: only what lies level with the click tells them apart.
    std::vector<std::uint32_t> level;
    std::vector<ml::vec3d> places;
    for (const std::uint32_t i : clump)
        if (const ml::vec3d p = grid.Place(i); std::abs(p.z - place.z) < slice) level.push_back(i), places.push_back(p);
    const double width = WidthOf(number);
    if (!places.empty()) {
        constexpr double row = 1.42;  // as long as that, it is more than one tooth
        const Course course = CourseOf(places, place, 1.7 * width);
        for (std::size_t n = 0; n < level.size(); ++n) {
            const ml::vec3d away(places[n].x - place.x, places[n].y - place.y, 0);
            if (ml::length(away) < width / 4)
                teeth[level[n]] = std::uint8_t(number);
            else if (course.ratio > row && std::abs(ml::dot(away, course.along)) > .75 * width)
                teeth[level[n]] = kNeighbour;
        }
        GrowTeeth(grid, likely, teeth);
    }
    const double volume = double(std::ranges::count(teeth, std::uint8_t(number))) * std::pow(grid.spacing, 3);
    if (volume < least) return Fail(Failure::Kind::NoResult, "There is no tooth at this place of the CT.");
    return {};
}

}  // namespace ai
