/*
 * Replaces a body's protection mask with one that marks the points lying within the gap plus 0.3
 * of the jaw.
 */
#include "VexelView/cad/dentures/ProtectFit.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/ml/parallel.h"

void ProtectFit(xMeshLabel* body, xPolyData* jaw, float gap) {
    constexpr float Near = 0.3f;
    if (!body || !jaw) return;
    const auto tree = jaw->polygon_tree();
    const auto points = body->GetMesh()->Points();
    // Bytes instead of vector<bool>, whose packed bits can't be written by several threads at
    // once.
    std::vector<unsigned char> inside(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()),
                          [&](long i) { inside[i] = bool(tree->closest(points[i], (gap + Near) * (gap + Near))); });
    body->GetProtectionMask() = std::move(inside);
}
