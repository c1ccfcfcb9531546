/*
 * Moves the points of a mesh and leaves its triangles connected as they are. One way averages
 * neighbours over several steps; the other spreads the points once and settles them on a given
 * surface. Both work out the new places in buffers of their own while reading the old ones, so the
 * order within the parallel loops doesn't matter. A shared last step puts back points whose
 * triangles would turn too far, takes the channel values along and swaps the new places in.
 */
#include <atomic>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/shape_limits.h"
#include "VexelCAD/library/remesh/surface_walk.h"

namespace ml::csg {
namespace {

/// The values at a place beside a point, from the triangle around it that the place lies over.
void slide_values(const edit_mesh& m, int point, const vec3f& place, float* out) {
    const long width = m.channels;
    const vec3f way = place - m.points[point];
    const float* const own = &m.values[point * width];
    // The point's own values stand if no triangle around it covers the place.
    std::copy(own, own + width, out);
    bool found = false;
    m.around(point, [&](int c) {
        const int a = m.target(c), b = m.corners[edit_mesh::prev(c)];
        const vec3f u = m.points[a] - m.points[point], v = m.points[b] - m.points[point];
        const float uu = dot(u, u), uv = dot(u, v), vv = dot(v, v), wu = dot(way, u), wv = dot(way, v);
        // Solves for the place as s * u + t * v; what sticks out of the triangle's plane drops
        // out. With u = (1, 0, 0), v = (0, 1, 0) and way = (0.25, 0.5, 0) this gives s = 0.25 and
        // t = 0.5, so values of 0 here, 4 at a and 8 at b make 1 + 4 = 5.
        const float d = uu * vv - uv * uv, s = (wu * vv - wv * uv) / d, t = (wv * uu - wu * uv) / d;
        // The first triangle that fits wins, or shares would be added twice. A flat triangle has d
        // = 0, and the infinite or undefined s and t fail this test.
        if (found || !(s >= 0 && t >= 0 && s + t <= 1)) return;
        found = true;
        for (long k = 0; k < width; ++k)
            out[k] += s * (m.values[a * width + k] - own[k]) + t * (m.values[b * width + k] - own[k]);
    });
}

/// Moves the points, except where a triangle would turn over: there they stay. Returns which, or nothing for none.
buffer<unsigned char> move_points(edit_mesh& m, buffer<vec3f>& places, bool turning) {
    buffer<unsigned char> refused;
    // Putting one point back changes the triangles it shares with points that did move, so the
    // check repeats until nothing is refused. It ends because each further pass puts at least one
    // more point back.
    for (std::atomic<bool> again = !turning; again;) {
        again = false;
        buffer<unsigned char> stay(m.point_count());
        alg::parallel_fill(stay, 0);
        alg::parallel_for(m.triangle_count(), [&](long t) {
            const int a = m.corners[3 * t], b = m.corners[3 * t + 1], c = m.corners[3 * t + 2];
            const vec3d before = area_vector(m.points[a], m.points[b], m.points[c]),
                        after = area_vector(places[a], places[b], places[c]);
            // A triangle without area has no direction to compare with.
            if (!(length2(before) > 0)) return;
            // The direction may turn by up to about 72 degrees, whose cosine is 0.3. A triangle
            // that passes faces_out before the move must also pass it after.
            if (dot(before, after) > 0.3 * length(before) * length(after) &&
                (m.faces_out(after, a, b, c) || !m.faces_out(before, a, b, c)))
                return;
            for (const int i : {a, b, c}) {
                if (places[i] == m.points[i]) continue;
                // Triangles checked at the same time can share this point, hence the atomic store.
                std::atomic_ref(stay[i]).store(1, std::memory_order_relaxed);
                again.store(true, std::memory_order_relaxed);
            }
        });
        if (!again) break;
        // Allocated at the first refusal, so an empty buffer tells the caller that there was none.
        if (refused.empty()) {
            refused.resize(m.point_count());
            alg::parallel_fill(refused, 0);
        }
        alg::parallel_for(m.point_count(), [&](long i) {
            if (!stay[i]) return;
            places[i] = m.points[i];
            refused[i] = 1;
        });
    }
    // Values are looked up in the old triangles, so this has to come before the points are
    // swapped. They go to a new buffer because neighbours still read the old ones.
    if (m.channels) {
        buffer<float> values(m.values.size());
        alg::parallel_for(m.point_count(),
                          [&](long i) { slide_values(m, static_cast<int>(i), places[i], &values[i * m.channels]); });
        m.values.swap(values);
    }
    m.points.swap(places);
    return refused;
}

struct direction {
    vec3f normal;
    float weight = 0;
};

buffer<direction> directions(const edit_mesh& m, relaxation kind) {
    buffer<direction> found(m.point_count());
    alg::parallel_for(m.point_count(), [&](long i) {
        vec3d sum;
        double weight = 0;
        m.around(static_cast<int>(i), [&](int c) {
            const vec3d n = area_vector(m.points[i], m.points[m.target(c)], m.points[m.corners[edit_mesh::prev(c)]]);
            // The area vector is as long as twice the area, so the plain sum lets large triangles
            // count for more.
            sum += kind == relaxation::unit_normals ? normalized(n) : n;
            weight += length(n);
        });
        found[i] = {vec3f(normalized(sum)), static_cast<float>(weight)};
    });
    return found;
}

}  // namespace

void relax(edit_mesh& m, relaxation kind, int steps, float factor, bool keepBoundary) {
    const bool free = kind == relaxation::laplacian, weighted = kind == relaxation::area_weighted;
    // Taken once from the mesh as it came; all steps use these same normals and weights.
    const buffer<direction> around = free ? buffer<direction>() : directions(m, kind);
    buffer<vec3f> from(m.points), to(m.point_count());
    for (int step = 0; step < steps; ++step) {
        alg::parallel_for(m.point_count(), [&](long i) {
            // Set first, so that the early returns below leave the point where it was.
            to[i] = from[i];
            if (m.is_held(static_cast<int>(i)) || (keepBoundary && m.flags[i] & edit_mesh::boundary)) return;
            vec3f sum;
            float weights = 0;
            const bool crease = m.flags[i] & edit_mesh::crease;
            const auto add = [&](int k) {
                const float weight = weighted && !crease ? around[k].weight : 1;
                sum += from[k] * weight;
                weights += weight;
            };
            if (crease)
                m.along_creases(static_cast<int>(i), [&](int, int k) { add(k); });
            else
                m.neighbours(static_cast<int>(i), add);
            // Without neighbours, or with weights that add up to nothing, there is no middle to
            // move to.
            if (!(weights > std::numeric_limits<float>::min())) return;
            vec3f way = sum / weights - from[i];
            // Takes out the part along the normal: way (0.4, 0, 0.2) with normal (0, 0, 1) becomes
            // (0.4, 0, 0), and a factor of 0.5 then moves the point by 0.2.
            if (!free) way -= around[i].normal * dot(way, around[i].normal);
            to[i] = from[i] + way * factor;
        });
        from.swap(to);
    }
    // After the last swap `from` holds the newest places. They are compared with the mesh as it
    // came, not step by step.
    move_points(m, from, free);
}

void relax_on_surface(edit_mesh& m, surface_walk& surface, bool relaxed) {
    const buffer<direction> around = directions(m, relaxation::unit_normals);
    surface.find_homes(m);
    // New homes are collected here, so that the parallel loop reads the neighbours' homes from
    // m.home unchanged.
    buffer<int> homes(m.home);
    const auto settle = [&](long i, const vec3f& place) {
        if (m.flags[i] & edit_mesh::crease) return surface.settle_on_crease(place);
        homes[i] = m.home[i];
        vec3f best = surface.settle(place, homes[i]);
        // A new point between others may have begun behind a bump.
        const float far = 0.01f * distance2(m.points[i], m.points[m.target(m.start[i])]);
        if (distance2(best, place) > far)
            m.neighbours(static_cast<int>(i), [&](int k) {
                int home = m.home[k];
                if (home < 0 || m.flags[k] & (edit_mesh::crease | edit_mesh::corner)) return;
                const vec3f other = surface.settle(place, home);
                if (distance2(other, place) < distance2(best, place)) {
                    best = other;
                    homes[i] = home;
                }
            });
        return best;
    };
    const auto spread = [&](long i) {
        vec3f sum;
        int count = 0;
        const auto add = [&](int k) {
            sum += m.points[k];
            ++count;
        };
        const bool crease = m.flags[i] & edit_mesh::crease;
        if (!relaxed || m.flags[i] & edit_mesh::boundary) return m.points[i];
        if (crease)
            m.along_creases(static_cast<int>(i), [&](int, int k) { add(k); });
        else
            m.neighbours(static_cast<int>(i), add);
        vec3f way = sum / static_cast<float>(count) - m.points[i];
        if (!crease) way -= around[i].normal * dot(way, around[i].normal);
        return m.points[i] + way;
    };
    buffer<vec3f> places(m.point_count());
    const auto is_free = [&](long i) {
        // After a cancel the remaining points just keep their place, and the function returns
        // before move_points.
        return !m.is_held(static_cast<int>(i)) && m.start[i] >= 0 && !m.job->IsCancelled();
    };
    alg::parallel_for(
        m.point_count(), [&](long i) { places[i] = is_free(i) ? settle(i, spread(i)) : m.points[i]; }, 256);
    if (m.job->IsCancelled()) return;
    const buffer<unsigned char> refused = move_points(m, places, false);
    const auto face = [&] {
        alg::parallel_for(m.point_count(), [&](long i) {
            m.home[i] = homes[i];
            if (is_free(i) && !(m.flags[i] & edit_mesh::crease)) m.facing[i] = surface.normal(homes[i]);
        });
    };
    face();
    // Without spreading, the refused place was already the one settled from the point's own
    // position, so another try would bring nothing new.
    if (!relaxed || refused.empty()) return;
    // New points that can't be spread still have to come to the surface.
    alg::parallel_for(
        m.point_count(), [&](long i) { places[i] = refused[i] ? settle(i, m.points[i]) : m.points[i]; }, 256);
    move_points(m, places, false);
    face();
}

}  // namespace ml::csg
