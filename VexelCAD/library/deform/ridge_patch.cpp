/*
 * Grows a movable patch around a grabbed point and stops it at crests, or at furrows if the point
 * itself sits on a crest. All the work happens in the constructor, in a fixed order: distances
 * first, then ridges, then the patch, then the pockets it encloses. `distance` and `handleIndex`
 * go by mesh point, while `ridge` goes by place in `region`, so `index` has to translate and is
 * valid only for reached points.
 */
#include "VexelCAD/library/deform/ridge_patch.h"

#include <algorithm>
#include <queue>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

// Keeps a reference to `surface` and views of the mesh's points and triangles, so both must
// outlive the patch. Protection counts only if it has an entry for every mesh point. A radius of
// 10 gives a core of 0.5 and a tolerance of 0.0001.
ridge_patch::ridge_patch(xPolyData* mesh, const TRidgeSurface& surface, int grabbed, float reach)
    : seed(grabbed),
      radius(reach),
      tolerance(1e-5f * std::max(reach, 1.f)),
      core(0.05f * reach),
      m_surface(surface),
      m_protects(static_cast<long long>(surface.protection.size()) == mesh->GetNumberOfPoints()),
      m_points(mesh->Points()),
      m_triangles(mesh->Triangles()),
      m_direct(mesh->point_point_connectivity()),
      m_around(mesh->point_poly_connectivity()) {
    m_origin = place(seed);
    for (const int t : (*m_around)[seed]) {
        const auto [a, b, c] = m_triangles[t];
        // The cross products aren't normalized before they are added, so larger triangles weigh
        // more in the normal.
        m_normal += ml::cross(place(static_cast<int>(b)) - place(static_cast<int>(a)),
                              place(static_cast<int>(c)) - place(static_cast<int>(a)));
    }
    m_normal = ml::normalized(m_normal);
    Search();
    const bool cusp = IsSeedCusp();
    FindRidges(cusp);
    FindHandle();
    TakeInPockets();
}

// The matrix holds three rows of four, the shift last in each. Distances and heights use these
// places, so the radius is measured after the transformation.
ml::vec3f ridge_patch::place(int point) const {
    const double* m = m_surface.matrix;
    if (!m) return m_points[point];
    const ml::vec3d p(m_points[point]);
    return ml::vec3f(ml::vec3d(m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3], m[4] * p.x + m[5] * p.y + m[6] * p.z + m[7],
                               m[8] * p.x + m[9] * p.y + m[10] * p.z + m[11]));
}

// Dijkstra's search along the edges. It goes half as far again as the radius, so ridges are also
// looked for beyond the rim, though is_free admits nothing from there. Protected points are never
// entered, so paths have to lead around them.
void ridge_patch::Search() {
    const float limit = 1.5f * radius;
    distance.assign(m_points.size(), Unreached);
    index.assign(m_points.size(), -1);
    distance[seed] = 0;
    using entry = std::pair<float, int>;
    std::priority_queue<entry, std::vector<entry>, std::greater<>> queue;
    queue.emplace(0.f, seed);
    while (!queue.empty()) {
        const auto [d, point] = queue.top();
        queue.pop();
        // A shorter way was found after this entry was queued. Only strictly shorter ones are
        // queued, so each point passes here once and `region` comes out sorted by distance.
        if (d > distance[point]) continue;
        index[point] = static_cast<int>(region.size());
        region.push_back(point);
        for (const int next : neighbours(point)) {
            if (is_protected(next)) continue;
            const float far = d + ml::distance(place(next), place(point));
            if (far > limit || far >= distance[next]) continue;
            distance[next] = far;
            queue.emplace(far, next);
        }
    }
}

/// Whether the seed lies on a crest itself, so that furrows end the patch.
bool ridge_patch::IsSeedCusp() const {
    // The seed counts too, so the mean is defined even without neighbours.
    float sum = m_surface.curvature[seed], count = 1;
    for (const int next : neighbours(seed))
        if (is_reached(next)) {
            sum += m_surface.curvature[next];
            ++count;
        }
    return sum / count > (m_surface.limits.baseLow + m_surface.limits.baseHigh) / 2;
}

/// How much each point of the region is a crest, or for a cusp a furrow: 0 to 1.
std::vector<float> ridge_patch::Intensity(bool cusp) const {
    const TBoundaryIntensityParameters& limits = m_surface.limits;
    // For a cusp all signs flip, so one rising ramp serves both cases. With baseHigh 0.2 and ridge
    // 0.6, a curvature of 0.4 gives 0.5.
    const float none = cusp ? -limits.baseLow : limits.baseHigh, full = cusp ? -limits.groove : limits.ridge;
    std::vector<float> intensity;
    for (const int point : region) {
        const float bend = cusp ? -m_surface.curvature[point] : m_surface.curvature[point];
        // The second test avoids dividing by zero when both limits coincide.
        const bool flat = bend <= none || std::abs(full - none) <= 0x1p-23f;
        intensity.push_back(bend >= full ? 1 : flat ? 0 : std::clamp((bend - none) / (full - none), 0.f, 1.f));
    }
    return intensity;
}

// A flood fill with `part` as its own queue. `start` is taken without a test, and `met` is shared
// between calls so that no group is collected twice.
std::vector<int> ridge_patch::Spread(int start, std::vector<unsigned char>& met,
                                     const std::function<bool(int)>& test) const {
    std::vector<int> part{start};
    met[index[start]] = 1;
    for (std::size_t i = 0; i < part.size(); ++i)
        for (const int next : neighbours(part[i]))
            if (is_reached(next) && !met[index[next]] && test(next)) {
                met[index[next]] = 1;
                part.push_back(next);
            }
    return part;
}

