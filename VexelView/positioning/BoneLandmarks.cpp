/*
 * Covers the missing teeth with few landmarks near the dental curve. Each crown is taken to its
 * nearest curve point, the points are divided greedily into runs of neighbours, and single members
 * then move between adjacent runs while that improves the division. A cluster's centre is the
 * middle of the region that lies within `r` of all its members, measured per axis. The order of
 * the points is kept throughout, and polishing leaves the number of clusters as it is.
 */
#include "VexelView/positioning/BoneLandmarks.h"

#include <numeric>
#include <optional>

#include "VexelCAD/library/ml/box.h"
#include "VexelView/positioning/AutomaticPositioning.h"

namespace xImplantPositioningBoneLandmarkGenerator {
namespace {

using ml::vec3d;
using Points = std::vector<vec3d>;

/// Where a centre may lie that is within `r` of all members.
ml::box3d Feasible(const Points& points, const std::vector<int>& members, double r) {
    // Intersects the cubes around the members: places at 0 and 10 on an axis with r = 9.2 leave
    // 0.8 to 9.2. Without members the box stays huge, so the caller has to check for that itself.
    ml::box3d box{{-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300}};
    for (const int m : members)
        for (int axis = 0; axis < 3; ++axis) {
            box.min[axis] = std::max(box.min[axis], points[m][axis] - r);
            box.max[axis] = std::min(box.max[axis], points[m][axis] + r);
        }
    return box;
}

bool RecomputeAllCenters(std::vector<Cluster>& clusters, const Points& points, double r) {
    for (Cluster& cluster : clusters) {
        const ml::box3d box = Feasible(points, cluster.members, r);
        // Stops at the first cluster that can't be centred; the later ones keep their old centres.
        if (cluster.members.empty() || box.empty()) return false;
        cluster.center = box.center();
    }
    return true;
}

double ComputeClusterMaxLinf(const Points& points, const Cluster& cluster) {
    double largest = 0;
    for (const int m : cluster.members) {
        const vec3d d = points[m] - cluster.center;
        largest = std::max({largest, std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    }
    return largest;
}

struct Weights {
    double sizeVariance, inverseSize, targetSize;
};

Metric ComputeMetric(const Points& points, const std::vector<Cluster>& clusters, const Weights& weights) {
    Metric metric;
    for (const Cluster& cluster : clusters) {
        const double radius = ComputeClusterMaxLinf(points, cluster),
                     size = static_cast<double>(cluster.members.size());
        metric.maxRadius = std::max(metric.maxRadius, radius);
        // With r = 9.2 and the weights of GenerateLandmarks, a cluster of 3 with radius 5 and a
        // target size of 2 adds 5 + 0.46 + 0.017 = 5.477.
        metric.score += radius + weights.sizeVariance * (size - weights.targetSize) * (size - weights.targetSize) +
                        weights.inverseSize / std::max(size, 1.0);
    }
    return metric;
}

/// With one member of cluster `from` moved to the neighbour before or behind it.
std::vector<Cluster> Moved(std::vector<Cluster> clusters, int from, int to) {
    auto& source = clusters[from].members;
    auto& target = clusters[to].members;
    // Takes the member at the shared border, which keeps the order: {0, 1} and {2, 3, 4} become
    // {0, 1, 2} and {3, 4}. The source needs at least two members, or it ends up empty.
    if (to < from) {
        target.push_back(source.front());
        source.erase(source.begin());
    } else {
        target.insert(target.begin(), source.back());
        source.pop_back();
    }
    return clusters;
}

}  // namespace

bool LexiBetter(const Metric& a, const Metric& b, double tolerance) {
    // Radii within the tolerance count as equal, and the score has to win by more than the
    // tolerance, so rounding noise can't pass for an improvement.
    if (std::abs(a.maxRadius - b.maxRadius) > tolerance) return a.maxRadius < b.maxRadius;
    return a.score < b.score - tolerance;
}

std::vector<Cluster> SequentialLInfClusters(const Points& points, double r) {
    std::vector<Cluster> clusters;
    for (int i = 0; i < static_cast<int>(points.size()); ++i) {
        if (!clusters.empty()) {
            std::vector<int>& members = clusters.back().members;
            members.push_back(i);
            // Only the last cluster is tried. Along one axis with r = 9.2, places at 0, 10, 18 and
            // 30 give {0, 10, 18} and {30}, as a cluster may span 18.4.
            if (!Feasible(points, members, r).empty()) continue;
            members.pop_back();
        }
        clusters.push_back({points[i], {i}});
    }
    RecomputeAllCenters(clusters, points, r);
    return clusters;
}

void PolishClusters(std::vector<Cluster>& clusters, const Points& points, double r, double sizeVarianceWeight,
                    double inverseSizeWeight, double tolerance, int maxIterations) {
    const int count = static_cast<int>(clusters.size());
    if (count < 2) return;
    const double total = std::accumulate(clusters.begin(), clusters.end(), 0.0,
                                         [](double sum, const Cluster& c) { return sum + c.members.size(); });
    // Moves change neither the total nor the number of clusters, so this average size holds for
    // the whole run.
    const Weights weights{sizeVarianceWeight, inverseSizeWeight, total / count};
    RecomputeAllCenters(clusters, points, r);
    Metric current = ComputeMetric(points, clusters, weights);

    const auto improve = [&] {
        std::vector<double> radii;
        for (const Cluster& cluster : clusters)
            radii.push_back(std::round(ComputeClusterMaxLinf(points, cluster) * 1e6));
        std::vector<int> order(count);
        std::iota(order.begin(), order.end(), 0);
        // Starts with the widest cluster, where a move can lower the largest radius. The radii
        // were rounded to a millionth so that nearly equal ones keep their order along the arch.
        std::ranges::stable_sort(order, std::greater(), [&](int i) { return radii[i]; });
        for (const int from : order) {
            if (clusters[from].members.size() < 2) continue;
            std::optional<std::vector<Cluster>> best;
            for (const int to : {from - 1, from + 1}) {
                if (to < 0 || to >= count) continue;
                auto candidate = Moved(clusters, from, to);
                if (!RecomputeAllCenters(candidate, points, r)) continue;
                const Metric metric = ComputeMetric(points, candidate, weights);
                if (!LexiBetter(metric, current, tolerance)) continue;
                current = metric;  // the second move has to beat the first
                best = std::move(candidate);
            }
            if (!best) continue;
            clusters = std::move(*best);
            return true;
        }
        return false;
    };
    for (int i = 0; i < maxIterations && improve(); ++i) {
    }
}

void GenerateLandmarks(const std::vector<BoneLandmark>& points, std::vector<BoneLandmark>& landmarks, double boxSize,
                       double pointBoxSize) {
    // With 38.4 and 20 this is 9.2: a place that far from the centre reaches 9.2 + 10 = 19.2 with
    // its own cube, exactly half of 38.4.
    const double r = (boxSize - pointBoxSize) / 2;
    if (r < 0) return;
    Points places;
    for (const BoneLandmark& point : points) places.emplace_back(point.point);
    std::vector<Cluster> clusters = SequentialLInfClusters(places, r);
    PolishClusters(clusters, places, r, 0.05 * r, 0.05, 1e-9, 20);
    for (const Cluster& cluster : clusters) {
        BoneLandmark& landmark = landmarks.emplace_back();
        landmark.point = ml::vec3f(cluster.center);
        for (const int m : cluster.members)
            landmark.teeth.insert(landmark.teeth.end(), points[m].teeth.begin(), points[m].teeth.end());
    }
}

}  // namespace xImplantPositioningBoneLandmarkGenerator

namespace positioning {

std::vector<BoneLandmark> GetMinimalSetOfBoneLandmarks(const std::vector<MissingTooth>& missing,
                                                       const DentalCurve& curve) {
    std::vector<BoneLandmark> points, landmarks;
    for (const MissingTooth& tooth : missing) {
        // AutomaticPositioning proposes no implant without a crown, so no bone has to be found for
        // such a tooth.
        if (tooth.crown.IsEmpty()) continue;
        ml::box3f box;
        for (const ml::vec3f& p : tooth.crown.points) box.add(p);
        const int nearest = curve.FindNearestPoint(Vec(box.center()));
        points.push_back({{tooth.number}, ml::vec3f(curve[nearest])});
    }
    // The size of the pieces of a volume that are looked at together, and what each tooth needs of it.
    xImplantPositioningBoneLandmarkGenerator::GenerateLandmarks(points, landmarks, 38.4, 20);
    return landmarks;
}

}  // namespace positioning
