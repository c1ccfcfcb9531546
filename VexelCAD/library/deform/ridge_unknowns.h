#pragma once

#include "VexelCAD/library/deform/RidgeDeformer.h"

namespace xMeshLibrary {

/// The points of a patch whose way has to be solved for.
struct ridge_unknowns {
    TRidgeFallback problem = TRidgeFallback::None;
    const TWeightedPointConnectivity* given = nullptr;
    TWeightedPointConnectivity made;  ///< when none is given
    std::vector<int> points;          ///< each in a part that touches moving points and others that stay
    int count = 0;                    ///< with those in other parts, when there is a problem

    const TWeightedPointConnectivity& connectivity() const { return given ? *given : made; }
};

ridge_unknowns FindRidgeUnknowns(xPolyData* mesh, const TRidgeRoles& roles, int maxUnknowns, const double* matrix,
                                 const TWeightedPointConnectivity* connectivity);

}  // namespace xMeshLibrary