// Marks bands of strongly bent points as ridges. Small bands are dropped, as are those both close
// to the seed and low, so that slight bumps near it don't end the patch.
void ridge_patch::FindRidges(bool cusp) {
    constexpr int SmoothingPasses = 4;
    constexpr std::size_t FewestPoints = 4;
    const std::vector<float> intensity = Intensity(cusp);
    std::vector<float> smooth = intensity, next(smooth.size());
    // Each pass reads one list and writes the other; after the swap `smooth` holds the newest.
    for (int pass = 0; pass < SmoothingPasses; ++pass, smooth.swap(next))
        for (std::size_t i = 0; i < region.size(); ++i) {
            float sum = smooth[i], count = 1;
            for (const int other : neighbours(region[i]))
                if (is_reached(other) && !is_protected(other)) {
                    sum += smooth[index[other]];
                    ++count;
                }
            next[i] = sum / count;
        }

    const auto isCandidate = [&](int point) {
        // The smoothed value rules out lone spikes. Where every point has six neighbours, a single
        // 1 among zeros drops to 1/7 in the first pass, and averaging can't raise it again.
        return point != seed && intensity[index[point]] >= 0.45f && smooth[index[point]] >= 0.35f;
    };
    ridge.assign(region.size(), 0);
    std::vector<float> reach(region.size(), Unreached);
    std::vector<unsigned char> met(region.size());
    for (const int start : region) {
        if (met[index[start]] || !isCandidate(start)) continue;
        const std::vector<int> band = Spread(start, met, isCandidate);
        float sum = 0, peak = 0;
        for (const int point : band) {
            sum += distance[point];
            peak = std::max(peak, cusp ? -height(point) : height(point));
        }
        // With a radius of 10, a band needs a mean distance of 3.5 or a peak of 0.8 above the
        // seed, or below it for a cusp.
        const bool bounds = sum / static_cast<float>(band.size()) >= 0.35f * radius || peak >= 0.08f * radius;
        if (band.size() < FewestPoints || !bounds) continue;
        for (const int point : band) {
            ridge[index[point]] = 1;
            reach[index[point]] = distance[point];
        }
    }
    if (!cusp) GrowRidges(reach);
}

/// Widens the crests by one ring towards the seed, unless next to nothing would be left to move.
void ridge_patch::GrowRidges(const std::vector<float>& reach) {
    constexpr int FewestLeft = 3;
    // Tests go against this copy, so points added now don't spread further, and the widening can
    // be undone.
    const std::vector<unsigned char> before = ridge;
    for (std::size_t i = 0; i < region.size(); ++i) {
        if (!before[i]) continue;
        for (const int next : neighbours(region[i])) {
            if (!is_reached(next) || before[index[next]] || is_protected(next) || next == seed) continue;
            const float d = distance[next];
            // With a radius of 10, a crest point at distance 6 takes in a neighbour at 5 but not
            // one at 4, as the gap may be 1.8 at most.
            if (d + tolerance < distance[region[i]] && d > core + tolerance && reach[i] - d <= 0.18f * radius)
                ridge[index[next]] = 1;
        }
    }
    const auto left =
        std::ranges::count_if(region, [&](int point) { return distance[point] > core + tolerance && is_free(point); });
    if (left < FewestLeft) ridge = before;
}

// Keeps both lists in step. Callers make sure that the point isn't in the patch yet, or it would
// be listed twice.
void ridge_patch::Join(int point) {
    handleIndex[point] = static_cast<int>(handle.size());
    handle.push_back(point);
}

void ridge_patch::FindHandle() {
    handleIndex.assign(m_points.size(), -1);
    // The seed joins untested, so the patch is never empty. From there only free points are
    // crossed, so what lies behind a ridge stays out even within the radius.
    Join(seed);
    for (std::size_t i = 0; i < handle.size(); ++i)
        for (const int next : neighbours(handle[i]))
            if (handleIndex[next] < 0 && is_free(next)) Join(next);
}

bool ridge_patch::IsOnBorder(int point) const {
    const auto faces = (*m_around)[point];
    return std::ranges::any_of(neighbours(point), [&](int next) {
        // An edge with just one triangle is on the border, so exactly one of the faces around the
        // point holds the neighbour.
        return std::ranges::count_if(faces, [&](int t) { return std::ranges::count(m_triangles[t], next) > 0; }) == 1;
    });
}

/// What the patch encloses belongs to it, crests too.
void ridge_patch::TakeInPockets() {
    const auto isInside = [&](int point) {
        return is_reached(point) && distance[point] < radius && !is_protected(point);
    };
    const auto isOpen = [&](int point) { return isInside(point) && handleIndex[point] < 0; };
    std::vector<unsigned char> met(region.size());
    for (const int start : region) {
        if (met[index[start]] || !isOpen(start)) continue;
        const std::vector<int> pocket = Spread(start, met, isOpen);
        // A pocket that touches the border or a point beyond the radius isn't enclosed. Protected
        // neighbours don't count as a way out.
        const bool escapes = std::ranges::any_of(pocket, [&](int point) {
            return IsOnBorder(point) || std::ranges::any_of(neighbours(point), [&](int next) {
                       return !isInside(next) && !is_protected(next);
                   });
        });
        if (escapes) continue;
        for (const int point : pocket) {
            Join(point);
            // Clears the mark so that is_ridge and is_free agree with the point now being in the
            // patch.
            ridge[index[point]] = 0;
        }
    }
}

}  // namespace xMeshLibrary
