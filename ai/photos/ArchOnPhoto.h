#pragma once

#include "ai/photos/xFaceDetection.h"
#include "ai/scans/LookAtScan.h"

namespace ai {

/// How a photograph that was taken from above shows the teeth of a jaw.
struct ArchOnPhoto {
    ml::frame scan;                  ///< in the middle of the teeth: x to the right, y to the lips, z to the viewer
    PhotoPoint at;                   ///< there the photograph shows that middle
    double turn = 0;                 ///< of the jaw, clockwise in radians; 0: lips up
    double pixels = 0;               ///< that a mm has
    std::vector<PhotoPoint> around;  ///< a closed line around the teeth and the gum beside them
};

/// NoResult when the photograph shows no row of teeth like the scan's.
Result<ArchOnPhoto> FindArchOnPhoto(const Photo& photo, const ScanSight& sight, Job& job);

}  // namespace ai
