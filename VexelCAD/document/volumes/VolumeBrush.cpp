/*
 * Changes signed voxel values around one place, either for a brush touch or for a cylindrical
 * stamp. GetBrushExtent limits the work to a block that leaves out the volume's outermost voxels.
 * ApplyBrush and ApplyStamp then build a BrushBox over that block, change values in it by their
 * position relative to the centre, and call Store last. Solid shapes are combined by maximum to
 * add and by minimum to take away, mostly followed by a pass that blends the new rim with its
 * surroundings. Several choices compare filters by number, so the order of TVolumeBrushFilter
 * matters.
 */
#include "VexelCAD/document/volumes/VolumeBrush.h"

#include <cmath>
#include <numbers>

#include "VexelCAD/document/volumes/BrushBox.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Add and Fill can only raise values and Remove can only lower them, while Smooth moves them
// either way. The strength is rounded to whole passes: 2.4 gives two, or four for Fill, and
// anything below 0.5 gives none.
void Relax(BrushBox& box, const BrushTouch& touch) {
    using enum TVolumeBrushFilter;
    const int passes = static_cast<int>(std::lround(touch.strength)) * (touch.filter == Fill ? 2 : 1);
    const auto growth = static_cast<float>(touch.filter == Add      ? touch.growth
                                           : touch.filter == Remove ? -touch.growth
                                                                    : 0);
    // Thresholded bodies are rougher, and smoothed more gently.
    const float share = touch.filter == Smooth && touch.valuesPerMm != 1 ? 0.15f : 1;
    const auto angle = static_cast<float>(std::numbers::pi / 2 / touch.radius);
    for (int pass = 0; pass < passes; ++pass) {
        if (pass > 0) box.Remember();
        box.Each(touch.radius, [&](long voxel, const vec3f& p) {
            float& value = box[voxel];
            // The cosine that lets the brush fade towards its rim.
            const float t2 = length2(p) * angle * angle;
            // A polynomial for the cosine of an angle that runs from 0 at the centre to a quarter
            // turn at the radius. The weight is about 1 in the middle, 0.71 halfway and 0 at the
            // rim.
            const float weight = 0.99940306f - 0.49558073f * t2 + 0.03679168f * t2 * t2;
            const float next = (growth * weight * 7 / 12 + box.Around(voxel)) * weight + (1 - weight) * value;
            if (touch.filter == Smooth)
                value += share * (next - value);
            else
                value = touch.filter == Remove ? std::min(value, next) : std::max(value, next);
        });
    }
}

/// A solid ball; its rim is evened out over the width of `edge`.
void PaintBall(BrushBox& box, const BrushTouch& touch, float edge) {
    const auto R = static_cast<float>(touch.radius), scale = static_cast<float>(touch.valuesPerMm);
    const bool paint = touch.filter == TVolumeBrushFilter::Paint;
    box.Each(R + edge, [&](long voxel, const vec3f& p) {
        float& value = box[voxel];
        // Positive inside the ball. With a radius of 5 mm and one value per mm, a voxel 3 mm from
        // the centre gets 2: Paint raises it to at least 2, Erase lowers it to at most -2.
        const float inside = scale * (R - length(p));
        value = paint ? std::max(value, inside) : std::min(value, -inside);
    });
    box.Remember();
    box.Each(R + 2 * edge, [&](long voxel, const vec3f& p) {
        const float d = length(p);
        if (d < R - edge) return;
        // The share of its own value that a voxel keeps. With R = 5 and edge = 1 it falls from 1
        // at 4 mm to 0 at 5 mm, stays 0 up to 6 mm and is back at 1 at 7 mm.
        const float kept = d < R ? (R - d) / edge : d < R + edge ? 0 : (d - R - edge) / edge;
        box[voxel] = kept * box[voxel] + (1 - kept) * box.Around(voxel);
    });
}

