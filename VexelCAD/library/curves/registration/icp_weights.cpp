/*
 * Decides how much each point pair counts in one round of the registration. WeighPairs rates the
 * pairs one by one, giving a weight and a badness, and then DropOutliers takes the weight from the
 * worst and cuts that of distant ones. The flags in m_isFar pass between the two, so that a pair
 * already judged by its distance isn't judged again. MeanGap2 reads the finished weights and so
 * belongs after WeighPairs.
 */
#include <numeric>

#include "VexelCAD/library/curves/registration/icp_iteration.h"

namespace {

constexpr float Unlimited = std::numeric_limits<float>::max();
/// What a pair counts that can hardly be right.
constexpr float Suspect = 0.01f;

}  // namespace

// A distance equal to the limit isn't counted. With no pairs, 0 / 0 gives NaN, and the callers'
// test for more than 0.5 is then false.
double xIterativeClosestPointTransform::Iteration::PartBelow(float distance) const {
    return static_cast<double>(
               std::count_if(m_distances.begin(), m_distances.end(), [&](float d) { return d < distance; })) /
           static_cast<double>(m_count);
}

double xIterativeClosestPointTransform::Iteration::MeanGap2() const {
    double sum = 0, weight = 0;
    for (std::size_t i = 0; i < m_count; ++i) {
        if (m_weights[i] == 0) continue;
        sum += m_weights[i] * static_cast<double>(m_distances[i]) * m_distances[i];
        weight += m_weights[i];
    }
    // Without a weighted pair the answer is the largest number, so that having matched nothing
    // can't pass for a perfect fit.
    return weight > 0 ? sum / weight : std::numeric_limits<double>::max();
}

// Opposed normals give the least weight, equal ones nearly 1, and a right angle 0.5. With relative
// 0.4, the right-angled near pair returns 0.4 * 0.5 = 0.2 and gets badness 1 - min(0.9, 0.6) =
// 0.4. Needs m_pairs[i] >= 0, since that indexes the target normals.
float xIterativeClosestPointTransform::Iteration::WeightByNormals(std::size_t i, float relative, bool mostAreNear) {
    constexpr float Least = 0.05f, Nearly1 = 0.9999999f;
    // Rounding can push the dot product of unit vectors past 1, where acos gives NaN.
    const float agreement = std::clamp(dot(m_targetNormals[m_pairs[i]], m_normals[i]), -Nearly1, Nearly1);
    float weight = std::max(Least, 1 - std::acos(agreement) / static_cast<float>(M_PI));
    const int done = m_self.NumberOfIterations;
    if (m_distances[i] > m_self.DistanceLimit) {
        if (mostAreNear) {
            weight *= Suspect;
            m_isFar[i] = true;
        } else if (done <= 9 && done < 0.2 * m_self.MaximumNumberOfIterations &&
                   m_self.MeanDistance > 2 * m_self.MaximumMeanDistance) {
            // At first, distant pairs are what pulls the surfaces together.
            weight = std::min(weight + 0.5f, 1.f);
            // The flag also spares this pair the cut at DistanceLimit in DropOutliers, which would
            // undo the raise.
            m_isFar[i] = true;
        }
    }
    relative = std::max(relative, Least);
    m_badness[i] = 1 - std::min(weight + relative, 1 - relative);
    return relative * weight;
}

void xIterativeClosestPointTransform::Iteration::WeighPairs() {
    float farthest = 0;
    for (std::size_t i = 0; i < m_count; ++i)
        if (m_pairs[i] >= 0) farthest = std::max(farthest, m_distances[i]);
    const bool mostAreNear = PartBelow(m_self.DistanceLimit) > 0.5;
    std::fill(m_isFar.begin(), m_isFar.end(), 0);
    for (std::size_t i = 0; i < m_count; ++i) {
        m_weights[i] = 0;
        // Points without a partner rank as the worst and so use up the outlier quota first.
        m_badness[i] = Unlimited;
        if (m_pairs[i] < 0) continue;
        const float relative = farthest > 0 ? m_distances[i] / farthest : 0;
        m_badness[i] = relative;
        float weight = 1;
        // When all pairs have met, distances tell nothing.
        if (farthest > 0) switch (m_self.WeightComputationMode) {
                case 1:
                    weight = relative;
                    break;
                case 2:
                    weight = 1 - relative;
                    break;
                case 3:
                    weight = WeightByNormals(i, relative, mostAreNear);
                    break;
                default:
                    break;
            }
        m_weights[i] = weight * m_self.SourceWeights[m_ids[i]] * m_self.TargetWeights[m_pairs[i]];
    }
    DropOutliers();
}

void xIterativeClosestPointTransform::Iteration::DropOutliers() {
    // Rounded up: a share of 0.25 among 10 pairs drops 3. A negative share drops none, and one
    // above 1 stops at m_count.
    const std::size_t worst = std::min(
        m_count, static_cast<std::size_t>(std::ceil(std::max(0.f, m_self.PercentageOfOutliers) * float(m_count))));
    if (worst > 0) {
        std::vector<int> order(m_count);
        std::iota(order.begin(), order.end(), 0);
        const auto isWorse = [&](int a, int b) {
            // Equal badness goes by index, so that the choice among ties is fixed.
            return m_badness[a] != m_badness[b] ? m_badness[a] > m_badness[b] : a < b;
        };
        std::nth_element(order.begin(), order.begin() + static_cast<long>(worst) - 1, order.end(), isWorse);
        for (std::size_t i = 0; i < worst; ++i) m_weights[order[i]] = 0;
    }
    const auto doubt = [&](float limit) {
        for (std::size_t i = 0; i < m_count; ++i) {
            if (m_isFar[i] || !(m_distances[i] > limit)) continue;
            m_weights[i] *= Suspect;
            m_isFar[i] = true;
        }
    };
    if (m_self.DistanceLimit < Unlimited) doubt(m_self.DistanceLimit);
    const bool isLate = 2 * m_self.MaximumMeanDistance >= m_self.MeanDistance ||
                        m_self.NumberOfIterations > 0.9 * m_self.MaximumNumberOfIterations;
    if (!isLate) return;
    // The smallest limit that holds more than half of the distances applies: with 30% below 0.5
    // and 70% below 1, pairs beyond 1 are cut.
    for (const float limit : {0.5f, 1.f, 2.f, 3.f})
        if (PartBelow(limit) > 0.5) return doubt(limit);
}
