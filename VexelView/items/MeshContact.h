#pragma once

#include "VexelView/items/ItemMesh.h"

/// Moves points of one mesh into the frame of another: a turn, then a shift.
struct MeshPlacement {
    ml::vec3d X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};  ///< rows of the turn
    ml::vec3d Shift;

    ml::vec3d operator()(const ml::vec3d& p) const { return ml::vec3d(dot(X, p), dot(Y, p), dot(Z, p)) + Shift; }
    MeshPlacement Inverse() const;
};

/// Whether two closed meshes touch, or one lies inside the other. `place` moves `b` into the frame of `a`.
bool MeshesTouch(const ItemMesh& a, const ItemMesh& b, const MeshPlacement& place);

/// The shortest way between their surfaces, exact; 0 when they touch or one lies inside the other. Meshes that are
/// farther apart than `limit` give the limit, which is faster.
double MeshDistance(const ItemMesh& a, const ItemMesh& b, const MeshPlacement& place, double limit);
