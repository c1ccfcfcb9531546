#include "VexelCAD/library/holes/fill_rim.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "VexelCAD/library/holes/crossings.h"
#include "VexelCAD/library/holes/patch.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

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
                    const int k = other->second, apart = std::abs(i - k);
                    if (apart > 1 && apart < count - 1) taken.insert(static_cast<long>(i) * count + k);
                }
    if (s.touching.empty()) return taken;
    std::vector<int> shared;
    for (int i = 0; i < count; ++i)
        if (s.touching[rim[i]]) shared.push_back(i);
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
            if (!known.insert(t).second) continue;
            triangle corners;
            for (int k = 0; k < 3; ++k) {
                const int id = static_cast<int>(s.triangles[t][k]);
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
    const auto joinable = [&](int i, int k) {
        return taken.empty() || !taken.contains(static_cast<long>(i) * count + k);
    };
    const auto triangles = minimal_triangulation({points, beyond, joinable, options.weights, options.area_scale}, job);
    if (!triangles && triangles.error().kind == Failure::Kind::Cancelled) return tl::unexpected(triangles.error());
    patch p = triangles ? patch(points, *triangles, count) : fan(points);
    p.joinable = joinable;
    p.beyond = beyond;

    if (options.refine) {
        std::vector<double> scale(count);
        for (int i = 0; i < count; ++i) scale[i] = edge_length(s, rim[i]);
        const double mean = std::accumulate(scale.begin(), scale.end(), 0.) / count;
        double largest = std::max(options.edge, 0.);
        if (largest > 0) {
            constexpr double Most = 100000;  // triangles: enough for any shape, and still quick
            largest = std::max(largest, std::sqrt(area(p) / (0.43 * Most)));
            for (double& length : scale) length = std::min(length, largest);
        }
        scale.resize(p.points().size(), std::max(mean, largest));
        p.set_scale(std::move(scale), largest);
        p.relax();
        // From coarse to fine: a few points find the large shape, the many then only have to follow.
        double size = 1 / options.density;
        const double usual = std::max(mean, largest);
        for (double triangles = area(p) / (0.43 * usual * usual); triangles > 8000; triangles /= 4) size *= 2;
        // The first time its angles are those of a flat patch, which misleads: it is bent again from there.
        for (int rounds = 3;; rounds = 1, size /= 2) {
            if (!p.refine(size, job)) return Cancelled();
            for (int i = 0; i < rounds; ++i) {
                neighbourhood n = with_surroundings(s, rim, p);
                if (fair(n, options.how, job)) std::copy_n(n.points.begin(), n.end, p.points().begin());
                if (job.IsCancelled()) return Cancelled();
                p.relax();
            }
            if (size <= 1 / options.density) break;
        }
    }

    filling result;
    for (std::size_t i = count; i < p.points().size(); ++i) result.points.emplace_back(p.points()[i]);
    const int first = static_cast<int>(s.points.size()) - count;
    for (int t = 0; t < p.triangle_count(); ++t) {
        triangle corners = p.corners(t);
        for (int& c : corners) c = c < count ? rim[c] : first + c;
        result.triangles.push_back(corners);
    }
    return result;
}

namespace {

/// Where fillings pass through something.
struct tangle {
    std::vector<std::pair<int, int>> pairs;
    std::vector<int> deep;  ///< for each rim, how often that is away from any rim
    std::set<int> spikes;   ///< triangles of the mesh near a rim
    std::set<int> spiked;   ///< these rims
};

tangle find_tangle(const surface& s, const rtree::triangles& tree, const merged& all, int rims,
                   const std::vector<char>& nearRim) {
    const int given = static_cast<int>(s.triangles.size());
    tangle found;
    found.deep.resize(rims);
    found.pairs = find_crossings(all.points, all.triangles, given, &tree);
    for (const auto& [a, b] : found.pairs) {
        const int rim = all.owners[a - given];
        if (b < given && std::ranges::any_of(all.triangles[b], [&](long long p) { return nearRim[p] != 0; })) {
            found.spikes.insert(b);
            found.spiked.insert(rim);
            continue;
        }
        ++found.deep[rim];
        if (b >= given) ++found.deep[all.owners[b - given]];
    }
    return found;
}

/// Finds better places for the fillings' own points that are in the way: away from what their triangles pass through.
void move_away(const surface& s, const rtree::triangles& tree, const tangle& found, merged& all) {
    const long long points = static_cast<long long>(s.points.size());
    const int given = static_cast<int>(s.triangles.size());
    struct place {
        std::vector<int> own;        ///< triangles around the point
        std::vector<vec3f> choices;  ///< where it could go
    };
    std::map<long long, place> places;
    for (const auto& [a, b] : found.pairs)
        for (const auto& [t, other] : {std::pair{a, b}, {b, a}}) {
            if (t < given) continue;
            const auto& [p, q, r] = all.triangles[other];
            const vec3f middle = (all.points[p] + all.points[q] + all.points[r]) / 3.f;
            const vec3f n = cross(all.points[q] - all.points[p], all.points[r] - all.points[p]);
            const float size = std::sqrt(length(n));
            vec3f rim;
            int onRim = 0;
            for (const long long v : all.triangles[t])
                if (v < points) {
                    rim += all.points[v];
                    ++onRim;
                }
            for (const long long v : all.triangles[t]) {
                if (v < points) continue;
                std::vector<vec3f>& choices = places[v].choices;
                const vec3f at = all.points[v];
                for (const float step : {0.15f, 0.4f, 0.8f}) {
                    for (const float side : {-step, step}) choices.push_back(at + normalized(n) * (side * size));
                    if (onRim > 0) {
                        const vec3f from = rim / static_cast<float>(onRim);
                        choices.push_back(from + normalized(from - middle) * (step * size));
                    }
                }
            }
        }
    for (int t = given; t < static_cast<int>(all.triangles.size()); ++t)
        for (const long long v : all.triangles[t])
            if (const auto it = places.find(v); it != places.end()) it->second.own.push_back(t);
    const rtree::triangles own(all.points, std::span(all.triangles).subspan(given));
    for (auto& [v, at] : places) {
        box3f room;
        for (const int t : at.own)
            for (const long long q : all.triangles[t]) room.add(all.points[q]);
        for (const vec3f& q : at.choices) room.add(q);
        std::vector<int> near = tree.overlapping(room);
        for (const int t : own.overlapping(room)) near.push_back(t + given);
        const auto count = [&](const vec3f& q) {
            all.points[v] = q;
            int sum = 0;
            for (const int t : at.own)
                for (const int other : near)
                    sum += other != t && triangles_cross(all.points, all.triangles[t], all.triangles[other]);
            return sum;
        };
        vec3f chosen = all.points[v];
        int best = count(chosen);
        for (const vec3f& q : at.choices)
            if (best == 0)
                break;
            else if (const int there = count(q); there < best) {
                best = there;
                chosen = q;
            }
        all.points[v] = chosen;
    }
}

}  // namespace