void PaintDisc(BrushBox& box, const BrushTouch& touch, float edge, float voxel) {
    const auto R = static_cast<float>(touch.radius), scale = static_cast<float>(touch.valuesPerMm);
    const vec3f axis(touch.direction);
    // Oblique discs need more to leave no gaps between the rows.
    const float share = std::max({std::abs(axis.x), std::abs(axis.y), std::abs(axis.z)}) > 0.99f ? 0.5f : 0.7f;
    // This is measured to either side of the centre plane, so a share of 0.5 makes the disc as
    // thick as asked, or one voxel if that is more.
    const float thickness = share * std::max(static_cast<float>(touch.thickness), voxel);
    const bool byImage = touch.filter >= TVolumeBrushFilter::HUBrush;
    const float reach = byImage ? R : R + edge;
    box.Each(std::hypot(reach, thickness), [&](long voxel, const vec3f& p) {
        const float height = dot(p, axis);
        const vec3f across = p - height * axis;
        if (std::abs(height) > thickness || length2(across) > reach * reach) return;
        float& value = box[voxel];
        if (!byImage) {
            // Flat in the middle and steep at the rim: with R = 10 mm it is 1 up to 8 mm from the
            // axis, 0.5 at 9 mm and 0 at 10 mm.
            const float inside = scale * std::min(1.f, 5 * (R - length(across)) / R);
            value = touch.filter == TVolumeBrushFilter::Paint2D ? std::max(value, inside) : std::min(value, -inside);
            return;
        }
        const auto found = touch.intensity ? touch.intensity(vec3d(p) + touch.centre) : std::nullopt;
        if (!found) return;
        // Full effect from so far within the window.
        constexpr double Full = 300;
        // Positive within the window, negative beyond it. For a window of 200 to 3000, a CT value
        // of 350 gives 150 / 300 = 0.5, and 100 gives about -0.33.
        const double within = std::clamp(std::min(touch.upper - *found, *found - touch.lower) / Full, -1., 1.);
        const bool counts = touch.inverted ? within < 0 : within >= 0;
        if (touch.filter != TVolumeBrushFilter::HUBrush && !counts) return;
        // The tiny addition keeps a CT value right at the window's end from giving exactly 0,
        // which wouldn't count as body. HUBrush writes negative results too, and so removes where
        // the CT doesn't count.
        const double inside = (touch.inverted ? -within : within) + 1e-10;
        value = scale * static_cast<float>(touch.filter == TVolumeBrushFilter::HUBrushRemove ? -inside : inside);
    });
}

/// Takes off what lies before a plane, within a cylinder.
void ScrapeOff(BrushBox& box, const BrushTouch& touch, float edge) {
    const auto R = static_cast<float>(touch.radius), scale = static_cast<float>(touch.valuesPerMm);
    const auto depth = static_cast<float>(touch.strength * touch.radius / 2);
    const vec3f axis(touch.direction);
    const auto each = [&](auto&& change) {
        box.Each(std::hypot(R + edge, std::max(R, depth) + 2 * edge), [&](long voxel, const vec3f& p) {
            const float height = dot(p, axis), across = length(p - height * axis);
            if (across <= R + edge && height - depth <= 2 * edge) change(voxel, height - depth, across);
        });
    };
    each([&](long voxel, float height, float across) {
        // Negative only where a voxel lies both before the plane and within the cylinder, so only
        // that part is cut. With radius 4 and strength 1 the plane is 2 mm past the centre; a
        // voxel at the centre gets max(-2, -4) = -2 at one value per mm.
        box[voxel] = std::min(box[voxel], scale * std::max(height, across - R));
    });
    box.Remember();
    each([&](long voxel, float, float across) {
        const float kept = std::max((across - R) / (2 * edge), 0.f);
        box[voxel] = kept * box[voxel] + (1 - kept) * box.Around(voxel);
    });
}

// The sign tells body from outside, so unsigned types can't show a removal. Floating-point types
// count as signed here.
bool HoldsNegatives(vtkImageData* volume) {
    bool holds = false;
    if (volume->GetNumberOfScalarComponents() != 1) return false;
    xUtil::ExecuteOnCastScalarPointer([&]<class T>(const T* voxels) { holds = voxels && std::is_signed_v<T>; }, volume);
    return holds;
}

}  // namespace

