#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Gum that a patient lacks, made of one piece with new teeth. Lengths in mm.
namespace gingiva {

/// Where the gum meets a tooth.
struct Collar {
    std::vector<ml::vec3f> neck;  ///< closed
    ml::vec3d up;                 ///< out of the gum
};

struct Shape {
    float Offset = 0;               ///< the gap between the jaw and the gum
    float Thickness = 2;            ///< where no tooth stands
    float GingivaExtension = 0.5f;  ///< how far the gum stands out around the necks
    float GingivaThickness = 5;     ///< half of the height over which it widens towards the roots
    float GingivaSmoothness = 1.5f;
    bool operator==(const Shape&) const = default;
};

/// A closed curve on a jaw through at least three places on it.
std::vector<ml::vec3f> LayOutline(xPolyData* jaw, std::span<const ml::vec3f> places);

/// Gum within closed curves on a jaw, which has no undercuts. It rises to each neck and ends there, so that the crowns
/// stay free, and between neighbours it rises a little higher. Curves that lie apart give pieces of their own, each
/// closed.
Result<xPolyDataPtr> GrowGum(xPolyData* jaw, const std::vector<std::vector<ml::vec3f>>& outlines,
                             const std::vector<Collar>& collars, const Shape& shape, Job& job = Job::Silent());

}  // namespace gingiva
