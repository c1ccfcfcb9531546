/*
 * Decides which points around a seed follow a local drag, how strongly, and which ones move, stay
 * or are solved for. A ridge_patch supplies the points and their distances from the seed.
 * patch_weights then turns distance into weights in four passes that build on each other: a
 * smoothed falloff, a raised shoulder near the core, a search for the distance to the border and a
 * taper towards it. FindRoles derives the masks and lists from the patch itself, not from the
 * weights. The entry point checks its input, runs both and gathers the diagnostics.
 */
#include "VexelCAD/library/deform/RidgeRegion.h"

#include <algorithm>
#include <queue>

#include "VexelCAD/library/deform/ridge_patch.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/ranges.h"

namespace xMeshLibrary {

namespace {

// Rises from 0 to 1 with no slope or curvature at either end, so blends join without a crease.
// Input outside 0 to 1 is clamped; 0.25 gives about 0.10 and 0.5 gives 0.5.
float SmoothStep(float t) {
    t = std::clamp(t, 0.f, 1.f);
    return t * t * t * (6 * t * t - 15 * t + 10);
}

/// An edge from a point of the patch.
struct edge {
    int to;
    float length;
    bool leaves;  ///< its other end can't move
};

/// How far each point of a patch follows the hand.
class patch_weights {
public:
    // The order matters: the taper needs the border distances and the height jump, and it comes
    // last so that neither the smoothing nor the shoulder can lift the weights at the border
    // again.
    explicit patch_weights(const ridge_patch& patch) : m_patch(patch), m_weights(patch.handle.size()) {
        ml::alg::parallel_transform_with_offsets(
            static_cast<long>(patch.handle.size()),
            [&](long k, std::vector<edge>& out) {
                const int from = patch.handle[k];
                for (const int to : patch.neighbours(from))
                    out.push_back({to, ml::distance(patch.place(to), patch.place(from)), !patch.is_free(to)});
            },
            m_edges, m_offsets);
        Smooth();
        RaiseShoulder();
        FindBorder();
        Taper();
    }

    float operator[](std::size_t k) const { return m_weights[k]; }
    void Describe(TRidgeLocalTranslateWeightDiagnostics& d) const;

private:
    std::span<const edge> Edges(std::size_t k) const {
        return std::span(m_edges).subspan(m_offsets[k], m_offsets[k + 1] - m_offsets[k]);
    }
    float Distance(std::size_t k) const { return m_patch.distance[m_patch.handle[k]]; }
    // The seed counts as core whatever its distance, so its weight of 1 lasts through all passes.
    bool IsCore(std::size_t k) const {
        return m_patch.handle[k] == m_patch.seed || Distance(k) <= m_patch.core + m_patch.tolerance;
    }

    void Smooth();
    void RaiseShoulder();
    void FindBorder();
    void Taper();

