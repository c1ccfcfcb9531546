/*
 * Closes one rim with triangles and, if asked, refines and bends them to suit the mesh around.
 * fill_rim starts with a flat triangulation if there is one, else a minimal one, else a fan. It
 * then repeats refine, fair and relax from large triangles down to the wanted size. Until the end,
 * points are numbered by their position on the rim, with new ones after them.
 */
#include "VexelCAD/library/holes/fill_rim.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "VexelCAD/library/holes/flat_rim.h"
#include "VexelCAD/library/holes/patch.h"

namespace ml::holes {
namespace {

using triangle = std::array<int, 3>;

/// Pairs of the rim's points, by position, that have an edge in the mesh though they aren't neighbours on the rim.
std::unordered_set<long> taken_pairs(const surface& s, std::span<const int> rim) {
    std::unordered_map<int, int> places;
    const int count = static_cast<int>(rim.size());
    for (int i = 0; i < count; ++i) places[rim[i]] = i;
    std::unordered_set<long> taken;
    for (int i = 0; i < count; ++i)
        for (const int t : s.around[rim[i]])
            for (const long long p : s.triangles[t])
                if (const auto other = places.find(static_cast<int>(p)); other != places.end()) {
                    // The first and last positions are neighbours too, hence the test against
                    // count - 1. Keys depend on the order: with 10 points, 2 and 7 give 27, but 7
                    // and 2 give 72.
                    const int k = other->second, apart = std::abs(i - k);
                    if (apart > 1 && apart < count - 1) taken.insert(static_cast<long>(i) * count + k);
                }
    if (s.touching.empty()) return taken;
    std::vector<int> shared;
    for (int i = 0; i < count; ++i)
        if (s.touching[rim[i]]) shared.push_back(i);
    // Any two marked points that aren't neighbours are barred, even without an edge between them.
    for (const int i : shared)
        for (const int k : shared)
            if (std::abs(i - k) > 1 && std::abs(i - k) < count - 1) taken.insert(static_cast<long>(i) * count + k);
    return taken;
}

/// Triangles around a point in the middle: they need no edges between the rim's points.
patch fan(std::vector<vec3d> rim) {
    const int count = static_cast<int>(rim.size());
    std::vector<triangle> triangles;
    vec3d middle;
    for (int i = 0; i < count; ++i) {
        middle += rim[i] / static_cast<double>(count);
        // The index count is the middle, which is appended after the loop.
        triangles.push_back({i, (i + 1) % count, count});
    }
    rim.push_back(middle);
    return patch(rim, triangles, count);
}

neighbourhood with_surroundings(const surface& s, std::span<const int> rim, const patch& p) {
    neighbourhood n{p.points(), p.rim_size(), static_cast<int>(p.points().size()), {}};
    for (int t = 0; t < p.triangle_count(); ++t) n.triangles.push_back(p.corners(t));
    std::unordered_map<int, int> ids;
    for (int i = 0; i < static_cast<int>(rim.size()); ++i) ids[rim[i]] = i;
    std::unordered_set<int> known;
    for (const int r : rim)
        for (const int t : s.around[r]) {
            // A triangle with two points on the rim turns up at both; added twice, it would count
            // double in fair.
            if (!known.insert(t).second) continue;
            triangle corners;
            for (int k = 0; k < 3; ++k) {
                const int id = static_cast<int>(s.triangles[t][k]);
                // A corner on the rim finds its place in the patch; another new one gets the next
                // index, read before its point is added.
                const auto [place, fresh] = ids.emplace(id, static_cast<int>(n.points.size()));
                if (fresh) n.points.emplace_back(s.points[id]);
                corners[k] = place->second;
            }
            n.triangles.push_back(corners);
        }
    return n;
}

/// The mean length of the mesh's edges at a point.
double edge_length(const surface& s, int p) {
    double sum = 0;
    int edges = 0;
    // An edge between two triangles counts twice in the mean, a border edge once.
    for (const int t : s.around[p])
        for (const long long q : s.triangles[t])
            if (q != p) {
                sum += distance(s.points[q], s.points[p]);
                ++edges;
            }
    return edges > 0 ? sum / edges : 0;
}

double area(const patch& p) {
    double sum = 0;
    for (int t = 0; t < p.triangle_count(); ++t) {
        const auto [a, b, c] = p.corners(t);
        sum += length(cross(p.points()[b] - p.points()[a], p.points()[c] - p.points()[a])) / 2;
    }
    return sum;
}

}  // namespace

Result<filling> fill_rim(const surface& s, std::span<const int> rim, const filling_options& options, Job& job) {
    const int count = static_cast<int>(rim.size());
    std::vector<vec3d> points(count), beyond(count);
    for (int i = 0; i < count; ++i) {
        points[i] = vec3d(s.points[rim[i]]);
        const int far = s.beyond(rim[i], rim[(i + 1) % count]);
        beyond[i] = far >= 0 ? vec3d(s.points[far]) : points[i];
    }
    const auto taken = taken_pairs(s, rim);
    // This refers to taken and count, so the patch that gets a copy must not outlive the call.
    const auto joinable = [&](int i, int k) {
        return taken.empty() || !taken.contains(static_cast<long>(i) * count + k);
    };
    // A stray shred may be closed by itself once more, but not what the mesh is about.
    const int sheet = options.refine ? count_flat_sheet(s, rim) : 0;
    // In a mesh of 200 triangles a sheet of 21 fails and one of 20 goes on, but without
    // refinement.
    if (10 * sheet > static_cast<int>(s.triangles.size()) && sheet > 1)
        return Fail(Failure::Kind::NoResult,
                    "What would close the border of a flat surface lies on the surface itself");

    std::vector<triangle> flat = fill_flat_rim(points);
    const auto isBarred = [&](const triangle& t) {
        for (int k = 0; k < 3; ++k) {
            const int a = t[k], b = t[(k + 1) % 3], apart = std::abs(a - b);
            if (apart > 1 && apart < count - 1 && !joinable(a, b)) return true;
        }
        return false;
    };
    // A single barred edge discards the whole flat triangulation.
    if (std::ranges::any_of(flat, isBarred)) flat.clear();
    const bool isFlat = !flat.empty();
    const Result<std::vector<triangle>> triangles =
        isFlat ? std::move(flat)
               : minimal_triangulation({points, beyond, joinable, options.weights, options.area_scale}, job);
    // Any failure other than cancelling falls back to the fan.
    if (!triangles && triangles.error().kind == Failure::Kind::Cancelled) return tl::unexpected(triangles.error());
    patch p = triangles ? patch(points, *triangles, count) : fan(points);
    p.joinable = joinable;
    if (!isFlat) p.beyond = beyond;

    if (options.refine && sheet == 0) {
        std::vector<double> scale(count);
        for (int i = 0; i < count; ++i) {
            const double own = distance(points[i], points[(i + 1) % count]);
            scale[i] = std::max(edge_length(s, rim[i]), 0.1 * own);  // a point may have no triangles
        }
        const double mean = std::accumulate(scale.begin(), scale.end(), 0.) / count;
        double largest = std::max(options.edge, 0.);
        if (largest > 0) {
            constexpr double Most = 100000;  // triangles: enough for any shape, and still quick
            // With an area of 4300 and an edge of 0.1 there would be a million triangles; the edge
            // is raised to 0.316, which gives 100000.
            largest = std::max(largest, std::sqrt(area(p) / (0.43 * Most)));
            for (double& length : scale) length = std::min(length, largest);
        }
        // Only the fan has a point after those of the rim by now.
        scale.resize(p.points().size(), std::max(mean, largest));
        p.set_scale(std::move(scale), largest);
        p.relax(job);
        // From coarse to fine: a few points find the large shape, the many then only have to follow.
        double size = 1 / options.density;
        const double usual = std::max(mean, largest);
        // Doubling the size quarters the count: 100000 falls to 25000, then 6250, so the work
        // starts at 4 times the final size and gets there in two halvings.
        for (double triangles = area(p) / (0.43 * usual * usual); triangles > 8000 && size < 1000; triangles /= 4)
            size *= 2;
        // The first time its angles are those of a flat patch, which misleads: it is bent again from there.
        for (int rounds = 3;; rounds = 1, size /= 2) {
            const double expected = area(p) / (0.43 * usual * usual * size * size);
            // The limit applies before the cast, so a huge estimate can't overflow int. 1000
            // expected triangles and 50 rim points give 4000 + 400 + 100 = 4500.
            const int most = static_cast<int>(std::min(2e5, 4 * expected + 8. * count + 100));
            if (!p.refine(size, most, job)) return Cancelled();
            for (int i = 0; i < rounds; ++i) {
                // Built anew each time, because fair takes its weights from the present positions
                // and triangles.
                neighbourhood n = with_surroundings(s, rim, p);
                // Without a solution the points stay and the work goes on, so cancelling is
                // checked separately. Points from end on belong to the mesh and aren't copied
                // back.
                if (fair(n, options.how, job)) std::copy_n(n.points.begin(), n.end, p.points().begin());
                if (job.IsCancelled()) return Cancelled();
                p.relax(job);
            }
            if (size <= 1 / options.density) break;
        }
    }

    // Catches a job cancelled during the last relax, whose outcome isn't looked at.
    if (job.IsCancelled()) return Cancelled();
    filling result;
    for (std::size_t i = count; i < p.points().size(); ++i) result.points.emplace_back(p.points()[i]);
    // With 1000 mesh points and a rim of 20, first is 980, so patch point 20 becomes id 1000.
    const int first = static_cast<int>(s.points.size()) - count;
    for (int t = 0; t < p.triangle_count(); ++t) {
        triangle corners = p.corners(t);
        for (int& c : corners) c = c < count ? rim[c] : first + c;
        result.triangles.push_back(corners);
    }
    return result;
}

}  // namespace ml::holes
