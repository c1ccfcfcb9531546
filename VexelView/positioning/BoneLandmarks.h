#pragma once

#include "VexelView/positioning/BoneSegmentation.h"
#include "VexelView/positioning/DentalCurve.h"

/// Unites places that lie close together, so that bone has to be found around few of them. The places are in their
/// order along the arch, and only neighbours are united.
namespace xImplantPositioningBoneLandmarkGenerator {

using positioning::BoneLandmark;

struct Cluster {
    ml::vec3d center;
    std::vector<int> members;
};

/// How good a division is: first the farthest member counts, then a sum that prefers clusters of one size.
struct Metric {
    double maxRadius = 0, score = 0;
};
bool LexiBetter(const Metric& a, const Metric& b, double tolerance);

/// Distances are the largest along an axis. Each cluster's members lie within `r` of its centre.
std::vector<Cluster> SequentialLInfClusters(const std::vector<ml::vec3d>& points, double r);
/// Moves single members between neighbours as long as that makes the division better.
void PolishClusters(std::vector<Cluster>& clusters, const std::vector<ml::vec3d>& points, double r,
                    double sizeVarianceWeight, double inverseSizeWeight, double tolerance, int maxIterations);

/// Adds landmarks so that a cube of `boxSize` around each holds one of `pointBoxSize` around all its points.
void GenerateLandmarks(const std::vector<BoneLandmark>& points, std::vector<BoneLandmark>& landmarks, double boxSize,
                       double pointBoxSize);

}  // namespace xImplantPositioningBoneLandmarkGenerator

namespace positioning {
struct MissingTooth;

/// Near the crowns, on the dental curve.
std::vector<BoneLandmark> GetMinimalSetOfBoneLandmarks(const std::vector<MissingTooth>& missing,
                                                       const DentalCurve& curve);
}  // namespace positioning
