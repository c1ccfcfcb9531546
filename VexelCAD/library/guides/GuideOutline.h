#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// What the outline of a guide goes around. Lengths in mm.
struct OutlineNeeds {
    /// A place that is drilled: the direction leads into the jaw.
    struct Site {
        ml::vec3d Origin, Direction;
        double Diameter = 0;  ///< of the sleeve's support
    };

    ml::vec3d Up;                 ///< away from the jaw
    std::vector<ml::vec3d> Arch;  ///< along the teeth, from one end to the other
    std::vector<Site> Implants, Pins;
    std::vector<ml::vec3d> Rim;  ///< the border of the scan, which the guide keeps away from
    float Around = 6.5f;         ///< how far the outline is from the arch, along the surface
    int Smoothness = 56;         ///< iterations

    /// As the user wants a border: that much higher on the teeth, and as even as 0 to 10 tell.
    static OutlineNeeds At(float height, int smoothness);
};

/// Out of the jaw, square to the plane that most of its teeth reach, or of the ridge where there are none. `roughly`
/// where no such plane is near it, as on a piece of a jaw.
ml::vec3d FindBiteDirection(xPolyData* scan, const ml::vec3d& roughly);

/// Along the teeth of a scan, from one end to the other, as far as they stand out from what surrounds them. Empty when
/// they don't.
std::vector<ml::vec3d> FindArch(xPolyData* scan, const ml::vec3d& up);

/// A closed curve on the surface of a jaw that runs around the teeth along the arch, and around all sites. Fails when
/// the arch doesn't lie over the surface.
Result<std::vector<ml::vec3d>> ProposeOutline(xPolyData* surface, const OutlineNeeds& needs, Job& job = Job::Silent());
