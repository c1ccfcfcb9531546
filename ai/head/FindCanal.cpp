/*
 * Traces the nerve canal of one side of the lower jaw as a line of points from back to front. The
 * map is cut down to that side's columns, the canal's likelihood is blurred there, and the voxels
 * above kLeast are searched as a graph for the path that gathers most. That path is then centred,
 * smoothed, turned to start at the back, and refused if it doesn't run inward. All steps after the
 * cut use the grid `part`, whose shifted origin keeps places in the coordinates of the whole map.
 */
#include "ai/head/FindCanal.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <queue>

#include "ai/head/Clumps.h"
#include "ai/head/Lines.h"

namespace ai {
namespace {

constexpr float kLeast = .04f;  ///< less likely voxels are never passed
constexpr float kWorth = .2f;   ///< likelier ones make a way better, others worse

/// The columns of the map in which that side's canal can be.
struct Columns {
    // Half-open: `to` is the first column outside, so the width is to - from.
    int from = 0, to = 0;
    bool whole = false;  ///< the CT shows only one side

    Columns(const TissueMap& map, Side side) : to(map.grid.size[0]) {
        const Grid& grid = map.grid;
        std::vector<double> depths(grid.size[1]), columns(grid.size[0]);
        // Counts the voxels that look like lower jaw in the first `rows` rows, per y if axis is 1
        // and per x if it is 0. It adds to what the vector holds, hence the fill with zeros before
        // `columns` is counted again.
        const auto each = [&](int rows, std::vector<double>& sums, int axis) {
            for (int z = 0; z < grid.size[2]; ++z)
                for (int y = 0; y < rows; ++y)
                    for (int x = 0; x < grid.size[0]; ++x)
                        if (map.OfJaw(Jaw::Lower, grid.At(x, y, z)) > 127) ++sums[axis ? y : x];
        };
        each(grid.size[1], depths, 1);
        // The chin is what lies foremost; it tells the middle, also where the jaw is turned or cut off by the image.
        const int chin = Quantile(depths, .005), width = std::max(1, int(8 / grid.spacing));
        each(std::min(grid.size[1], chin + width), columns, 0);
        const int middle = Quantile(columns, .5);
        std::ranges::fill(columns, 0);
        each(grid.size[1], columns, 0);
        const int reach = int(15 / grid.spacing);
        // Leaving out 2% at each end keeps stray voxels from passing for a second side. At .5 mm
        // the jaw must reach 30 columns to both sides of the middle, or the full width is kept.
        whole = middle - Quantile(columns, .02) < reach || Quantile(columns, .98) - middle < reach;
        if (whole) return;
        (side == Side::Right ? to : from) = middle;
    }

private:
    // The first index at which the running sum exceeds that part of the total: {1, 2, 1} with .5
    // gives 1, as 1 + 2 > 2. If all sums are 0, it returns 0.
    static int Quantile(const std::vector<double>& sums, double part) {
        double total = 0, sum = 0;
        for (const double n : sums) total += n;
        for (std::size_t i = 0; i < sums.size(); ++i)
            if ((sum += sums[i]) > part * total) return int(i);
        return 0;
    }
};

/// Blurred as wide as a canal, so that single dark pores of the bone vanish.
std::vector<float> Blurred(const TissueMap& map, const Grid& part, int from) {
    std::vector<float> p(part.Count()), row;
    for (std::size_t i = 0; i < p.size(); ++i) {
        const auto [x, y, z] = part.Voxel(i);
        p[i] = map.At(Tissue::Canal, map.grid.At(from + x, y, z)) / 255.f;
    }
    // At .5 mm sigma is 1.6 voxels and reach 6, so 13 weights. The blur runs along one axis after
    // the other, which equals a blur with the whole cube but takes far fewer products.
    const double sigma = .8 / part.spacing;
    const int reach = int(4 * sigma + .5);
    std::vector<float> kernel;
    for (int i = -reach; i <= reach; ++i) kernel.push_back(float(std::exp(-.5 * i * i / sigma / sigma)));
    float sum = 0;
    for (const float k : kernel) sum += k;
    const std::array<std::size_t, 3> step{1, std::size_t(part.size[0]), std::size_t(part.size[0]) * part.size[1]};
    for (int axis = 0; axis < 3; ++axis) {
        const int n = part.size[axis];
        row.resize(n);
        for (std::size_t i = 0; i < p.size(); ++i) {
            if (part.Voxel(i)[axis] != 0) continue;
            // The copy is needed because p is overwritten while neighbours in the row still need
            // the old values.
            for (int a = 0; a < n; ++a) row[a] = p[i + a * step[axis]];
            for (int a = 0; a < n; ++a) {
                float value = 0;
                // Beyond the border the outermost value repeats, so the full sum is the right
                // divisor there too.
                for (int b = -reach; b <= reach; ++b) value += kernel[b + reach] * row[std::clamp(a + b, 0, n - 1)];
                p[i + a * step[axis]] = value / sum;
            }
        }
    }
    return p;
}

// The voxels above kLeast as a graph. They get numbers without gaps, so the arrays of a search
// need room for these alone; m_number leads from a voxel to its number, or to -1, and m_voxels
// back.
class Ways {
public:
    Ways(const Grid& grid, const std::vector<float>& p) : m_grid(grid), m_number(p.size(), -1) {
        for (std::size_t i = 0; i < p.size(); ++i) {
            if (p[i] <= kLeast) continue;
            m_number[i] = int(m_voxels.size());
            m_voxels.push_back(i);
            m_likely.push_back(p[i]);
        }
        // Steps reach up to two voxels along each axis, so a way can leap over a gap that is one
        // voxel wide.
        for (int z = -2; z <= 2; ++z)
            for (int y = -2; y <= 2; ++y)
                for (int x = -2; x <= 2; ++x)
                    if (x || y || z) m_steps.push_back({x, y, z, float(std::sqrt(x * x + y * y + z * z))});
    }

