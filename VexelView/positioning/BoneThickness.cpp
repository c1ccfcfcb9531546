/*
 * Measures how much bone stands beside an implant and turns it into costs. Rays leave the
 * implant's wall at regular depths towards both sides; their lengths are used twice, once sorted
 * per side for a low percentile and a median, and once in pairs by depth for the asymmetry. A side
 * or pair without hits leaves the high default costs in place.
 */
#include "VexelView/positioning/BoneThickness.h"

#include "VexelView/positioning/CostShapes.h"

namespace positioning {
namespace {

constexpr double Spacing = 0.1;
constexpr int First = 10;  ///< nothing counts in the first millimetre

/// The bone near the top counts most; long implants of front teeth may come out of the middle further down.
double SampleWeight(int k, int count, int toothNumber) {
    const int last = std::max(count - 10, 0), full = toothNumber <= 3 ? 30 : 50;
    if (k < 10) return 0.1 * (k + 1);
    if (k > last) return 0.05;
    if (k < std::min(last, full)) return 1;
    // Falls from 1 at `full` to the floor, squared. With 90 samples, tooth 5 at k = 65 has 15 /
    // 30, so 0.25; tooth 2 at k = 55 has 25 / 50, divided by 1.5 and squared, about 0.11.
    const double length = std::max(count - full - 10, 1);
    double weight = (last - k) / length;
    if (toothNumber <= 3) weight /= (k - full) / length + 1;
    return std::max(weight * weight, 0.05);
}

/// `inner` and `outer`: the bone towards tongue and cheek.
double Asymmetry(double inner, double outer) {
    const double both = inner + outer;
    if (both > 4 || both < 2) {
        // With ample bone on both sides a difference hardly matters: 3 and 2.5 give 0.25 * 0.05.
        // With 1 and 4 the factor is 1 and the cost 9.
        const double lack = std::clamp(std::max(2 - outer, 2 - inner), 0.0025, 1.0);
        return (outer - inner) * (outer - inner) * std::sqrt(lack);
    }
    // In between, one side has a goal: 2 mm outside if the sum is above 3, else 1 mm inside.
    return both > 3 ? (2 - outer) * (2 - outer) : (1 - inner) * (1 - inner);
}

}  // namespace

BoneThickness MeasureThickness(const xImplantPositioningCollider& bone, const ImplantPose& pose, double width,
                               double height, int toothNumber) {
    BoneThickness result;
    const int count = std::max(static_cast<int>(std::ceil(height / Spacing)) - First, 0);
    // Kept per thread to reuse their memory, as the search calls this very often.
    thread_local std::vector<std::array<double, 2>> pairs;
    thread_local std::vector<double> pDistFromCylinderToBorder;
    // -1 marks a ray that met nothing; such a depth is left out of the asymmetry.
    pairs.assign(count, {-1, -1});
    for (const int side : {0, 1}) {
        const Vec way = pose.turnedLateralAxis * (side == 0 ? 1 : -1);
        pDistFromCylinderToBorder.clear();
        for (int k = 0; k < count; ++k) {
            const Vec origin =
                pose.implantTopPoint + pose.turnedDepthAxis * ((k + First) * Spacing) + way * (width / 2);
            const auto hit = bone.Triangles().first_hit({origin, way}, 0.01, 10);
            if (!hit) continue;
            pairs[k][side] = hit.t;
            pDistFromCylinderToBorder.push_back(hit.t);
        }
        if (pDistFromCylinderToBorder.empty()) continue;
        const auto at = [&](std::size_t part) {
            const auto place =
                pDistFromCylinderToBorder.begin() + static_cast<long>(pDistFromCylinderToBorder.size() / part);
            // Reorders the list, which is harmless because `pairs` holds the lengths by depth. Of
            // 10 hits, part 5 takes the third smallest.
            std::ranges::nth_element(pDistFromCylinderToBorder, place);
            return *place * (side == 0 ? 2 : 1);  // half the bone is enough towards the tongue
        };
        result.pPercentile20thPair[side] = pScaleFunction(at(5), false);
        result.pMedianPair[side] = pScaleFunction(at(2), true);
    }

    double sum = 0, weights = 0;
    for (int k = 0; k < count; ++k) {
        const auto [inner, outer] = pairs[k];
        if (inner < 0 || outer < 0) continue;
        const double weight = SampleWeight(k, count, toothNumber);
        sum += weight * Asymmetry(inner, outer);
        weights += weight;
    }
    if (weights > 0) result.meanAsymmetry = sum / weights;
    return result;
}

}  // namespace positioning
