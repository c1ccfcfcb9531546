/*
 * Traces lines of strongest bending across triangles, for ridges or ravines. Each triangle that is
 * a crest at all corners and not marked by find_sharp_lines is tested for sides on which the
 * curvature peaks. The peaks become points shared by neighbouring triangles, so that pieces join
 * into lines. Finally each line's strength is summed over its length.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "VexelCAD/library/margins/crest_parts.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::crest {
namespace {

/// What is looked at on a ridge, or, with all signs turned, on a ravine.
struct bend {
    // The change belongs to the direction across, which may point either way along the same axis.
    // Turning one means changing the sign of the other.
    float strength, change;
    vec3f across;
};
bend bend_of(const curvature& c, kind k) {
    return k == kind::ridge ? bend{-c.min, -c.min_change, c.min_direction} : bend{c.max, c.max_change, c.max_direction};
}
bool is_crest(const curvature& c, kind k) {
    return k == kind::ridge ? -c.min > std::abs(c.max) : c.max > std::abs(c.min);
}

/// Where between two points the strength is at its largest, from 0 to 1; or less than 0.
float crest_between(const vec3f& from, const vec3f& to, const bend& a, bend b) {
    if (dot(a.across, b.across) < 0) {
        b.across = -b.across;
        b.change = -b.change;
    }
    const float sum = std::abs(a.change) + std::abs(b.change);
    // The strength peaks where its change passes through zero. The negated comparison drops two
    // zeros as well as NaN.
    if (a.change * b.change > 0 || !(sum > 0)) return -1;
    const vec3f way = to - from;
    // It has to grow towards the place from one side at least.
    if (dot(way, a.across) * a.change <= 0 && dot(way, b.across) * b.change >= 0) return -1;
    // Places the zero by linear interpolation: changes of 3 and -1 give 0.75, nearer to the point
    // with the smaller change.
    return std::abs(a.change) / sum;
}

}  // namespace

lines find_smooth_lines(const surface& mesh, std::span<const curvature> bends, kind k, const sharp_marks& marks) {
    const auto crossing = [&](long long a, long long b) {
        if (a > b) std::swap(a, b);  // both triangles at an edge have to find the same
        return crest_between(mesh.points[a], mesh.points[b], bend_of(bends[a], k), bend_of(bends[b], k));
    };
    std::vector<unsigned char> crossed(mesh.triangles.size());
    alg::parallel_for(static_cast<long>(crossed.size()), [&](long t) {
        const auto& c = mesh.triangles[t];
        if (marks.triangles[t] || !is_crest(bends[c[0]], k) || !is_crest(bends[c[1]], k) || !is_crest(bends[c[2]], k))
            return;
        for (int side = 0; side < 3; ++side)
            if (crossing(c[side], c[(side + 1) % 3]) >= 0) crossed[t] |= 1 << side;
    });

    lines found;
    std::unordered_map<long long, int> on_edges;
    const auto point_on = [&](long long a, long long b) {
        if (a > b) std::swap(a, b);
        // The smaller vertex comes first and the other is below the number of points, so each edge
        // has its own key. The product needs 64 bits on large meshes.
        const auto [at, isNew] =
            on_edges.emplace(a * static_cast<long long>(mesh.points.size()) + b, static_cast<int>(found.points.size()));
        if (isNew) {
            const vec3f &p = mesh.points[a], &q = mesh.points[b];
            found.points.push_back({p + (q - p) * crossing(a, b), static_cast<int>(a), static_cast<int>(b)});
        }
        return at->second;
    };
    for (std::size_t t = 0; t < crossed.size(); ++t) {
        // Clearing the lowest set bit leaves 0 if at most one side is crossed: 100 becomes 000,
        // but 101 becomes 100.
        if ((crossed[t] & (crossed[t] - 1)) == 0) continue;  // a line that enters has to leave
        const auto& c = mesh.triangles[t];
        std::vector<int> ends;
        for (int side = 0; side < 3; ++side)
            if (crossed[t] & 1 << side) ends.push_back(point_on(c[side], c[(side + 1) % 3]));
        if (ends.size() == 2) {
            found.edges.emplace_back(ends[0], ends[1]);
            continue;
        }
        // With all three sides crossed, the lines meet in a new point at the mean of the
        // crossings.
        const int middle = static_cast<int>(found.points.size());
        vec3f place;
        for (const int end : ends) {
            place += found.points[end].place / 3.f;
            found.edges.emplace_back(end, middle);
        }
        found.points.push_back({place, static_cast<int>(c[0]), static_cast<int>(c[1])});
    }
    close_gaps(mesh, found);
    number_graphs(found);
    // Adds length times mean strength of both ends, by the trapezoid rule. It needs the numbers
    // from number_graphs.
    for (std::size_t i = 0; i < found.edges.size(); ++i) {
        const auto [from, to] = found.edges[i];
        const auto strength = [&](const lines::point& p) {
            return (bend_of(bends[p.vertex0], k).strength + bend_of(bends[p.vertex1], k).strength) / 2;
        };
        const lines::point &a = found.points[from], &b = found.points[to];
        found.features[found.graph[from]].curvature_integral +=
            distance(a.place, b.place) * (strength(a) + strength(b)) / 2;
    }
    return found;
}

}  // namespace ml::crest