Result<merged> fill_rims(const surface& mesh, const topology::id_lists& rims, std::vector<filling_options> options,
                         Job& job) {
    std::vector<char> visits(mesh.points.size(), 0);
    bool touch = false;
    for (const int p : rims.ids) touch |= ++visits[p] > 1;
    for (char& n : visits) n = n > 1;
    surface s = mesh;
    if (touch) s.touching = visits;
    const rtree::triangles tree(s.points, s.triangles);
    std::vector<char> nearRim(s.points.size(), 0);
    for (const int p : rims.ids)
        for (const int t : s.around[p])
            for (const long long q : s.triangles[t]) nearRim[q] = 1;
    const auto fill = [&](std::vector<filling>& fillings, const auto& wanted) {
        alg::parallel_for(
            rims.size(),
            [&](long i) {
                if (!wanted(i)) return;
                if (auto one = fill_rim(s, rims[static_cast<int>(i)], options[i], job)) fillings[i] = std::move(*one);
            },
            1);
    };
    std::vector<filling> fillings(rims.size());
    fill(fillings, [](long) { return true; });
    if (job.IsCancelled()) return Cancelled();
    merged all = merge(s, fillings);
    tangle found = find_tangle(s, tree, all, rims.size(), nearRim);
    const auto entangled = [deep = found.deep](long i) { return deep[i] > 0; };
    if (std::ranges::any_of(found.deep, [](int n) { return n > 0; })) {
        // The other shape may get by.
        for (filling_options& o : options) o.how = o.how == shape::curved ? shape::taut : shape::curved;
        std::vector<filling> others = fillings;
        fill(others, entangled);
        if (job.IsCancelled()) return Cancelled();
        const tangle second = find_tangle(s, tree, merge(s, others), rims.size(), nearRim);
        for (int i = 0; i < rims.size(); ++i)
            if (second.deep[i] < found.deep[i]) fillings[i] = std::move(others[i]);
        all = merge(s, fillings);
        found = find_tangle(s, tree, all, rims.size(), nearRim);
    }
    // Rough surfaces graze what hangs on them closely.
    constexpr int Moves = 3;
    constexpr std::size_t Many = 300;
    for (int i = 0; i < Moves && !found.pairs.empty() && found.pairs.size() < Many; ++i) {
        if (job.IsCancelled()) return Cancelled();
        move_away(s, tree, found, all);
        found = find_tangle(s, tree, all, rims.size(), nearRim);
    }
    // Where there is one spike there are more.
    for (const int rim : found.spiked)
        for (const int p : rims[rim])
            if (s.around[p].size() == 1) found.spikes.insert(s.around[p][0]);
    all.spikes.assign(found.spikes.begin(), found.spikes.end());
    return all;
}

merged merge(const surface& s, std::span<const filling> fillings) {
    merged all{{s.points.begin(), s.points.end()}, {s.triangles.begin(), s.triangles.end()}, {}, {}};
    const long long given = static_cast<long long>(s.points.size());
    for (std::size_t i = 0; i < fillings.size(); ++i) {
        const long long shift = static_cast<long long>(all.points.size()) - given;
        all.points.insert(all.points.end(), fillings[i].points.begin(), fillings[i].points.end());
        for (const triangle& t : fillings[i].triangles) {
            triangle_ids ids;
            for (int k = 0; k < 3; ++k) ids[k] = t[k] < given ? t[k] : t[k] + shift;
            all.triangles.push_back(ids);
            all.owners.push_back(static_cast<int>(i));
        }
    }
    return all;
}

}  // namespace ml::holes