    struct Best {
        int end = -1;
        double gain = 0;
        std::vector<int> before;
    };
    /// The cheapest ways from one voxel to all others, and which of them gathers most.
    Best From(int start, Job& job) const {
        Best best{start, 0, std::vector<int>(m_voxels.size(), -1)};
        std::vector<float> cost(m_voxels.size(), std::numeric_limits<float>::max());
        std::vector<double> gain(m_voxels.size());
        std::priority_queue<std::pair<float, int>, std::vector<std::pair<float, int>>, std::greater<>> next;
        next.push({cost[start] = 0, start});
        while (!next.empty() && !job.IsCancelled()) {
            const auto [way, from] = next.top();
            next.pop();
            // A voxel is queued again whenever a cheaper way to it turns up; the dearer entries
            // are dropped here.
            if (way > cost[from]) continue;
            if (const int last = best.before[from]; last >= 0) {
                // The voxel before is settled already, so its gain is final. The step counts in
                // mm: 1 mm into a likelihood of .7 adds .5, into .1 it takes .1 away. So the best
                // end is where going on no longer pays.
                gain[from] = gain[last] + (m_likely[from] - kWorth) * ml::length(Place(from) - Place(last));
                if (gain[from] > best.gain) best.gain = gain[from], best.end = from;
            }
            const auto [x, y, z] = m_grid.Voxel(m_voxels[from]);
            for (const Step& step : m_steps) {
                const int i = x + step.x, j = y + step.y, k = z + step.z;
                if (i < 0 || j < 0 || k < 0 || i >= m_grid.size[0] || j >= m_grid.size[1] || k >= m_grid.size[2])
                    continue;
                const int to = m_number[m_grid.At(i, j, k)];
                if (to < 0) continue;
                const float there = way + (Cost(from) + Cost(to)) / 2 * step.length;
                if (there >= cost[to]) continue;
                best.before[to] = from;
                next.push({cost[to] = there, to});
            }
        }
        return best;
    }

    int Number(std::size_t voxel) const { return m_number[voxel]; }
    ml::vec3d Place(int number) const { return m_grid.Place(m_voxels[number]); }

private:
    struct Step {
        int x, y, z;
        float length;
    };
    // Per voxel of length: a likelihood of .98 costs 1, one of .18 costs 5, so a detour through
    // likely voxels beats a short cut. The .02 bounds the cost.
    float Cost(int number) const { return 1 / (m_likely[number] + .02f); }

