#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/matching/SurfaceMatch.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::matching {

/// How far places lie from a scan, which must outlive this. Nothing beyond its rim or farther than `reach`: there it
/// doesn't show what is there.
class ScanDistance {
public:
    ScanDistance(const Scan& scan, float reach);
    std::optional<float> To(const vec3f& place) const;

private:
    const Scan m_scan;
    const float m_reach;
    rtree::triangles m_tree;
    std::vector<char> m_isRim;
};

}  // namespace ml::matching
