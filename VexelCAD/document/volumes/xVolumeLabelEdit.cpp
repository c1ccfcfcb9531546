/*
 * Edits and probes the voxels of a body with points and directions that arrive in the world. They
 * go through m_inverse into the frame of the voxels first, and what comes back is given in the
 * world again. The edits of voxels write in place and don't remake the mesh, so a series of them
 * ends with Reconstruct; LocalFilter sets m_lags to mark the gap. CutImpressionShapes alone works
 * on a mesh of the caller's and leaves the voxels as they are.
 */
#include <vtkTransform.h>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/xUtil.h"

using ml::vec3d;

namespace {

/// Of brushes that add or remove, in volumes whose values are much larger than distances.
constexpr double thresholdGrowth = 5;

vec3d Moved(vtkTransform* transform, const vec3d& point) {
    vec3d moved;
    transform->TransformPoint(point.data(), moved.data());
    return moved;
}

// VTK multiplies a normal by the transposed inverse and scales the result to length 1, so only the
// direction survives. A zero direction skips the transform and stays zero.
vec3d MovedNormal(vtkTransform* transform, const vec3d& normal) {
    vec3d moved;
    if (length2(normal) > 0) transform->TransformNormal(normal.data(), moved.data());
    return moved;
}

/// Values between the voxels.
template <class T>
std::optional<double> ValueAt(vtkImageData* volume, const T* voxels, const vec3d& point) {
    const int* const size = volume->GetDimensions();
    long at = 0, steps[3]{1, size[0], 1L * size[0] * size[1]};
    double part[3];
    for (int axis = 0; axis < 3; ++axis) {
        const double place = (point[axis] - volume->GetOrigin()[axis]) / volume->GetSpacing()[axis];
        // Written as a negation so that NaN is turned away too. The last voxel itself still
        // counts; an empty volume has size 0 and fails here before anything is read.
        if (!(place >= 0 && place <= size[axis] - 1)) return {};
        // Keeps a next voxel available at the far end: with 10 voxels and place 9, index is 8 and
        // part is 1, so voxel 9 gets the whole weight.
        const int index = std::min(static_cast<int>(place), std::max(size[axis] - 2, 0));
        part[axis] = place - index;
        at += index * steps[axis];
        // An axis with a single voxel has no next one; with a step of 0 both corners read the same
        // voxel.
        if (size[axis] == 1) steps[axis] = 0;
    }
    double value = 0;
    // Bits 0, 1 and 2 of corner choose the next voxel along x, y and z. With parts 0.25, 0 and 0
    // the voxel at `at` counts 0.75, its neighbour in x 0.25 and the other six nothing.
    for (int corner = 0; corner < 8; ++corner) {
        double weight = 1;
        long voxel = at;
        for (int axis = 0; axis < 3; ++axis) {
            const bool next = corner >> axis & 1;
            weight *= next ? part[axis] : 1 - part[axis];
            if (next) voxel += steps[axis];
        }
        value += weight * static_cast<double>(voxels[voxel]);
    }
    return value;
}

}  // namespace

// Changes the touch itself, so it may run only once on each. GetExtent and LocalFilter take theirs
// by value, which leaves the caller's in the world.
void xVolumeLabel::ToVolume(BrushTouch& touch) const {
    touch.centre = Moved(m_inverse, touch.centre);
    touch.direction = MovedNormal(m_inverse, touch.direction);
    touch.valuesPerMm = GetValuesPerMm();
    if (m_byThreshold) touch.growth = thresholdGrowth;
}

VoxelExtent xVolumeLabel::GetExtent(BrushTouch touch) const {
    ToVolume(touch);
    return xVolumeLibrary::GetBrushExtent(m_volume, touch);
}

VoxelExtent xVolumeLabel::LocalFilter(BrushTouch touch) {
    ToVolume(touch);
    if (!xVolumeLibrary::ApplyBrush(m_volume, touch)) return {};
    // The brush writes straight into the array, so VTK has to be told. m_lags then makes WriteData
    // rebuild the surface before it saves.
    m_volume->Modified();
    m_lags = true;
    return xVolumeLibrary::GetBrushExtent(m_volume, touch);
}

std::optional<double> xVolumeLabel::GetValue(const vec3d& point) const {
    std::optional<double> value;
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) { value = ValueAt(m_volume, voxels, Moved(m_inverse, point)); }, m_volume);
    return value;
}

std::optional<vec3d> xVolumeLabel::FirstHit(const vec3d& start, const vec3d& direction) const {
    // The direction is the difference of two moved points, because MovedNormal would lose its
    // length. That way one t means the same place on both rays: start + direction * t and from +
    // along * t.
    const vec3d from = Moved(m_inverse, start), along = Moved(m_inverse, start + direction) - from;
    // Where the ray is within the volume.
    double bounds[6], enter = 0, leave = 1e300;
    m_volume->GetBounds(bounds);
    for (int axis = 0; axis < 3; ++axis) {
        // Along this axis the ray stands still: it is either beside the volume for good or not
        // limited by the axis, and there is no division by 0.
        if (along[axis] == 0) {
            if (from[axis] < bounds[2 * axis] || from[axis] > bounds[2 * axis + 1]) return {};
            continue;
        }
        const double a = (bounds[2 * axis] - from[axis]) / along[axis];
        const double b = (bounds[2 * axis + 1] - from[axis]) / along[axis];
        // A ray may run against the axis, hence min and max. With bounds 0 to 10, from -5 and
        // along 2, it is inside for t from 2.5 to 7.5. As enter begins at 0, nothing behind the
        // start is found.
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    if (enter > leave || length2(along) == 0) return {};
    std::optional<vec3d> hit;
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            // Half the smallest spacing, turned from a length into a share of `along`: spacing 0.4
            // and length 2 give steps of 0.1 in t.
            const double step = GetMinSpacing() / 2 / length(along), sign = m_flipped ? -1 : 1;
            double before = -1;
            for (double t = enter; t <= leave; t += step) {
                const double value = sign * ValueAt(m_volume, voxels, from + along * t).value_or(-1);
                if (value >= 0) {
                    // Goes back to where the line between the last two samples crosses 0: from -3
                    // to 1 that is a quarter of a step. `before` is below 0 here, or the loop
                    // would have ended, so the divisor is above 0. If the first sample is already
                    // inside, the hit is the place of entry.
                    const double back = t > enter ? value / (value - before) * step : 0;
                    hit = start + direction * (t - back);
                    return;
                }
                before = value;
            }
        },
        m_volume);
    return hit;
}