    // Held by reference, so the patch has to outlive this object.
    const ridge_patch& m_patch;
    ml::buffer<edge> m_edges;
    ml::buffer<int> m_offsets;
    std::vector<float> m_weights;
    // Indexed like the patch's handle list, not by mesh point, as are the weights.
    std::vector<float> m_toBorder;
    int m_borderEdges = 0, m_borderPoints = 0, m_tapered = 0;
    float m_borderLength = 0, m_jump = 0, m_width = 0, m_fraction = 0;
};

void patch_weights::Smooth() {
    constexpr int Passes = 20;
    constexpr float Share = 0.6f;
    for (std::size_t k = 0; k < m_weights.size(); ++k)
        m_weights[k] = IsCore(k) ? 1 : 1 - SmoothStep(Distance(k) / m_patch.radius);
    std::vector<float> next(m_weights.size());
    // Each pass reads the old weights and writes the new ones elsewhere, so the parallel loop
    // doesn't depend on order. The swap runs after every pass, the last one too, and leaves the
    // result in m_weights.
    for (int pass = 0; pass < Passes; ++pass, m_weights.swap(next))
        ml::alg::parallel_for(static_cast<long>(m_weights.size()), [&](long k) {
            if (IsCore(k)) {
                next[k] = 1;
                return;
            }
            float total = 0, sum = 0;
            for (const edge& e : Edges(k)) {
                if (e.length <= m_patch.tolerance) continue;
                // Shorter edges count more. A neighbour outside the patch adds to the total but
                // nothing to the sum, and so pulls the weight down. A point at 0.5 with two
                // equally long edges, one to a point at 0.5 and one leading out, gets 0.4 * 0.5 +
                // 0.6 * 0.25 = 0.35.
                const float weight = 1 / (m_patch.tolerance + e.length);
                const int other = m_patch.handleIndex[e.to];
                total += weight;
                sum += other >= 0 ? weight * m_weights[other] : 0;
            }
            next[k] = std::clamp(total > 0x1p-23f ? (1 - Share) * m_weights[k] + Share * sum / total : m_weights[k],
                                 0.f, 1.f);
        });
}

/// Around the core the weight falls slowly.
void patch_weights::RaiseShoulder() {
    constexpr float Drop = 0.18f;
    // At least one tolerance wider than the core, so the division below has something to divide
    // by. With a radius of 10 and a core of 1 the shoulder ends at 2, and a point at 1.5 gets no
    // less than 0.91. The floor drops to 0.82 at the end and only raises weights.
    const float core = m_patch.core, shoulder = std::max(0.2f * m_patch.radius, core + m_patch.tolerance);
    for (std::size_t k = 0; k < m_weights.size(); ++k)
        if (Distance(k) <= shoulder + m_patch.tolerance)
            m_weights[k] = std::max(m_weights[k], 1 - Drop * SmoothStep((Distance(k) - core) / (shoulder - core)));
}

// Measures how far each point is from the border along edges inside the patch: Dijkstra's search,
// started from every point that has an edge leading out, at the length of its shortest one. It
// also collects the border's edge lengths and largest height jump for the taper.
void patch_weights::FindBorder() {
    m_toBorder.assign(m_weights.size(), ridge_patch::Unreached);
    using entry = std::pair<float, int>;
    std::priority_queue<entry, std::vector<entry>, std::greater<>> queue;
    for (std::size_t k = 0; k < m_weights.size(); ++k) {
        const int from = m_patch.handle[k];
        bool isBorder = false;
        for (const edge& e : Edges(k)) {
            if (!e.leaves || e.length <= m_patch.tolerance) continue;
            // Height is compared only with points the patch has reached.
            if (m_patch.is_reached(e.to))
                m_jump = std::max(m_jump, std::abs(m_patch.height(from) - m_patch.height(e.to)));
            isBorder = true;
            ++m_borderEdges;
            m_borderLength += e.length;
            if (e.length < m_toBorder[k]) queue.emplace(m_toBorder[k] = e.length, static_cast<int>(k));
        }
        m_borderPoints += isBorder;
    }
    while (!queue.empty()) {
        const auto [d, k] = queue.top();
        queue.pop();
        // An outdated entry: the point was queued again with a shorter way, which has been handled
        // already.
        if (d > m_toBorder[k]) continue;
        for (const edge& e : Edges(k)) {
            const int other = m_patch.handleIndex[e.to];
            if (other < 0 || e.length <= m_patch.tolerance || d + e.length >= m_toBorder[other]) continue;
            queue.emplace(m_toBorder[other] = d + e.length, other);
        }
    }
}

/// Lets the weight end at the border; the wider the steeper the surface is there.
void patch_weights::Taper() {
    // A patch without a border has nothing to fade towards; its weights stay, and so does the
    // width of 0.
    if (m_borderEdges == 0) return;
    const float radius = m_patch.radius;
    // The fraction goes from 0.25, for jumps up to 0.08 of the radius, to 0.4 from 0.22 on.
    m_fraction = 0.25f + 0.15f * SmoothStep((m_jump / radius - 0.08f) / 0.14f);
    const float edges = 4 * m_borderLength / static_cast<float>(m_borderEdges);
    // Four mean border edges wide, but no less than 0.08 of the radius and no more than the
    // fraction allows. With a radius of 10, no jump and edges of 0.5 the width is 2, and a point 1
    // from the border is limited to 0.5.
    m_width = std::max(m_patch.tolerance, std::min(m_fraction * radius, std::max(0.08f * radius, edges)));
    for (std::size_t k = 0; k < m_weights.size(); ++k) {
        // The seed keeps its full weight even right at the border, and so do points from which no
        // way leads there.
        if (m_patch.handle[k] == m_patch.seed || m_toBorder[k] == ridge_patch::Unreached) continue;
        const float limit = SmoothStep(m_toBorder[k] / m_width);
        m_tapered += m_weights[k] > limit + m_patch.tolerance;
        m_weights[k] = std::min(m_weights[k], limit);
    }
}

// The maxima build on what d already holds, so it has to come in fresh.
void patch_weights::Describe(TRidgeLocalTranslateWeightDiagnostics& d) const {
    d.boundaryEdgeCount = m_borderEdges;
    d.boundaryVertexCount = m_borderPoints;
    d.taperedVertexCount = m_tapered;
    d.blendWidth = m_width;
    d.relativeBlendWidth = m_width / m_patch.radius;
    d.blendFraction = m_fraction;
    d.maxBoundaryHeightJump = m_jump;
    float sum = 0;
    for (std::size_t k = 0; k < m_weights.size(); ++k)
        for (const edge& e : Edges(k)) {
            if (e.length <= m_patch.tolerance) continue;
            if (const int other = m_patch.handleIndex[e.to]; other >= 0) {
                const float step = std::abs(m_weights[k] - m_weights[other]);
                d.maxWeightStep = std::max(d.maxWeightStep, step);
                d.maxWeightSlope = std::max(d.maxWeightSlope, step / e.length);
            }
            if (!e.leaves) continue;
            // Summed once per edge that leads out, so a point with two of them counts twice. This
            // matches the edge count in the mean below. The slope takes the weight beyond the
            // border as 0.
            sum += m_weights[k];
            d.maxBoundaryWeight = std::max(d.maxBoundaryWeight, m_weights[k]);
            d.maxBoundarySlope = std::max(d.maxBoundarySlope, m_weights[k] / e.length);
        }
    if (m_borderEdges > 0) d.meanBoundaryWeight = sum / static_cast<float>(m_borderEdges);
}

std::vector<int> Members(const std::vector<unsigned char>& mask) {
    std::vector<int> ids;
    for (int i = 0; i < static_cast<int>(mask.size()); ++i)
        if (mask[i]) ids.push_back(i);
    return ids;
}

// Moving points all come from the patch, which is active throughout, and are never fixed. A crest
// point, however, can be both active and fixed.
void FindRoles(const ridge_patch& patch, TRidgeRoles& out) {
    constexpr std::size_t FewestMoving = 3;
    const std::size_t count = patch.distance.size();
    out.activeMask.assign(count, 0);
    out.movingMask.assign(count, 0);
    out.fixedMask.assign(count, 0);
    // The patch, the crests that end it and one ring beyond them.
    for (const int point : patch.handle) out.activeMask[point] = 1;
    for (const int point : patch.region) {
        if (!patch.is_ridge(point)) continue;
        const auto activate = [&](int id) {
            if (patch.is_reached(id) && patch.distance[id] < patch.radius && !patch.is_protected(id))
                out.activeMask[id] = 1;
        };
        activate(point);
        for (const int next : patch.neighbours(point)) activate(next);
    }
    std::vector<int> nearest = patch.handle;
    // The three nearest points move even if the core holds fewer, and the stable sort keeps the
    // patch's order among equal distances.
    std::ranges::stable_sort(nearest, {}, [&](int point) { return patch.distance[point]; });
    for (std::size_t i = 0; i < nearest.size(); ++i)
        if (i < FewestMoving || patch.distance[nearest[i]] <= patch.core + patch.tolerance)
            out.movingMask[nearest[i]] = 1;
    // Needs the finished active and moving masks: crests that don't move are held, and so is every
    // inactive neighbour of an active point, which closes the region with a fixed rim.
    for (const int point : patch.region) {
        if (patch.is_ridge(point) && !out.movingMask[point]) out.fixedMask[point] = 1;
        if (!out.activeMask[point]) continue;
        for (const int next : patch.neighbours(point))
            if (!out.activeMask[next]) out.fixedMask[next] = 1;
    }
    out.activeVertices = Members(out.activeMask);
    out.movingVertices = Members(out.movingMask);
    out.fixedVertices = Members(out.fixedMask);
}

}  // namespace

bool RidgeLocalTranslateWeights(xPolyData* mesh, const TRidgeSurface& surface, long long seed, float radius,
                                TRidgeLocalTranslateWeights& out) {
    constexpr float Least = 0.005f;
    // Emptied before the checks, so a refused call leaves no old result behind.
    out = {};
    if (!mesh || !mesh->HasPointsPolys() || !(radius > 0) || !std::isfinite(radius) || seed < 0 ||
        seed >= mesh->GetNumberOfPoints() ||
        static_cast<long long>(surface.curvature.size()) != mesh->GetNumberOfPoints())
        return false;
    // The protection list may be shorter than the mesh; a seed past its end counts as unprotected.
    if (seed < static_cast<long long>(surface.protection.size()) && surface.protection[seed]) return false;

    const ridge_patch patch(mesh, surface, static_cast<int>(seed), radius);
    const patch_weights weights(patch);
    // Weights of 0.005 or less are left out of the lists, though their points can still have a
    // role below.
    for (std::size_t k = 0; k < patch.handle.size(); ++k)
        if (std::isfinite(weights[k]) && weights[k] > Least) {
            out.vertices.push_back(patch.handle[k]);
            out.weights.push_back(weights[k]);
        }
    FindRoles(patch, out);
    TRidgeLocalTranslateWeightDiagnostics& d = out.diagnostics;
    weights.Describe(d);
    d.activeVertexCount = static_cast<int>(out.activeVertices.size());
    d.movingVertexCount = static_cast<int>(out.movingVertices.size());
    d.fixedVertexCount = static_cast<int>(out.fixedVertices.size());
    d.weightCount = static_cast<int>(out.weights.size());
    // Needs at least one weight. The seed's weight of 1 provides it as long as the seed is in the
    // patch's handle.
    const auto [least, most] = std::ranges::minmax(out.weights);
    d.minWeight = least;
    d.maxWeight = most;
    return true;
}

}  // namespace xMeshLibrary
