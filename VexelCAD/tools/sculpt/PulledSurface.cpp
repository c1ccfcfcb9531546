/*
 * Moves one part of a surface while another is held, and lets what lies between follow by weights
 * from 0 to 1. Prepare does the slow work once: it finds the core of the part, measures distances
 * and computes three sets of weights, for small moves, for pulling away and for pushing towards
 * the held part. Move then works from the rest positions each time, so moves don't add up; it
 * blends the weights by the distance covered, deforms, and lists the points to be refreshed.
 */
#include "VexelCAD/tools/sculpt/PulledSurface.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/xMeshHarmonicInfluenceWeights.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;

namespace {

using Mask = PulledSurface::Mask;
using Connectivity = xMeshLibrary::TWeightedPointConnectivity;

// The neighbours of all points lie in one array; those of a point run from its own offset up to
// the offset of the next point.
template <class Visit>
void ForNeighbours(const Connectivity& around, int point, Visit&& visit) {
    for (int k = around.Offsets[point]; k < around.Offsets[point + 1]; ++k) visit(around.Neighbors[k].Id);
}

/// What hangs together with a point among those that pass, itself included; `met` grows by them.
template <class Passes>
std::vector<int> Spread(const Connectivity& around, std::vector<int> found, Mask& met, Passes&& passes) {
    for (const int point : found) met[point] = 1;
    // The list grows while it is walked, so it is read by index; an iterator would not survive
    // `push_back`. Points given at the start are taken without asking `passes`.
    for (std::size_t i = 0; i < found.size(); ++i)
        ForNeighbours(around, found[i], [&](int next) {
            if (met[next] || !passes(next)) return;
            met[next] = 1;
            found.push_back(next);
        });
    return found;
}

std::vector<int> Members(const Mask& mask) {
    std::vector<int> ids;
    for (int i = 0; i < static_cast<int>(mask.size()); ++i)
        if (mask[i]) ids.push_back(i);
    return ids;
}

// Empty when there are no points to measure from, which Fading takes to mean that nothing is held.
std::vector<float> DistancesFrom(xPolyData* mesh, const std::vector<int>& points, double limit) {
    std::vector<float> distances;
    if (!points.empty())
        xMeshLibrary::ComputeDistanceFieldFromPoints(mesh, std::vector<long long>(points.begin(), points.end()),
                                                     distances, static_cast<float>(limit));
    return distances;
}

// Rises from 0 to 1 and is flat at both ends: 0.25 gives 0.156, 0.5 gives 0.5.
double Smooth(double t) {
    t = std::clamp(t, 0., 1.);
    return t * t * (3 - 2 * t);
}

}  // namespace

/// How much each point follows the part.
struct PulledSurface::Weighing {
    // `reachable` marks what hangs together with the moving points without crossing held ones.
    // `pinned` in Fading and `core` here are bytes, so threads can write neighbouring entries at
    // once.
    Mask core, fixed, reachable;
    std::vector<float> toCore, toFixed;
    Connectivity around;
    double size = 1, rigid = 0, least = 1, first = 1;

    /// `further`: by how much the reach grows.
    double Reach(double further) const { return std::clamp(further + first, least, std::max(least, 2 * size)); }

    // An empty result means that the weights couldn't be computed this way; Prepare then turns to
    // Fading.
    Weights Even(double further) const {
        return xMeshHarmonicInfluenceWeights::Compute(core, fixed, reachable, toCore, around,
                                                      {.InnerRadius = rigid, .OuterRadius = rigid + Reach(further)})
            .Weights;
    }

