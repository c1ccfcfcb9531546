/*
 * Turns loose lines of point ids into closed contours and works out how these lie within each
 * other. assemble_contours first joins lines at shared end points through extend, then bridges
 * what is still open with straight gaps that reachable accepts. Closed contours don't repeat their
 * first point, so contains makes the step from the last point to the first itself.
 */
#include "VexelCAD/library/holes/contours.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ml::holes {
namespace {

/// Appends the line that goes on from the chain's end. False when there is none.
bool extend(contour& chain, std::vector<contour>& open) {
    for (auto it = open.begin(); it != open.end(); ++it) {
        // Turning a line that ends at the joint lets the one test of its front serve both
        // directions.
        if (it->back() == chain.back()) std::ranges::reverse(*it);
        if (it->front() != chain.back()) continue;
        // The joint is already in the chain: [1, 2] and [2, 5] give [1, 2, 5].
        chain.insert(chain.end(), it->begin() + 1, it->end());
        open.erase(it);
        return true;
    }
    return false;
}

/// The chain whose start can be reached from the end of the last one along the hull of all points, or -1.
int reachable(const std::vector<contour>& open, const std::vector<contour>& closed,
              std::span<const plane::point> points) {
    const int from = open.back().back();
    int best = -1;
    double nearest = std::numeric_limits<double>::max();
    for (int i = 0; i < static_cast<int>(open.size()); ++i) {
        const int to = open[i].front();
        const double x = points[to][0] - points[from][0], y = points[to][1] - points[from][1];
        const double length = std::hypot(x, y);
        if (length >= nearest) continue;
        const auto beyond = [&](const contour& c) {
            return std::ranges::any_of(c, [&](int p) {
                // The cross product is the gap's length times the distance of p from its line, so
                // points may lie up to 1e-9 of the length on the wrong side.
                const double side = x * (points[p][1] - points[from][1]) - y * (points[p][0] - points[from][0]);
                return p != from && p != to && side < -1e-9 * length * length;
            });
        };
        if (std::ranges::any_of(open, beyond) || std::ranges::any_of(closed, beyond)) continue;
        best = i;
        nearest = length;
    }
    return best;
}

}  // namespace

std::vector<contour> assemble_contours(std::vector<contour> lines, std::span<const plane::point> points) {
    std::vector<contour> closed, open;
    std::erase_if(lines, [](const contour& line) { return line.size() < 2; });
    const auto put = [&](contour&& chain) {
        // [4, 7, 9, 4] is kept as [4, 7, 9]; a loop of only two ids goes to the open chains.
        if (chain.size() > 2 && chain.front() == chain.back()) {
            chain.pop_back();
            closed.push_back(std::move(chain));
        } else {
            open.push_back(std::move(chain));
        }
    };
    std::vector<contour> loose;
    for (contour& line : lines)
        if (line.front() == line.back())
            put(std::move(line));
        else
            loose.push_back(std::move(line));
    while (!loose.empty()) {
        contour chain = std::move(loose.front());
        loose.erase(loose.begin());
        while (chain.front() != chain.back() && extend(chain, loose)) {
        }
        if (chain.front() != chain.back()) {
            // Reversing lets extend work on the other end; the second reversal restores the
            // direction.
            std::ranges::reverse(chain);
            while (chain.front() != chain.back() && extend(chain, loose)) {
            }
            std::ranges::reverse(chain);
        }
        put(std::move(chain));
    }
    while (!open.empty()) {
        // The last chain must still be in the list, so that it can find its own start; after
        // pop_back that index equals the new size. Each round shortens the list by one.
        const int next = reachable(open, closed, points);
        contour last = std::move(open.back());
        open.pop_back();
        if (next < 0) continue;
        if (next == static_cast<int>(open.size())) {
            if (last.size() > 2) closed.push_back(std::move(last));
        } else {
            last.insert(last.end(), open[next].begin(), open[next].end());
            open[next] = std::move(last);
        }
    }
    return closed;
}

bool contains(const contour& c, std::span<const plane::point> points, const plane::point& p) {
    bool inside = false;
    for (std::size_t i = 0, last = c.size() - 1; i < c.size(); last = i++) {
        const plane::point &a = points[c[i]], &b = points[c[last]];
        // A corner at the height of p counts as below, so level edges drop out and the divisor is
        // never 0.
        if ((a[1] > p[1]) != (b[1] > p[1]) && p[0] < (b[0] - a[0]) * (p[1] - a[1]) / (b[1] - a[1]) + a[0])
            inside = !inside;
    }
    return inside;
}

std::vector<nesting> nest_contours(std::span<const contour> contours, std::span<const plane::point> points) {
    const int count = static_cast<int>(contours.size());
    std::vector<std::vector<int>> around(count);
    for (int i = 0; i < count; ++i)
        for (int k = 0; k < count; ++k) {
            if (i == k) continue;
            // Contours may share points, so most of them decide.
            long inside = 0;
            // With 3 points inside and 1 not, the sum is 2 and k counts as around; a tie doesn't.
            for (const int p : contours[i]) inside += contains(contours[k], points, points[p]) ? 1 : -1;
            if (inside > 0) around[i].push_back(k);
        }
    std::vector<nesting> result(count);
    for (int i = 0; i < count; ++i) {
        result[i].depth = static_cast<int>(around[i].size());
        // For A around B around C, B has one contour around it and A none, so the parent of C is
        // B.
        for (const int k : around[i])
            if (result[i].parent < 0 || around[k].size() > around[result[i].parent].size()) result[i].parent = k;
    }
    return result;
}

}  // namespace ml::holes
