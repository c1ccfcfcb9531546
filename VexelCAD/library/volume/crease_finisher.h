#pragma once

#include <span>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/box_frame.h"
#include "VexelCAD/library/volume/grid.h"
#include "foundation/Job.h"

namespace ml::voxel {

/// Turns the edges of an offset surface onto its creases. Where the surface then passes through itself or folds, its
/// points go back to their edges between the voxels, where it never does.
struct crease_finisher {
    std::span<const vec3f> plain;  ///< the points as the voxels gave them
    std::span<const vec3f> away;   ///< for each the direction in which its distance from the mesh grows
    const rtree::triangles& mesh;
    const grid& voxels;
    const box_frame& frame;  ///< that the surface will leave: this rounds its points once more
    float distance, voxel;

    /// False after a cancel.
    bool run(std::span<vec3f> points, std::span<triangle_ids> triangles, Job& job) const;

private:
    vec3f along_its_edge(const vec3f& point) const;
};

}  // namespace ml::voxel
