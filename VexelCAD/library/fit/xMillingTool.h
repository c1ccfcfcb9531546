#pragma once

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;
class vtkTransform;
class xPolyData;

/// A rotating tool mills no edge sharper than itself. Where the surface that a restoration has to go over is sharper,
/// the restoration's inside needs more room there, or it won't seat.
struct xMillingTool {
    float Diameter = 1;       ///< in millimetres
    float Roundness = 1;      ///< the radius of the tool's rim as a share of its own: 1 is a ball, 0 a cylinder
    ml::vec3d Axis{0, 0, 1};  ///< from the tip to the shaft, in the surface's frame

    /// Adds to a volume of signed distances, negative on the tool's side, what the tool has to take away so that it
    /// reaches each place of the surface, moved outwards by `offset`. Places that look towards the shaft don't count.
    /// `place`, if any, leads from the volume to the surface. When the surface is only a part of what the restoration
    /// goes over, `whole` is all of it. After a cancel the volume is as it was.
    Status MakeRoom(vtkImageData* distances, vtkTransform* place, xPolyData* surface, float offset,
                    Job& job = Job::Silent(), xPolyData* whole = nullptr) const;
};
