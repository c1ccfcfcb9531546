#pragma once

#include <functional>

#include "testing/phantom/anatomy.h"

namespace phantom {

Mesh MakeScan(const Anatomy& head, const ScanOptions& options);
Mesh ToothSurface(const ToothShape& tooth, int triangles, bool crownOnly = false);

/// `RemovePoints` by place.
void RemoveIf(Mesh& mesh, const std::function<bool(Vec)>& goes);
void Append(Mesh& mesh, const Mesh& other);
std::vector<Vec> Normals(const Mesh& mesh);  ///< unit vectors at the points

}  // namespace phantom
