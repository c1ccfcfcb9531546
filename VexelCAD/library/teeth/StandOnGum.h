#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"
#include "VexelCAD/library/teeth/ArchShape.h"

class xPolyData;
namespace ml::rtree {
class triangles;
}

namespace teeth {

/// Whether a scan shows gum there and no tooth: gum is smooth, teeth have cusps and edges.
bool IsGum(xPolyData& scan, const ml::vec3d& place);
bool IsGum(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
           const ml::rtree::triangles& tree, const ml::vec3d& place);

/// In a jaw without teeth marks lie on the gum. They rise to where the tops of teeth are that stand on it: by the
/// height of a crown, in one plane, and no farther than the other jaw allows, which may be null. Toothless jaws share
/// the room between them. Marks on teeth stay, and all others with them.
void RaiseFromGum(std::vector<ToothPlace>& marks, const ml::vec3d& up, xPolyData& scan, xPolyData* otherJaw);

}  // namespace teeth
