#pragma once

#include <vector>

#include "VexelCAD/library/deform/CotangentConnectivity.h"

/// How much each point of a mesh follows a drag: 1 at the dragged points and near them, 0 at held ones and where the
/// region ends, and in between as evenly as possible.
class xMeshHarmonicInfluenceWeights {
public:
    struct TOptions {
        double InnerRadius = 0;           ///< up to this distance points follow fully
        double OuterRadius = 0;           ///< the weight fades out before this
        double OuterBandFraction = 0.02;  ///< the last part of it, where the weight is 0 already
        int MaxFreeVertices = 25000;      ///< more aren't solved for
    };
    struct TResult {
        std::vector<double> Weights;  ///< one a point; empty when there is no solution
        int FreeCount = 0;            ///< points between both ends
        int OuterBandCount = 0;
        double Radius = 0;       ///< where the weight ends
        double MaxDistance = 0;  ///< the largest distance in the region
        bool TooManyFreeVertices = false;
    };
    using Mask = std::vector<unsigned char>;

    /// `distances` are those from the dragged points; the largest float means none. Points outside the region get 0.
    static TResult Compute(const Mask& movingMask, const Mask& fixedMask, const Mask& regionMask,
                           const std::vector<float>& distances,
                           const xMeshLibrary::TWeightedPointConnectivity& connectivity, const TOptions& options);
};
