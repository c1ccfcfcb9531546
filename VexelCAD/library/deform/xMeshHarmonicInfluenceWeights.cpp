/*
 * Fades a weight over a mesh from 1 near the dragged points to 0 at the far end. Compute first
 * settles the points whose weight is certain, lets KeepWhatLiesBetween take out free points that
 * don't touch both ends, and solves for the rest with the settled ones as fixed values. Empty
 * Weights mean unusable input or no solution, though counts and radii may be filled in even then.
 */
#include "VexelCAD/library/deform/xMeshHarmonicInfluenceWeights.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelCAD/library/deform/harmonic.h"

namespace {

constexpr double Nothing = 1e-12, Shortest = 1e-6;

/// Drops free points that don't lie between ones with weight 1 and ones with weight 0.
int KeepWhatLiesBetween(const xMeshLibrary::TWeightedPointConnectivity& connectivity,
                        const std::vector<double>& weights, std::vector<unsigned char>& free) {
    std::vector<bool> met(free.size());
    std::vector<int> part;
    int count = 0;
    for (int start = 0; start < static_cast<int>(free.size()); ++start) {
        if (!free[start] || met[start]) continue;
        bool touchesOne = false, touchesZero = false;
        part.assign(1, start);
        met[start] = true;
        // The list grows while it is walked, so the loop goes by index; iterators would not
        // survive a reallocation.
        for (std::size_t i = 0; i < part.size(); ++i)
            for (int k = connectivity.Offsets[part[i]]; k < connectivity.Offsets[part[i] + 1]; ++k) {
                const auto& [next, weight] = connectivity.Neighbors[k];
                // Links without a positive weight neither join points to a part nor count as
                // contact with an end.
                if (weight <= Nothing) continue;
                if (!free[next]) {
                    (weights[next] > 0 ? touchesOne : touchesZero) = true;
                } else if (!met[next]) {
                    met[next] = true;
                    part.push_back(next);
                }
            }
        // With one end alone the solution would be flat, and with none it would be undetermined.
        if (touchesOne && touchesZero)
            count += static_cast<int>(part.size());
        else
            for (const int id : part) free[id] = 0;
    }
    return count;
}

}  // namespace

xMeshHarmonicInfluenceWeights::TResult xMeshHarmonicInfluenceWeights::Compute(
    const Mask& movingMask, const Mask& fixedMask, const Mask& regionMask, const std::vector<float>& distances,
    const xMeshLibrary::TWeightedPointConnectivity& connectivity, const TOptions& options) {
    TResult result;
    const std::size_t count = movingMask.size();
    if (count == 0 || fixedMask.size() != count || regionMask.size() != count || distances.size() != count ||
        connectivity.Size() != static_cast<int>(count))
        return result;
    const auto takesPart = [&](std::size_t i) { return regionMask[i] && !movingMask[i] && !fixedMask[i]; };
    for (std::size_t i = 0; i < count; ++i) {
        // Points that can't be reached carry the largest float, which would otherwise become
        // MaxDistance.
        const bool known = std::isfinite(distances[i]) && distances[i] < 0.9f * std::numeric_limits<float>::max();
        if (takesPart(i) && known) result.MaxDistance = std::max<double>(result.MaxDistance, distances[i]);
    }
    if (result.MaxDistance <= Shortest) return result;

    const double inner = std::max(options.InnerRadius, 0.);
    result.Radius = std::max(std::min(result.MaxDistance, std::max(options.OuterRadius, 0.)), inner + Shortest);
    // With an OuterRadius of 10, a MaxDistance of 8 and no InnerRadius, Radius is 8 and the band
    // 0.02 * 8 = 0.16, so weights are 0 from 7.84 on.
    const double band = std::max(std::max(options.OuterBandFraction, 0.) * result.Radius, Shortest);
    std::vector<double> weights(count);
    Mask free(count);
    for (std::size_t i = 0; i < count; ++i) {
        // The inner radius is tested first, so its points keep 1 even where a wide band reaches
        // over them.
        if (movingMask[i] || (takesPart(i) && distances[i] <= inner))
            weights[i] = 1;
        else if (takesPart(i) && distances[i] >= result.Radius - band)
            ++result.OuterBandCount;
        else
            free[i] = takesPart(i);
    }
    result.FreeCount = KeepWhatLiesBetween(connectivity, weights, free);
    // Nothing is left to solve, as the weights are all 0 or 1 already.
    if (result.FreeCount == 0) {
        result.Weights = std::move(weights);
        return result;
    }
    result.TooManyFreeVertices = result.FreeCount > options.MaxFreeVertices;
    if (result.OuterBandCount == 0 || result.TooManyFreeVertices) return result;

    Mask known(count);
    for (std::size_t i = 0; i < count; ++i) known[i] = !free[i];
    Eigen::MatrixXd values = Eigen::Map<Eigen::VectorXd>(weights.data(), static_cast<long>(count));
    if (!ml::sparse::fill_in(connectivity, {}, known, 1, values)) return result;
    result.Weights.resize(count);
    // Negative link weights or rounding can carry a solution slightly past its ends.
    for (std::size_t i = 0; i < count; ++i) result.Weights[i] = std::clamp(values(static_cast<long>(i), 0), 0., 1.);
    return result;
}