    /// By the distance alone, for parts too large to be evened out exactly.
    Weights Fading(double further) const {
        constexpr int Rounds = 10;
        constexpr double Least = 1e-4;
        const double reach = Reach(further);
        const long count = static_cast<long>(core.size());
        Weights weights(count), next(count);
        Mask pinned = core;
        ml::alg::parallel_for(count, [&](long i) {
            if (core[i]) {
                weights[i] = 1;
            } else if (!fixed[i] && reachable[i]) {
                const double d = toCore[i];
                // Within the rigid distance a point follows fully and isn't evened out below
                // either.
                pinned[i] = d <= rigid;
                double weight = pinned[i] ? 1 : Smooth(1 - (d - rigid) / reach);
                if (weight <= Least) weight = 0;
                // The weight also falls towards the held points. With rigid 0, reach 20, 10 from
                // the core and 30 from the held part, it is Smooth(0.5) * Smooth(0.75) = 0.5 *
                // 0.844 = 0.42. The test keeps 0 from being divided by 0.
                if (!pinned[i] && !toFixed.empty())
                    weight *= d + toFixed[i] > 1e-6 ? Smooth(toFixed[i] / (d + toFixed[i])) : .5;
                weights[i] = weight;
            }
        });
        // Each round replaces a free weight by the mean of itself and its free neighbours, pinned
        // ones included. It reads one array and writes the other, so the order of the threads
        // doesn't matter.
        for (int round = 0; round < Rounds; ++round, weights.swap(next))
            ml::alg::parallel_for(count, [&](long i) {
                next[i] = weights[i];
                if (pinned[i] || fixed[i] || !reachable[i]) return;
                double sum = weights[i];
                int all = 1;
                ForNeighbours(around, static_cast<int>(i), [&](int other) {
                    if (fixed[other] || !reachable[other]) return;
                    sum += weights[other];
                    ++all;
                });
                next[i] = sum / all;
            });
        return weights;
    }
};

std::unique_ptr<PulledSurface> PulledSurface::Prepare(xPolyData* mesh, const Mask& moving, const Mask& fixed,
                                                      const Options& options, Job& job) {
    auto pulled = std::make_unique<PulledSurface>();
    Weighing weighing;
    weighing.fixed = fixed;
    weighing.around = xMeshLibrary::BuildCotangentPointConnectivity(mesh);
    const Connectivity& around = weighing.around;
    const std::size_t count = moving.size();
    if (around.Size() != static_cast<int>(count) || fixed.size() != count) return nullptr;
    // A point that is in both masks counts as held.
    const auto isHeld = [&](int point) { return fixed[point] != 0; };
    const auto moves = [&](int point) { return moving[point] && !isHeld(point); };

    // The border of a broad part gives way already; a narrow one moves whole.
    weighing.core.assign(count, 0);
    Mask met(count);
    for (int start = 0; start < static_cast<int>(count); ++start) {
        if (!moves(start) || met[start]) continue;
        ++pulled->m_parts;
        const std::vector<int> part = Spread(around, {start}, met, moves);
        bool any = false;
        for (const int point : part) {
            // A point is inner when all its neighbours move too. On a grid, a patch of 5 by 5
            // points keeps a core of 3 by 3, while a strip two points wide has no inner point and
            // becomes core as a whole.
            bool inner = true;
            ForNeighbours(around, point, [&](int next) { inner = inner && moves(next); });
            weighing.core[point] = inner;
            any |= inner;
        }
        if (!any)
            for (const int point : part) weighing.core[point] = 1;
    }
    const std::vector<int> core = Members(weighing.core);
    if (core.empty() || job.IsCancelled()) return nullptr;
    weighing.reachable.assign(count, 0);
    std::vector<int> starts;
    for (int i = 0; i < static_cast<int>(count); ++i)
        if (moves(i)) starts.push_back(i);
    // Pieces of the mesh that touch the moving points only through held ones stay out, and so keep
    // their place.
    Spread(around, starts, weighing.reachable, [&](int point) { return !isHeld(point); });

    double box[6];
    mesh->GetBounds(box);
    const double size = pulled->m_size = std::max(1., length(vec3d(box[1] - box[0], box[3] - box[2], box[5] - box[4])));
    weighing.toCore = DistancesFrom(mesh, core, 4 * size);
    weighing.toFixed = DistancesFrom(mesh, Members(fixed), 4 * size);
    if (weighing.toCore.size() != count || job.IsCancelled()) return nullptr;

    weighing.size = size;
    weighing.rigid = std::max(options.rigid, 0.);
    weighing.least = std::max(2 * options.brush, 1.);
    // The factor is 1 at a strength of 0.5, about 0.32 at 0 and 3.2 at 1. With a size of 50, a
    // brush of 10 and a strength of 0.5, the first reach is 32.5, and Reach(size) gives 82.5.
    const double share = std::sqrt(0.1 / std::pow(0.01, std::clamp(options.strength, 0., 1.)));
    weighing.first = std::max(weighing.least, std::min(size, 0.65 * size * share));
    constexpr double Pushed = 2.4;
    pulled->m_near = weighing.Even(0);
    if (!pulled->m_near.empty() && !job.IsCancelled()) pulled->m_stretched = weighing.Even(size);
    if (!pulled->m_stretched.empty() && !job.IsCancelled()) pulled->m_pushed = weighing.Even(Pushed * size);
    // A cancel leaves the weights empty as well, so it has to be told apart before the fallback
    // starts. That one replaces all three sets, so that only weights of one kind are blended.
    if (job.IsCancelled()) return nullptr;
    if (pulled->m_pushed.empty()) {
        pulled->m_near = weighing.Fading(0);
        pulled->m_stretched = weighing.Fading(size);
        pulled->m_pushed = weighing.Fading(Pushed * size);
    }

    xLocalizedMeshDeformation& deformation = pulled->m_deformation;
    if (!deformation.InitializeInfluencePreview(mesh, weighing.core, fixed, pulled->m_near)) return nullptr;
    const auto& places = pulled->m_places = deformation.GetRestPositions();
    // `m_rest` keeps the order of the moving ids, and Move hands over its targets in that same
    // order.
    for (const int id : deformation.GetMovingIds()) {
        pulled->m_rest.push_back(places[id]);
        pulled->m_middle += places[id];
    }
    pulled->m_middle = pulled->m_middle / static_cast<double>(pulled->m_rest.size());
    vec3d held;
    const std::vector<int> ends = Members(fixed);
    for (const int id : ends) held += places[id];
    // With several parts there is no single direction towards what is held, so their moves count
    // as pulling.
    if (!ends.empty() && pulled->m_parts == 1)
        pulled->m_toFixed = normalized(held / static_cast<double>(ends.size()) - pulled->m_middle);
    pulled->m_active = deformation.GetActivePreviewIds();
    return pulled;
}

