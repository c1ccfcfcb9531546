/*
 * Walks along a line of sight in steps of one unit and reads the raw intensity at each place
 * inside the box. An ordinary look ends the walk at the first value that it shows, while for a
 * maximum projection the whole way is needed.
 */
#include "VexelView/views/PickVolume.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xVolumeVTK.h"

std::optional<VolumePoint> PickVolume(const xVolumeVTK& look, const TRawData& volume,
                                      const std::array<VolumePoint, 2>& box, const VolumePoint& start,
                                      const VolumeVector& direction) {
    const auto& [low, high] = box;
    // The lower sides belong to the box, the upper ones don't.
    const auto inside = [&](const VolumePoint& p) {
        return p.v[0] >= low.v[0] && p.v[1] >= low.v[1] && p.v[2] >= low.v[2] && p.v[0] < high.v[0] &&
               p.v[1] < high.v[1] && p.v[2] < high.v[2];
    };
    // No voxel lies farther than the far corner of the box around the ray's start and the volume.
    const double reach =
        views::Length(VolumeVector::From(volume.Get3DDims().data())) + views::Length(start - VolumePoint{});
    std::optional<VolumePoint> found;
    // One below the smallest 16-bit value, so that the first voxel read counts whatever it holds.
    int best = -32769;
    for (double t = 0; t < reach; ++t) {
        const VolumePoint p = start + direction * t;
        if (!inside(p)) continue;
        const auto value = volume.GetRawIntensityValue(p);
        if (!value) continue;
        if (!look.IsMIP() && look.GetOpacityForIntensity(*value) > 0.001) return p;
        // Of equally bright places the nearest stays, because a later one has to be brighter.
        if (look.IsMIP() && *value > best) best = *value, found = p;
    }
    return found;
}
