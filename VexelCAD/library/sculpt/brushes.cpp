#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/sculpt/xFreeFormTool.h"

using ml::vec3f;

namespace xml {
namespace {

/// From 1 in the middle to 0 at the radius, in the shape of an S.
float Falloff(float distance2, float radius) {
    const float u = 2 * std::clamp(1 - std::sqrt(distance2) / radius, 0.f, 1.f) - 1;
    return 0.5f * (1 + 1.5f * u / (std::abs(u) + 0.5f));
}

std::vector<float> Falloffs(const std::vector<float>& distances2, float radius, float strength) {
    std::vector<float> weights(distances2.size());
    std::transform(distances2.begin(), distances2.end(), weights.begin(),
                   [&](float d2) { return strength * Falloff(d2, radius); });
    return weights;
}

/// Neighbours pull in proportion to the square of their distance, so that an uneven mesh stays in place.
template <class Place, class Neighbours>
vec3f Pull(const vec3f& from, const Neighbours& neighbours, Place&& place) {
    vec3f pull;
    float weight = 0;
    for (const int neighbour : neighbours) {
        const vec3f way = place(neighbour) - from;
        const float distance = length(way);
        pull += way * distance;
        weight += distance;
    }
    return weight < std::numeric_limits<float>::epsilon() ? vec3f() : pull * (0.5f / weight);
}

}  // namespace

std::vector<vec3f> xFreeFormTool::relaxed(std::span<const int> ids, std::span<const float> weights, int iterations,
                                          bool outwards) {
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    const vec3f* const normals = point_normals();
    const long count = static_cast<long>(ids.size());
    std::vector<vec3f> places(count), next(count);
    std::vector<int> begin(count + 1), size(count);
    for (long i = 0; i < count; ++i) {
        places[i] = points[ids[i]];
        m_pointSlots[ids[i]] = static_cast<int>(i);
        begin[i + 1] = begin[i] + 2 * static_cast<int>(m_rings[ids[i]].size());
    }
    // Neighbours that move as well by their place here, others as the complement of their number.
    std::vector<int> around(begin[count]);
    ml::alg::parallel_for(
        count,
        [&](long i) {
            int* const first = &around[begin[i]];
            int* last = first;
            for (const int triangle : m_rings[ids[i]])
                for (const auto id : triangles[triangle]) {
                    if (id == ids[i]) continue;
                    const int code = m_pointSlots[id] < 0 ? ~static_cast<int>(id) : m_pointSlots[id];
                    if (std::find(first, last, code) == last) *last++ = code;
                }
            size[i] = static_cast<int>(last - first);
        },
        512);
    for (const int id : ids) m_pointSlots[id] = -1;
    for (int round = 0; round < iterations; ++round) {
        ml::alg::parallel_for(
            count,
            [&](long i) {
                const vec3f step = Pull(places[i], std::span(&around[begin[i]], size[i]),
                                        [&](int code) { return code < 0 ? points[~code] : places[code]; }) *
                                   weights[i];
                next[i] = outwards && !(dot(normals[ids[i]], step) > 0) ? places[i] : places[i] + step;
            },
            512);
        places.swap(next);
    }
    return places;
}

void xFreeFormTool::LocalAddRemoveMaterial(int center_id, const vec3f& centre, float radius, float strength) {
    // Small brushes look further round for their direction.
    const float room = std::clamp(radius - 0.25f, 0.f, 0.75f);
    Connect(center_id, centre, radius + 1 - room / 0.75f);
    std::vector<int> ids;
    std::vector<float> distances2;
    CopyAndExcludeProtectedNodes(ids, distances2);
    if (ids.empty()) return;
    vec3f direction;
    for (const int id : ids) direction += point_normals()[id];
    direction = normalized(direction);
    const std::vector<float> weights = Falloffs(distances2, radius, 1);
    std::vector<vec3f> to = relaxed(ids, weights, 1);
    for (std::size_t i = 0; i < ids.size(); ++i) to[i] += direction * (weights[i] * strength);
    move(ids, to);
}

/// How the place in a picture changes along the surface around a point.
struct xFreeFormTool::slope {
    vec3f from, u, v;
    float reach = 0;  ///< of a slide that stays among the neighbours
};

void xFreeFormTool::LocalLaplacianSmoothing(int center_id, const vec3f& centre, float radius, float strength,
                                            int iterations, bool fill_only) {
    Connect(center_id, centre, radius);
    std::vector<int> ids;
    std::vector<float> distances2;
    CopyAndExcludeProtectedNodes(ids, distances2);
    if (ids.empty()) return;
    const std::vector<float> weights = Falloffs(distances2, radius, strength);
    std::vector<vec3f> to = relaxed(ids, weights, iterations, fill_only);
    if (!fill_only) restore_volume(ids, weights, to);
    const std::vector<slope> slopes = picture_slopes(ids);
    move(ids, to);
    keep_picture(ids, slopes);
}

std::vector<xFreeFormTool::slope> xFreeFormTool::picture_slopes(std::span<const int> ids) const {
    auto* const places = vtkFloatArray::SafeDownCast(m_mesh->GetPointData()->GetTCoords());
    if (!places || places->GetNumberOfComponents() != 2) return {};
    const auto at = [data = static_cast<const float*>(places->GetPointer(0))](int id) {
        return std::array{data[2 * id], data[2 * id + 1]};
    };
    const auto points = m_mesh->Points();
    std::vector<slope> slopes(ids.size());
    ml::alg::parallel_for(
        static_cast<long>(ids.size()),
        [&](long i) {
            const int id = ids[i];
            const std::vector<int> around = neighbours(id);
            slopes[i].from = points[id];
            // Where the picture has a seam its other side lies elsewhere.
            if (around.size() != m_rings[id].size()) return;
            const vec3f n = point_normals()[id];
            const vec3f x = normalized(cross(n, std::abs(n.x) < 0.7f ? vec3f(1, 0, 0) : vec3f(0, 1, 0)));
            const vec3f y = cross(n, x);
            float xx = 0, xy = 0, yy = 0, reach = 0, sums[2][2]{};
            for (const int other : around) {
                const vec3f way = points[other] - points[id];
                const float a = dot(way, x), b = dot(way, y);
                xx += a * a;
                xy += a * b;
                yy += b * b;
                const float step[]{at(other)[0] - at(id)[0], at(other)[1] - at(id)[1]};
                for (int k = 0; k < 2; ++k) {
                    sums[k][0] += a * step[k];
                    sums[k][1] += b * step[k];
                }
                reach = std::max(reach, std::hypot(step[0], step[1]));
            }
            const float area = xx * yy - xy * xy;
            if (!(area > 1e-6f * xx * yy)) return;
            const auto solved = [&](const float(&sum)[2]) {
                return (x * (sum[0] * yy - sum[1] * xy) + y * (sum[1] * xx - sum[0] * xy)) / area;
            };
            slopes[i].u = solved(sums[0]);
            slopes[i].v = solved(sums[1]);
            slopes[i].reach = reach / 2;
        },
        256);
    return slopes;
}

/// Points slide along the surface while it is evened out, and the picture on it mustn't go with them.
void xFreeFormTool::keep_picture(std::span<const int> ids, const std::vector<slope>& slopes) {
    if (slopes.empty()) return;
    auto* const places = vtkFloatArray::SafeDownCast(m_mesh->GetPointData()->GetTCoords());
    const auto points = m_mesh->Points();
    for (std::size_t i = 0; i < ids.size(); ++i) {
        const slope& s = slopes[i];
        const vec3f way = points[ids[i]] - s.from;
        const float du = dot(s.u, way), dv = dot(s.v, way), length = std::hypot(du, dv);
        if (length == 0) continue;
        const float share = std::min(1.f, s.reach / length);
        float* const place = places->GetPointer(2LL * ids[i]);
        place[0] += du * share;
        place[1] += dv * share;
    }
    places->Modified();
}

/// Round shapes shrink when they are evened out, which costs a crown its contacts. The loss goes back to where it came
/// from, along the new surface.
void xFreeFormTool::restore_volume(std::span<const int> ids, std::span<const float> weights, std::vector<vec3f>& to) {
    const auto points = m_mesh->Points();
    const vec3f origin = points[ids[0]];
    for (std::size_t i = 0; i < ids.size(); ++i) m_pointSlots[ids[i]] = static_cast<int>(i);
    std::vector<vec3f> areas(ids.size());
    double lost = 0;
    for (const int t : triangles_around(ids)) {
        const auto& corners = m_mesh->Triangles()[t];
        vec3f before[3], after[3];
        for (int k = 0; k < 3; ++k) {
            const int slot = m_pointSlots[corners[k]];
            before[k] = points[corners[k]] - origin;
            after[k] = slot < 0 ? before[k] : to[slot] - origin;
        }
        lost += dot(before[0], cross(before[1], before[2])) - dot(after[0], cross(after[1], after[2]));
        const vec3f area = cross(after[1] - after[0], after[2] - after[0]);
        for (const auto id : corners)
            if (m_pointSlots[id] >= 0) areas[m_pointSlots[id]] += area;
    }
    for (const int id : ids) m_pointSlots[id] = -1;
    // Both sums are six times the volume.
    double gain = 0;
    for (std::size_t i = 0; i < ids.size(); ++i) gain += weights[i] * length(areas[i]);
    if (!(gain > 0)) return;
    const float rise = static_cast<float>(lost / gain);
    for (std::size_t i = 0; i < ids.size(); ++i) to[i] += normalized(areas[i]) * (weights[i] * rise);
}

vec3f xFreeFormTool::original(int point) const {
    const float* const kept = m_stroke ? m_stroke->original(point) : nullptr;
    return kept ? vec3f(kept) : m_mesh->Points()[point];
}

void xFreeFormTool::LocalScrape(int center_id, float radius, float depth) {
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    Connect(center_id, points[center_id], radius);
    vec3f normal;
    for (const int t : triangles_around(m_nodes)) {
        const auto& [a, b, c] = triangles[t];
        const vec3f at = original(static_cast<int>(a));
        normal += normalized(cross(original(static_cast<int>(b)) - at, original(static_cast<int>(c)) - at));
    }
    normal = normalized(normal);

    // The surface that the stroke found, evened out twice where the brush is, so that a single bump doesn't count.
    const auto pulled = [&](int point, auto&& place) {
        const vec3f from = place(point);
        return from + Pull(from, neighbours(point), place);
    };
    const auto once = [&](int point) { return pulled(point, [&](int id) { return original(id); }); };
    const vec3f origin = pulled(center_id, once) - normal * depth;

    std::vector<int> ids;
    std::vector<float> weights;
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
        if (is_protected(m_nodes[i]) || dot(points[m_nodes[i]] - origin, normal) <= 0) continue;
        ids.push_back(m_nodes[i]);
        const float logistic = 1 / (1 + std::exp(-7 * (1 - std::sqrt(m_distances2[i]) / radius)));
        const float share = 2 * (logistic - 0.5f);
        weights.push_back(share * share * (3 - 2 * share));  // without a crease at the rim
    }
    if (ids.empty()) return;
    constexpr int Passes = 100;
    std::vector<vec3f> to = relaxed(ids, std::vector<float>(ids.size(), 1.f), Passes);
    for (std::size_t i = 0; i < ids.size(); ++i) {
        const vec3f flat = to[i] - normal * std::max(0.f, dot(to[i] - origin, normal)), from = points[ids[i]];
        to[i] = from + (flat - from) * weights[i];
    }
    move(ids, to);
    m_scraped.insert(m_scraped.end(), ids.begin(), ids.end());
}

