#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/deform/RidgeRegion.h"

namespace xMeshLibrary {

/// Why a solution for a grabbed patch is missing.
enum class TRidgeFallback : int {
    None = 0,
    InvalidInput = 1,    ///< no mesh, or masks, lists and connectivity that don't fit it
    NothingToSolve = 2,  ///< nothing that moves, nothing that stays, or nothing between them
    TooManyUnknowns = 3,
    FactorFailed = 4,
    SolveFailed = 5,
    NotFinite = 6,
};

struct TRidgeBiharmonicWeightResult {
    std::vector<float> weights;  ///< one a point, 0 to 1; empty after a failure
    int unknownCount = 0, fixedCount = 0;
    int outOfRangeCount = 0;  ///< weights that had to be cut to 0 or 1
    TRidgeFallback status = TRidgeFallback::None;
};

/// How much each point follows the moving ones, so that the surface bends as little as possible. `maxUnknowns` of 0 is
/// no limit. Without a connectivity one is made; `matrix`, which may be null, places the mesh for that.
TRidgeBiharmonicWeightResult RidgeBiharmonicWeights(xPolyData* mesh, const TRidgeRoles& roles, int maxUnknowns,
                                                    const double* matrix = nullptr,
                                                    const TWeightedPointConnectivity* connectivity = nullptr);

struct TRidgeLaplacianDeformationOptions {
    int maxUnknowns = 12000;            ///< 0: no limit
    float softHandleThreshold = 0.55f;  ///< points with a larger weight are drawn along with the hand
    float softHandleWeight = 2;         ///< how strongly; 0: not at all
};

/// Moves a grabbed patch: the moving points go with the hand, the fixed ones stay, and those between keep the shape of
/// the surface. Begin does the costly part; each move after it is quick.
class xMeshLabelRidgeLaplacianDeformer {
public:
    xMeshLabelRidgeLaplacianDeformer();
    ~xMeshLabelRidgeLaplacianDeformer();

    /// `influenceWeights`, one a point, may be empty.
    bool Begin(xPolyData* mesh, const TRidgeRoles& roles, const TRidgeLaplacianDeformationOptions& options,
               const std::vector<float>& influenceWeights, const double* matrix = nullptr,
               const TWeightedPointConnectivity* connectivity = nullptr);
    void Clear();
    /// The whole way since Begin, not a step. False, and the mesh as it was, when it can't be done; then the reason is
    /// kept, and only Begin helps.
    bool ApplyTranslation(xPolyData* mesh, const std::array<float, 3>& translation);

    bool IsActive() const { return m_state && m_fallback == TRidgeFallback::None; }
    int GetUnknownCount() const { return m_unknownCount; }
    int GetFixedConstraintCount() const { return m_fixedCount; }
    int GetHandleConstraintCount() const;
    TRidgeFallback GetFallbackReason() const { return m_fallback; }
    bool UnknownLimitExceeded() const { return m_fallback == TRidgeFallback::TooManyUnknowns; }
    /// Every point that may move, ascending.
    const std::vector<int>& GetDeformedVertices() const { return m_deformed; }

private:
    struct state;

    std::unique_ptr<state> m_state;
    std::vector<int> m_deformed;
    int m_unknownCount = 0, m_fixedCount = 0;
    TRidgeFallback m_fallback = TRidgeFallback::None;
};

}  // namespace xMeshLibrary
