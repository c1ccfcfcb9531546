#pragma once

#include <vtkSmartPointer.h>

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;
class vtkPoints;

/// How the body of a guide lies on the patient. Lengths in mm.
struct GuideShape {
    float Offset = 0.1f;           ///< the gap between the surface and the body
    float MaxThickness = 3;        ///< in the middle of the region
    float PerimeterThickness = 2;  ///< at its border
    float Smoothness = 3;          ///< iterations on the whole body; up to 1: none
    float BorderSmoothness = 2;    ///< of the rim, 0 to 10
    int Samples = 350;             ///< voxels along the longest side, if the thinnest wall doesn't need more
    /// Room in the volume around the region, for sleeves and for what is added later: low and high along x, y and z.
    std::array<float, 6> Margins{15, 15, 15, 15, 15, 15};
    /// Changes the body once it covers the region: floats, below 0 inside, in mm near its surface. What it puts into
    /// the patient goes again.
    std::function<void(vtkImageData*)> Grow = {};
    /// A place in the region, which may be the larger part of the surface then.
    std::optional<ml::vec3f> Inside = {};
    bool ProtectBottom = true;  ///< the side on the patient isn't smoothed
};

/// A body of voxels: above 0 inside, in mm near its surface.
struct GuideBody {
    vtkSmartPointer<vtkImageData> Volume;
    /// All that lies outside the patient by the gap and more, for xVolumeLibrary::ApplyVolumeMask. Null without
    /// protection.
    vtkSmartPointer<vtkImageData> Mask;
};

/// Grows a shell over the region of a surface that a closed curve encloses, without the openings that further curves
/// enclose. Curves lie on the surface or near it. Fails with the reason when they don't part the surface, or when no
/// body comes of it.
Result<GuideBody> MakeGuideBody(xPolyData* surface, vtkPoints* outline, const std::vector<vtkPoints*>& openings,
                                const GuideShape& shape, Job& job = Job::Silent());
