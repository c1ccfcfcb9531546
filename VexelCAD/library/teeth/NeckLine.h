#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothPose.h"

namespace teeth {

/// A place of the closed line along which the gum ends on a tooth. It lies on the tooth's own surface, so it goes
/// wherever that is moved or stretched.
struct NeckPlace {
    int tooth = 0;      ///< 11 to 48
    int triangles = 0;  ///< that the surface had: on another one the place means nothing
    int triangle = 0;
    float second = 0, third = 0;  ///< the weights of these corners
    bool operator==(const NeckPlace&) const = default;
};

std::vector<NeckPlace> KeepNeckLine(int tooth, xPolyData* body, std::span<const ml::vec3f> line);

/// On a closed body that lies in the patient: as it was kept or, without a line for this surface, where the gum reaches
/// it. Without a gum, which may be null, it is where the shape has its neck. Empty when it has none.
std::vector<ml::vec3f> FindNeckLine(int tooth, xPolyData* body, const ToothPose& stands, xPolyData* gum,
                                    std::span<const NeckPlace> kept);

/// How far above its lowest point a closed body has its neck, as a part of its height.
inline constexpr double NeckHeight = .15;

}  // namespace teeth