bool PulledSurface::FollowReach(const std::vector<vec3d>& targets) {
    double farthest = 0;
    vec3d middle;
    for (std::size_t i = 0; i < targets.size(); ++i) {
        farthest = std::max(farthest, distance(targets[i], m_rest[i]));
        middle += targets[i] / static_cast<double>(targets.size());
    }
    // Half the size of the mesh gives 0.5, and from the full size on the far weights count alone.
    // A near weight of 0.2 and a far one of 0.6 make 0.4 at 0.5.
    const double blend = std::min(farthest / m_size, 1.);
    const double towards = m_toFixed ? dot(middle - m_middle, *m_toFixed) : 0;
    const bool pushes = towards > 1e-6;
    m_deformation.SetCompressionBulge(std::max(towards, -0.5 * m_size), pushes ? 0.35 : 0.2);
    // Compared with the blend that was last set, not with the last call, so many tiny moves still
    // add up to a change.
    if (std::abs(blend - m_blend) < 1e-5 && pushes == m_pushes) return false;
    const Weights& far = pushes ? m_pushed : m_stretched;
    Weights now(m_near.size());
    for (std::size_t i = 0; i < now.size(); ++i) now[i] = m_near[i] + blend * (far[i] - m_near[i]);
    if (!m_deformation.SetInfluenceWeights(now)) return false;
    m_blend = blend;
    m_pushes = pushes;
    return true;
}

bool PulledSurface::Move(const std::function<vec3d(const vec3d&)>& motion) {
    std::vector<vec3d> targets;
    for (const vec3d& p : m_rest) targets.push_back(motion(p));
    // Must come before Deform, which works with the weights set here.
    FollowReach(targets);
    if (!m_deformation.Deform(targets, m_places)) return false;
    // Those that don't follow any more have gone back.
    const std::vector<int>& active = m_deformation.GetActivePreviewIds();
    m_changed.clear();
    // `set_union` needs both lists in ascending order. Points active only in the move before are
    // listed too, since their places have changed back.
    std::ranges::set_union(m_active, active, std::back_inserter(m_changed));
    m_active = active;
    return true;
}