void xFreeFormTool::EndLocalScrape() {
    std::sort(m_scraped.begin(), m_scraped.end());
    m_scraped.erase(std::unique(m_scraped.begin(), m_scraped.end()), m_scraped.end());
    constexpr std::size_t TooFew = 10;
    if (m_scraped.size() > TooFew) move(m_scraped, relaxed(m_scraped, std::vector<float>(m_scraped.size(), 1.f), 2));
    m_scraped.clear();
}

void xFreeFormTool::BeginLocalTranslate(int center_id, float radius) {
    Connect(center_id, m_mesh->Points()[center_id], 2 * radius);
    CopyAndExcludeProtectedNodes(m_held, m_weights);
    constexpr float Width2 = 0.35f * 0.35f;
    for (float& value : m_weights) value = std::exp(-0.5f * value / (radius * radius) / Width2);
}

void xFreeFormTool::hold(std::vector<int> points, std::vector<float> weights) {
    m_held = std::move(points);
    m_weights = std::move(weights);
}

void xFreeFormTool::LocalTranslate(const vec3f& motion) {
    const auto points = m_mesh->Points();
    std::vector<vec3f> to(m_held.size());
    for (std::size_t i = 0; i < m_held.size(); ++i) to[i] = points[m_held[i]] + motion * m_weights[i];
    move(m_held, to);
}

}  // namespace xml
