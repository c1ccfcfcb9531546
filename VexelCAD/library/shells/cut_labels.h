#pragma once

#include <optional>

#include "VexelCAD/library/shells/mesh_walls.h"
#include "foundation/Job.h"

namespace ml::voxel {

/// What a cut makes of each voxel of a shell.
enum class cut_label : unsigned char {
    open,      ///< in the shell, and not reached
    outside,   ///< not in the shell
    far_side,  ///< behind the cut, seen from a reached voxel
    reached,
    near_side,  ///< reached, and beside the cut
    near_band,
    far_band,
    smoothed
};

/// Grows from a voxel through open ones without crossing a wall. Returns the voxel behind the wall that was met last;
/// nothing when none was met or the job was cancelled.
std::optional<long> flood(const grid& g, const mesh_walls& walls, long start, buffer<cut_label>& labels, Job& job);

/// Widens both sides of the cut to bands: reached voxels up to `radius` away from the near side, open ones that near to
/// the far side.
void mark_bands(const grid& g, int radius, buffer<cut_label>& labels);

/// Grows the zone of all voxels that are neither outside nor reached by one voxel in every direction.
void grow_smoothed(const grid& g, buffer<cut_label>& labels);

inline bool in_zone(cut_label l) {
    return l != cut_label::outside && l != cut_label::reached;
}

}  // namespace ml::voxel
