#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

namespace teeth {

/// Places on a crown, in its own frame.
struct ToothLandmarks {
    /// The tips of cusps, the highest first; of front teeth the middle of the edge.
    std::vector<ml::vec3d> cusps;
    /// Where it touches its neighbours, towards the middle of the arch and away from it.
    ml::vec3d mesial, distal;
};

/// A tooth of a library. In its own frame x leads to the tongue, z out of the gum, and y along the arch: to the
/// patient's left in the upper jaw, to the right in the lower one. The origin is the middle of the crown.
struct LibraryTooth {
    int number = 0;                     ///< 11 to 48
    std::shared_ptr<xPolyData> crown;   ///< open below; its border is the neck's line
    std::shared_ptr<xPolyData> pontic;  ///< closed; rests on the gum
    ToothLandmarks landmarks;
    std::shared_ptr<xPolyData> neck{};  ///< where the gum begins, as lines; null where no library tells it
};

/// A tooth of the library that workflows take crowns and pontics from. Any thread may ask. Each is loaded once, stays
/// in memory and isn't to be changed. Fails when the library has no such tooth.
Result<std::shared_ptr<const LibraryTooth>> FindLibraryTooth(int number);

/// A generic tooth, whatever libraries there are.
Result<std::shared_ptr<const LibraryTooth>> FindGenericTooth(int number);

using ToothSource = std::function<Result<std::shared_ptr<const LibraryTooth>>(int number)>;
/// For the catalogue of libraries, which says where teeth come from. Until then they are the generic ones.
void SetToothSource(ToothSource source);

/// From the shape alone, for teeth that come without them. `crown` lies in the frame of a library tooth.
ToothLandmarks FindToothLandmarks(xPolyData* crown, int number);

/// The same tooth of the other side.
LibraryTooth MirroredTooth(const LibraryTooth& tooth);

/// A copy where the pose puts it, with normals.
xPolyDataPtr PlacedTooth(xPolyData* tooth, const ToothPose& pose);

}  // namespace teeth