namespace xVolumeLibrary {

VoxelExtent GetBrushExtent(vtkImageData* volume, const BrushTouch& touch) {
    VoxelExtent extent;
    int centre[3];
    if (volume->GetNumberOfPoints() == 0 || !Point2Index(volume, touch.centre.data(), centre)) return extent;
    const double reach =
        touch.filter == TVolumeBrushFilter::Scrape ? touch.radius * std::max(1., touch.strength / 2) : touch.radius;
    constexpr int Margin = 5;  // for the rim
    for (int axis = 0; axis < 3; ++axis) {
        // At a spacing of 0.5 mm a reach of 3 mm gives 6 + 5 = 11 voxels to each side, before the
        // border is clamped away.
        const int around = static_cast<int>(std::ceil(reach / volume->GetSpacing()[axis])) + Margin;
        const int last = volume->GetDimensions()[axis] - 2;
        if (last < 1) return {};
        extent[2 * axis] = std::clamp(centre[axis] - around, 1, last);
        extent[2 * axis + 1] = std::clamp(centre[axis] + around, 1, last);
    }
    return extent;
}

bool ApplyBrush(vtkImageData* volume, const BrushTouch& touch) {
    using enum TVolumeBrushFilter;
    const VoxelExtent extent = GetBrushExtent(volume, touch);
    if (extent.IsEmpty() || touch.radius <= 0 || !HoldsNegatives(volume)) return false;
    const bool directed = touch.filter >= Paint2D;
    // These touches change nothing but still report true; false is kept for volumes, places and
    // radii that can't be worked on.
    if (touch.filter == Extent || (directed && length2(touch.direction) == 0)) return true;
    const auto edge = static_cast<float>(2 * length(vec3d(volume->GetSpacing())));
    BrushBox box(volume, extent, touch.centre);
    switch (touch.filter) {
        case Paint:
        case Erase:
            PaintBall(box, touch, edge);
            break;
        case Scrape:
            ScrapeOff(box, touch, edge);
            break;
        default:
            if (directed) {
                const vec3d s(volume->GetSpacing()), d = touch.direction;
                PaintDisc(box, touch, edge, static_cast<float>(dot(s, {std::abs(d.x), std::abs(d.y), std::abs(d.z)})));
            } else {
                Relax(box, touch);
            }
    }
    box.Store();
    return true;
}

bool ApplyStamp(vtkImageData* volume, const VolumeStamp& stamp, double valuesPerMm) {
    // A little smaller, as the rim is rounded afterwards.
    const double voxel = GetMaxSpacing(volume), radius = std::max(voxel, stamp.radius - 1.75 * voxel);
    const double half = std::max(voxel, stamp.height - 4 * voxel) / 2, edge = 3 * voxel;
    const double reach = std::hypot(half, radius) + 2 * edge;
    const VoxelExtent extent = GetBrushExtent(volume, {.centre = stamp.centre, .radius = reach});
    if (extent.IsEmpty() || !HoldsNegatives(volume)) return false;
    BrushBox box(volume, extent, stamp.centre);
    std::vector<char> rim(box.Count());
    const vec3f axis(stamp.axis), along(stamp.across);
    box.Each(reach, [&](long at, const vec3f& p) {
        const float height = dot(p, axis);
        const vec3f across = p - height * axis;
        const float length = dot(across, along), width2 = length2(across) - length * length;
        // Counting the width fourfold when squared makes the slot end at half the radius across.
        // Rounding can push width2 slightly below 0, hence the maximum.
        const double out = std::sqrt(length * length + (stamp.elliptic ? 4 : 1) * std::max(width2, 0.f)) - radius;
        const double beyond = std::abs(height) - half;
        if (out > edge || beyond > edge) return;
        float& value = box[at];
        // Has to be taken before the cut overwrites the value. It marks voxels that were near the
        // old surface, and only those are evened out below; walls deep in the body stay as cut.
        rim[at] = std::abs(value) < edge * valuesPerMm;
        value = std::min(value, static_cast<float>(valuesPerMm * std::max(out, beyond)));
    });
    for (int pass = 0; pass < 2; ++pass) {
        box.Remember();
        box.Each(reach, [&](long at, const vec3f&) {
            if (rim[at]) box[at] = box.Around(at);
        });
    }
    box.Store();
    return true;
}

}  // namespace xVolumeLibrary
