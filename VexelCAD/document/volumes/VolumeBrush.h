#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/document/volumes/VoxelExtent.h"
#include "VexelCAD/library/ml/vec3.h"

class vtkImageData;

/// What a brush does to the voxels. Settings and tools keep these numbers.
enum class TVolumeBrushFilter : int {
    Smooth = 0,
    Add = 1,     ///< grows the body slowly
    Remove = 2,  ///< wears it away
    Fill = 3,    ///< closes dents and gaps
    Extent = 4,  ///< changes nothing
    Paint = 5,   ///< a solid ball
    Erase = 6,
    Paint2D = 7,  ///< a disc, one slice thick
    Erase2D = 8,
    Scrape = 9,          ///< planes the surface off
    HUBrush = 10,        ///< a disc; what the CT shows decides where it adds and where it removes
    HUBrushAdd = 11,     ///< adds only
    HUBrushRemove = 12,  ///< removes only
    Pull = 13,           ///< takes hold of the surface; it doesn't work touch by touch
};

/// One touch of a brush. Places and directions are in the volume's own frame.
struct BrushTouch {
    TVolumeBrushFilter filter = TVolumeBrushFilter::Smooth;
    ml::vec3d centre{};
    double radius = 1;
    /// How often the first four kinds repeat; for Scrape, how deep it goes, in half radii.
    double strength = 1;
    double valuesPerMm = 1;
    /// Of Add and Remove, for each repetition.
    double growth = 0.018;

    /// For discs, where they face; for Scrape, into the body.
    ml::vec3d direction{};
    /// Of discs. One voxel at least.
    double thickness = 0;

    /// For the three last kinds: the CT's value at a place, if it has one, and which values count as the body.
    std::function<std::optional<double>(const ml::vec3d&)> intensity{};
    double lower = 0, upper = 0;
    bool inverted = false;  ///< the other values count
};

namespace xVolumeLibrary {

/// The voxels that a touch may change. Empty when its centre lies outside the volume.
VoxelExtent GetBrushExtent(vtkImageData* volume, const BrushTouch& touch);

/// Changes a volume whose values are above 0 inside the body. Its border never changes. Volumes that can't hold
/// negative values, or are thinner than three voxels, stay as they are; false then.
bool ApplyBrush(vtkImageData* volume, const BrushTouch& touch);

/// A cylinder, or with `elliptic` a slot whose second half-axis is half as long. Axes are unit vectors.
struct VolumeStamp {
    ml::vec3d centre, axis, across;
    double radius = 1, height = 1;
    bool elliptic = false;
};
/// Takes it out of the body and evens out the rim. Refuses what ApplyBrush refuses, and centres beside the volume.
bool ApplyStamp(vtkImageData* volume, const VolumeStamp& stamp, double valuesPerMm);

}  // namespace xVolumeLibrary