    const Grid m_grid;
    std::vector<int> m_number;
    std::vector<std::size_t> m_voxels;
    std::vector<float> m_likely;
    std::vector<Step> m_steps;
};

/// The best way of all that begin in one of the largest clumps.
Line BestWay(const Grid& grid, const std::vector<float>& p, Job& job) {
    std::vector<std::uint8_t> likely(p.size());
    for (std::size_t i = 0; i < p.size(); ++i) likely[i] = p[i] > kWorth;
    std::vector<Clump> clumps = TakeClumps(grid, likely);
    clumps.resize(std::min<std::size_t>(clumps.size(), 5));
    const Ways ways(grid, p);
    double most = 0;
    Line line;
    for (const Clump& clump : clumps) {
        const auto start = std::ranges::max_element(clump.voxels, {}, [&](std::uint32_t voxel) { return p[voxel]; });
        // The likeliest voxel may lie amid the canal, and a way from there would cover one part of
        // it. So the first search only finds an end, and the second starts at that end to span the
        // whole.
        const int first = ways.From(ways.Number(*start), job).end;
        const Ways::Best best = ways.From(first, job);
        if (best.gain <= most) continue;
        most = best.gain;
        line.clear();
        for (int at = best.end; at >= 0; at = best.before[at]) line.push_back(ways.Place(at));
    }
    return line;
}

/// Evens out the steps from voxel to voxel.
Line Smooth(const Line& line, double sigma) {
    Line smooth;
    // Sigma counts points of the line, not mm. Indices beyond the ends repeat the end points, so
    // the line keeps its number of points.
    const int reach = int(4 * sigma), count = int(line.size());
    for (int i = 0; i < count; ++i) {
        ml::vec3d sum;
        double weight = 0;
        for (int k = -reach; k <= reach; ++k) {
            const double w = std::exp(-.5 * k * k / sigma / sigma);
            sum += line[std::clamp(i + k, 0, count - 1)] * w;
            weight += w;
        }
        smooth.push_back(sum / weight);
    }
    return smooth;
}

/// The cheapest way cuts the canal's bends; this brings it to the middle.
void Centre(Line& line, const Grid& grid, const std::vector<float>& p) {
    const int reach = int(2 / grid.spacing);
    for (ml::vec3d& point : line) {
        const ml::vec3d at = (point - grid.origin) / grid.spacing;
        ml::vec3d sum;
        double weight = 0;
        const auto each = [&](int axis, auto&& body) {
            const int middle = int(std::lround(at[axis]));
            for (int i = std::max(0, middle - reach); i <= std::min(grid.size[axis] - 1, middle + reach); ++i) body(i);
        };
        each(2, [&](int z) {
            each(1, [&](int y) {
                each(0, [&](int x) {
                    const double w = p[grid.At(x, y, z)];
                    sum += grid.Place(x, y, z) * w;
                    weight += w;
                });
            });
        });
        // Without any likelihood within 2 mm the point stays where it is, which also avoids a
        // division by 0.
        if (weight > 0) point = sum / weight;
    }
}

}  // namespace

Result<Line> FindCanal(const TissueMap& map, Side side, Job& job) {
    const auto none = Fail(Failure::Kind::NoResult, side == Side::Right ? "No canal was found on the right side."
                                                                        : "No canal was found on the left side.");
    const Columns columns(map, side);
    Grid part = map.grid;
    part.size[0] = columns.to - columns.from;
    part.origin = map.grid.Place(columns.from, 0, 0);
    if (part.size[0] < 2) return none;
    const std::vector<float> likely = Blurred(map, part, columns.from);
    Line line = BestWay(part, likely, job);
    // This must come before the check of the size: a search that was broken off can leave a short
    // line, which would pass for a missing canal.
    if (job.IsCancelled()) return Cancelled();
    if (line.size() < 5) return none;
    Centre(line, part, likely);
    // Points are centred one by one, which can leave them jagged, so smoothing comes after.
    line = Smooth(line, 1.5 / part.spacing);
    if (line.front().y < line.back().y) std::ranges::reverse(line);
    // It runs towards the middle on its way to the front; what doesn't is something else, or of the other side.
    const double inward = line.back().x - line.front().x;
    // x grows from the patient's right to the left: a right canal from x = -30 to -20 has inward
    // 10 and passes, a left one must have a negative value.
    if ((side == Side::Right ? inward : -inward) <= 0) return none;
    return line;
}

}  // namespace ai
