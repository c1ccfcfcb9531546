/*
 * Tells the teeth of one jaw apart by treating the row as a bent bar that is cut across. Course
 * finds a line along the arch on a coarse grid, Follow moves it into the middle of the teeth, and
 * Project gives each voxel of the row its nearest point on it. The cross-section along that line
 * is divided into spans, the middle of each span is marked with its number, and GrowTeeth hands
 * out the rest. `along` runs parallel to `row`, so neither may be reordered alone. PartsOf cuts
 * the finished marks into one small grid for each tooth.
 */
#include "ai/head/FindTeeth.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "ai/head/FindArch.h"
#include "ai/head/GrowTeeth.h"
#include "ai/head/Lines.h"
#include "ai/head/ToothRow.h"

namespace ai {
namespace {

constexpr double kStep = .25;  // mm along the arch

/// The course of the row, from the patient's left, and beyond its last teeth.
Result<Line> Course(const Grid& grid, std::span<const std::uint8_t> likely, Jaw jaw) {
    // At .4 mm a block is 3 voxels wide and half is 1, which puts a coarse voxel's place in the
    // middle of its block.
    const int block = std::max(1, int(std::lround(1.2 / grid.spacing)));
    const double half = (block - 1) / 2.;
    TissueMap coarse;
    coarse.grid = {{}, grid.spacing * block, grid.Place(half, half, half)};
    for (int axis = 0; axis < 3; ++axis) coarse.grid.size[axis] = std::max(1, grid.size[axis] / block);
    coarse.likely.assign(5, std::vector<std::uint8_t>(coarse.grid.Count()));
    // A tissue's value less one is its index in `likely`. The other four stay 0.
    auto& teeth = coarse.likely[static_cast<int>(jaw == Jaw::Upper ? Tissue::UpperTeeth : Tissue::LowerTeeth) - 1];
    ml::alg::parallel_for(
        long(teeth.size()),
        [&](long i) {
            const auto [x, y, z] = coarse.grid.Voxel(i);
            int sum = 0;
            for (int c = 0; c < block; ++c)
                for (int b = 0; b < block; ++b)
                    for (int a = 0; a < block; ++a)
                        sum += likely[grid.At(std::min(x * block + a, grid.size[0] - 1),
                                              std::min(y * block + b, grid.size[1] - 1),
                                              std::min(z * block + c, grid.size[2] - 1))];
            teeth[i] = std::uint8_t(sum / (block * block * block));
        },
        256);
    constexpr double missing = 12;  // mm: two molars
    auto course = FindCourse(coarse, jaw, missing);
    if (!course) return course;
    constexpr double beyond = 30;  // mm: a tooth may stand behind a gap
    Line row = Evenly(*course, std::max(2, int(Length(*course))));
    // The points are about 1 mm apart, so the directions are taken over some 5 mm, which a single
    // crooked point sways less. Both point outwards; short rows use what they have.
    const ml::vec3d first = ml::normalized(row[0] - row[std::min<std::size_t>(5, row.size() - 1)]),
                    last = ml::normalized(row.back() - row[row.size() - std::min<std::size_t>(6, row.size())]);
    row.insert(row.begin(), row.front() + first * beyond);
    row.push_back(row.back() + last * beyond);
    std::ranges::reverse(row);
    // One point more than there are steps: 100 mm give 401 points. FindTeeth relies on this
    // spacing when it turns an index into mm by multiplying with kStep.
    return Evenly(row, int(Length(row) / kStep) + 1);
}

/// The nearest point of the course, seen from above.
int Nearest(const Line& course, const ml::vec3d& p) {
    int nearest = 0;
    double best = 1e18;
    for (int i = 0; i < int(course.size()); ++i) {
        const double dx = course[i].x - p.x, dy = course[i].y - p.y, away = dx * dx + dy * dy;
        if (away < best) best = away, nearest = i;
    }
    return nearest;
}

/// Where each voxel of the row lies along the course.
std::vector<int> Project(const Grid& grid, const Line& course, const std::vector<std::uint32_t>& row) {
    std::vector<int> along(row.size());
    ml::alg::parallel_for(
        long(row.size()), [&](long i) { along[i] = Nearest(course, grid.Place(row[i])); }, 256);
    return along;
}

/// Leads the course through the middle of the teeth: a smooth curve cuts corners, and there they would be too narrow.
Line Follow(const Grid& grid, const Line& course, const std::vector<std::uint32_t>& row) {
    // Each point moves by the mean sideways offset of the voxels up to 32 points (8 mm) away on
    // either side, so a single odd tooth can't kink the course.
    const int count = int(course.size()), reach = int(8 / kStep);
    std::vector<ml::vec3d> sums(count);
    std::vector<double> voxels(count);
    const std::vector<int> along = Project(grid, course, row);
    for (std::size_t i = 0; i < row.size(); ++i)
        sums[along[i]] += grid.Place(row[i]) - course[along[i]], ++voxels[along[i]];
    Line followed = course;
    for (int i = 0; i < count; ++i) {
        ml::vec3d aside;
        // Starting at 1 avoids a division by 0 and leaves the course as it is where there are no
        // voxels. Three voxels 2 mm aside move it by 6 / 4 = 1.5 mm.
        double all = 1;
        for (int k = std::max(0, i - reach); k <= std::min(count - 1, i + reach); ++k)
            aside += sums[k], all += voxels[k];
        followed[i] += ml::vec3d(aside.x, aside.y, 0) / all;
    }
    // The moved points are no longer evenly spaced and their number can change, so earlier
    // projections don't fit the new course.
    return Evenly(followed, int(Length(followed) / kStep) + 1);
}

/// At which half of the row's voxels lie higher.
double HalfHeight(const Grid& grid, std::vector<std::uint32_t> row) {
    // `row` is a copy, because nth_element reorders it and the caller's must keep matching
    // `along`.
    const auto half = row.begin() + std::ptrdiff_t(row.size() / 2);
    std::ranges::nth_element(row, half);  // they are counted upwards
    return half == row.end() ? 0 : grid.Place(*half).z;
}

}  // namespace

Result<std::vector<std::uint8_t>> FindTeeth(const Grid& grid, std::span<const std::uint8_t> likely, Jaw jaw, Job& job,
                                            ToothGaps gaps) {
    const auto rough = Course(grid, likely, jaw);
    if (!rough) return tl::unexpected(rough.error());
    std::vector<std::uint32_t> row;
    for (std::size_t i = 0; i < likely.size(); ++i)
        if (likely[i] > kSurely) row.push_back(std::uint32_t(i));
    const Line course = Follow(grid, *rough, row);
    const std::vector<int> along = Project(grid, course, row);
    if (job.IsCancelled()) return Cancelled();

    std::vector<double> thin(course.size()), section(course.size());
    const bool byRoots = gaps == ToothGaps::Roots;
    // With roots alone about half of the voxels count, so each counts twice to keep the section
    // near that of whole teeth.
    const double neck = HalfHeight(grid, row), share = byRoots ? 2 : 1;
    // Roots point away from the bite: above the neck in the upper jaw, below it in the lower.
    const auto isRoot = [&](std::size_t i) { return (grid.Place(row[i]).z > neck) == (jaw == Jaw::Upper); };
    for (std::size_t i = 0; i < row.size(); ++i)
        if (!byRoots || isRoot(i)) thin[along[i]] += share * grid.spacing * grid.spacing * grid.spacing / kStep;
    // Smoothed over half a millimetre: voxels are larger than the steps.
    for (int i = 0; i < int(thin.size()); ++i)
        for (int k = -2; k <= 2; ++k) section[i] += thin[std::clamp(i + k, 0, int(thin.size()) - 1)] / 5;
    // The foremost point of the course stands for the middle of the arch, from which DivideRow
    // gets its distance in mm.
    const auto front = std::ranges::min_element(course, {}, &ml::vec3d::y);
    const std::vector<ToothSpan> spans = DivideRow(section, kStep, double(front - course.begin()) * kStep, jaw);
    if (spans.empty()) return Fail(Failure::Kind::NoResult, "No teeth were found in the CT.");

    // Roots lean into their neighbours' places, the middles of crowns don't.
    std::vector<std::uint8_t> teeth(likely.size());
    for (const ToothSpan& span : spans) {
        // `core` reaches a fifth of the width to either side: a span from 10 to 20 mm is marked
        // between 13 and 17, well off its neighbours.
        const double middle = (span.from + span.to) / 2, core = (span.to - span.from) / 5;
        double lowest = 1e9, highest = -1e9;
        const auto inside = [&](std::size_t i) { return std::abs(along[i] * kStep - middle) < core; };
        for (std::size_t i = 0; i < row.size(); ++i)
            if (inside(i)) {
                const double z = grid.Place(row[i]).z;
                lowest = std::min(lowest, z), highest = std::max(highest, z);
            }
        // Half the height of this tooth's own core, so that a tilted row doesn't matter. The crown
        // is the upper half in the lower jaw and the lower half in the upper.
        const double half = (lowest + highest) / 2;
        for (std::size_t i = 0; i < row.size(); ++i)
            if (inside(i) && (byRoots ? isRoot(i) : (grid.Place(row[i]).z > half) == (jaw == Jaw::Lower)))
                teeth[row[i]] = std::uint8_t(span.number);
    }
    if (job.IsCancelled()) return Cancelled();
    GrowTeeth(grid, likely, teeth);
    return teeth;
}

std::map<int, ToothPart> PartsOf(const Grid& grid, std::span<const std::uint8_t> likely,
                                 std::span<const std::uint8_t> teeth) {
    struct Extent {
        // Starts inside out, so that the first voxel sets both corners.
        std::array<int, 3> lo{1 << 30, 1 << 30, 1 << 30}, hi{-1, -1, -1};
    };
    std::map<int, Extent> extents;
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        if (!teeth[i]) continue;
        Extent& extent = extents[teeth[i]];
        const auto voxel = grid.Voxel(i);
        for (int axis = 0; axis < 3; ++axis) {
            // One voxel of margin, as far as the grid goes, leaves room for the fading rim.
            extent.lo[axis] = std::min(extent.lo[axis], std::max(0, voxel[axis] - 1));
            extent.hi[axis] = std::max(extent.hi[axis], std::min(grid.size[axis] - 1, voxel[axis] + 1));
        }
    }
    std::map<int, ToothPart> parts;
    for (const auto& [number, extent] : extents) {
        const auto& [lo, hi] = extent;
        ToothPart& part = parts[number];
        part.grid = {
            {hi[0] - lo[0] + 1, hi[1] - lo[1] + 1, hi[2] - lo[2] + 1}, grid.spacing, grid.Place(lo[0], lo[1], lo[2])};
        part.likely.resize(part.grid.Count());
        // Voxels of other teeth stay 0. Unmarked ones are capped at 127, which is below half of
        // 255, so the tooth's surface can't wander into them.
        for (std::size_t i = 0; i < part.likely.size(); ++i) {
            const auto [x, y, z] = part.grid.Voxel(i);
            const std::size_t from = grid.At(lo[0] + x, lo[1] + y, lo[2] + z);
            // Around a tooth it fades out; its neighbours end it.
            if (teeth[from] == number || !teeth[from])
                part.likely[i] = std::min<std::uint8_t>(likely[from], teeth[from] ? 255 : 127);
        }
    }
    return parts;
}

}  // namespace ai
