/*
 * Drags part of a volume along by resampling its depths. MoveTo cuts the way into short steps,
 * copies the depths of a box around the place, and then gives each voxel the depth from where its
 * material came. The place moves on with each step, so callers repeat MoveTo until it returns
 * true, and GetExtent must be asked before the step that it is meant for.
 */
#include "VexelCAD/tools/voxels/VolumePull.h"

#include <cmath>
#include <vector>

#include "VexelCAD/library/volume/interpolate.h"
#include "VexelCAD/tools/voxels/EditVoxels.h"
#include "VexelCAD/tools/voxels/ExtentAround.h"

using ml::vec3d;

namespace {

// With a radius of 10 the bell has a width of 3.5 and is cut off at 13, where it has fallen to
// about 0.001, so the edge leaves no visible step.
constexpr double width = 0.35, end = 1.3;  ///< of the bell by which the surroundings follow, in radii
// The bell is steepest at exp(-0.5) / width, about 1.73 per radius. Times 0.25 that is 0.43, and
// below 1 no two places change their order.
constexpr double most = 0.25;              ///< more in one go would fold the body

}  // namespace

VolumePull::VolumePull(xVolumeLabel& label, const vec3d& place, double radius)
    : m_label(label), m_place(place), m_radius(radius) {}

VoxelExtent VolumePull::GetExtent() const {
    ml::vec3f own(m_place);
    m_label.GetInverseTransform()->TransformPoint(own.data(), own.data());
    return ExtentAround(*m_label.GetVolume(), {own}, (end + most) * m_radius);
}

bool VolumePull::MoveTo(const vec3d& place) {
    vec3d way = place - m_place;
    // With a radius of 10, a way of 6 is done in steps of 2.5, 2.5 and 1, and only the third call
    // returns true.
    const double left = length(way), step = std::min(left, most * m_radius);
    if (left > 0) way *= step / left;
    const VoxelExtent extent = GetExtent();
    // True also when there is nothing to change, so that a caller who repeats the call comes to an
    // end.
    if (extent.IsEmpty() || step == 0) return true;

    // Depths as they are now, of which the new ones are taken.
    vtkImageData& volume = *m_label.GetVolume();
    const ml::voxel::grid all(&volume);
    // A grid of the box alone: its origin is the first voxel of the extent, so indices into the
    // copy start at 0.
    const ml::voxel::grid part({extent.Size(0), extent.Size(1), extent.Size(2)},
                               vec3d(all.origin.x + extent[0] * all.spacing.x, all.origin.y + extent[2] * all.spacing.y,
                                     all.origin.z + extent[4] * all.spacing.z),
                               all.spacing);
    const double* const toOwn = m_label.GetInverseTransform()->GetMatrix()->GetData();
    std::vector<double> before(part.count());
    const auto at = [&](const vec3d& own) {
        int index[3];
        for (int axis = 0; axis < 3; ++axis)
            index[axis] = static_cast<int>(std::lround((own[axis] - part.origin[axis]) / part.spacing[axis]));
        return part.index(index[0], index[1], index[2]);
    };
    // Changes nothing: the assignment returns the same depth. The whole box has to be read before
    // the second pass writes, or that pass would sample voxels that were already moved.
    EditVoxels(m_label, volume, extent,
               [&](const vec3d& there, double depth) { return before[at(ml::voxel::moved(toOwn, there))] = depth; });
    EditVoxels(m_label, volume, extent, [&](const vec3d& there, double depth) {
        if (distance(there, m_place) > (end + most) * m_radius) return depth;
        vec3d from = there;
        constexpr int Rounds = 6;
        // The pull depends on where the material was, which is what is sought. Each round puts the
        // last guess in again, and as the error shrinks to 0.43 or less each time, six rounds
        // leave under 1 percent.
        for (int i = 0; i < Rounds; ++i) {
            const double away = distance(from, m_place) / (width * m_radius);
            from = there - way * (away * width > end ? 0 : std::exp(-0.5 * away * away));
        }
        // Out of the bell's reach the voxel keeps its exact value, without a detour through
        // interpolation.
        if (from == there) return depth;
        return ml::voxel::interpolate(part, before.data(), ml::voxel::moved(toOwn, from), depth);
    });
    m_place += way;
    return step == left;
}