vec3d xVolumeLabel::VoxelGradient(const vec3d& point) const {
    vec3d gradient;
    int centre[3];
    if (m_volume->GetNumberOfPoints() == 0 ||
        !xVolumeLibrary::Point2Index(m_volume, Moved(m_inverse, point).data(), centre))
        return gradient;
    const int* const size = m_volume->GetDimensions();
    for (int axis = 0; axis < 3; ++axis) {
        // The differences need a voxel on both sides along each axis. At the border the nearest
        // inner voxel stands in, so a size of 3 leaves only index 1.
        if (size[axis] < 3) return gradient;
        centre[axis] = std::clamp(centre[axis], 1, size[axis] - 2);
    }
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            for (int z = -1; z <= 1; ++z)
                for (int y = -1; y <= 1; ++y)
                    for (int x = -1; x <= 1; ++x) {
                        const long at = centre[0] + x + size[0] * (centre[1] + y + 1L * size[1] * (centre[2] + z));
                        // Voxels nearer to the middle count more: 4 for a neighbour across a face,
                        // 2 across an edge, 1 across a corner. Subtracting makes the sum point to
                        // where values fall. Its scale doesn't matter, since MovedNormal returns
                        // length 1.
                        const int weight = (x ? 1 : 2) * (y ? 1 : 2) * (z ? 1 : 2);
                        const double value = weight * static_cast<double>(voxels[at]);
                        gradient -= vec3d(x, y, z) * value;
                    }
        },
        m_volume);
    // From a change per voxel to one per length. Without it, uneven spacing would tilt the
    // direction: the same difference counts twice as much at 0.2 as at 0.4.
    for (int axis = 0; axis < 3; ++axis) gradient[axis] /= m_volume->GetSpacing()[axis];
    return MovedNormal(m_transform, gradient);
}

bool xVolumeLabel::CreateImpression(vtkTransform* place, double radius, double height, bool elliptic) {
    // Directions pass through two frames, from the stamp's own into the world and from there into
    // that of the voxels. The middle of the stamp is the origin of `place`.
    const auto axis = [&](const vec3d& own) { return normalized(MovedNormal(m_inverse, MovedNormal(place, own))); };
    return xVolumeLibrary::ApplyStamp(
        m_volume, {Moved(m_inverse, Moved(place, {})), axis({0, 0, 1}), axis({1, 0, 0}), radius, height, elliptic},
        GetValuesPerMm());
}

bool xVolumeLabel::CreateSleeveGuide(std::vector<GuideSleeve> sleeves, const SleeveCarver::Shape& shape,
                                     xPolyData* border) {
    // Checked before anything is touched, so that false means an unchanged body.
    if (m_volume->GetScalarType() != VTK_FLOAT || m_volume->GetNumberOfPoints() == 0) return false;
    for (GuideSleeve& sleeve : sleeves) {
        sleeve.Origin = Moved(m_inverse, sleeve.Origin);
        sleeve.Direction = MovedNormal(m_inverse, sleeve.Direction);
        sleeve.Across = MovedNormal(m_inverse, sleeve.Across);
    }
    // A copy, because the lines are moved into the frame of the voxels and the caller's border
    // must stay in the world. Without a border, AddSupport gets null rather than an empty mesh.
    const auto lines = MakePolyData();
    if (border) lines->DeepCopy(border);
    lines->TransformPoints(m_inverse, false);
    // The carver changes voxels, while m_mesh isn't remade in between: each column is measured
    // against the surface from before this call.
    SleeveCarver carver(m_volume);
    // All columns first: one may stand in the way to another sleeve.
    for (const GuideSleeve& sleeve : sleeves) carver.AddSupport(sleeve, shape, m_mesh, border ? lines.get() : nullptr);
    for (const GuideSleeve& sleeve : sleeves) carver.ClearAccess(sleeve, shape);
    carver.SmoothChanges();
    m_volume->Modified();
    return true;
}

Status xVolumeLabel::CutImpressionShapes(xPolyData* mesh) const {
    const auto rest = MakePolyData();
    // The cuts run on this copy and reach `mesh` only after the last one has succeeded, so an
    // early return leaves it untouched.
    rest->ShallowCopy(mesh);
    for (const auto& shape : m_impressions) {
        const Status cut = xMeshLibrary::Combine(rest.get(), shape->MakeMesh().get(), BooleanDifference, Job::Silent());
        if (!cut) return cut;
    }
    mesh->ShallowCopy(rest.get());
    return {};
}
