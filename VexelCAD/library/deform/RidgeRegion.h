#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class xPolyData;

namespace xMeshLibrary {

/// What becomes of the points of a mesh when a part of it is moved: each role as a mask, one byte a point, and as a
/// list of ids, ascending.
struct TRidgeRoles {
    std::vector<int> activeVertices;  ///< these may move
    std::vector<int> movingVertices;  ///< these go with the hand
    std::vector<int> fixedVertices;   ///< these stay
    std::vector<unsigned char> activeMask, movingMask, fixedMask;
};

struct TRidgeLocalTranslateWeightDiagnostics {
    int activeVertexCount = 0, movingVertexCount = 0, fixedVertexCount = 0, weightCount = 0;
    float minWeight = 0, maxWeight = 0;
    float maxWeightStep = 0, maxWeightSlope = 0;  ///< between neighbours, and for each millimetre
    int boundaryEdgeCount = 0, boundaryVertexCount = 0, taperedVertexCount = 0;
    float maxBoundaryWeight = 0, meanBoundaryWeight = 0, maxBoundarySlope = 0;
    float blendWidth = 0, relativeBlendWidth = 0, blendFraction = 0, maxBoundaryHeightJump = 0;
};

struct TRidgeLocalTranslateWeights : TRidgeRoles {
    std::vector<int> vertices;   ///< the points that follow, and how much of the way
    std::vector<float> weights;  ///< up to 1
    TRidgeLocalTranslateWeightDiagnostics diagnostics;
};

/// From which curvature on a point counts as a crest or a furrow, and the range of neither.
struct TBoundaryIntensityParameters {
    float ridge, groove, baseLow, baseHigh;
};

struct TRidgeSurface {
    std::vector<float> curvature;  ///< one value a point
    TBoundaryIntensityParameters limits;
    std::vector<unsigned char>
        protection;                  ///< points that can't move; of another length than the mesh it protects none
    const double* matrix = nullptr;  ///< places the mesh, 16 values row by row; null: as it is
};

/// Finds what moves when the surface is grabbed at a point: a patch within `radius` that ends at the crests around it,
/// or for a point on a crest at the furrows. False, and everything empty, when nothing can move.
bool RidgeLocalTranslateWeights(xPolyData* mesh, const TRidgeSurface& surface, long long seed, float radius,
                                TRidgeLocalTranslateWeights& out);

}  // namespace xMeshLibrary
