#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;

/// The curves along which two parts of one surface meet, as pairs of points. Holes in the surface don't count.
std::vector<std::array<ml::vec3f, 2>> SharedBorder(xPolyData* part, xPolyData* rest);

/// Cuts a shell of floats, below 0 inside, back to what lies over one part of a surface: to the places whose nearest
/// point of the surface belongs to the part. So nothing can get past the border, whatever holes and bumps the surface
/// has. Only the largest piece stays. `reach`: how far from the surface the shell goes. `rounding` is the radius of the
/// new edges in mm.
Status LimitToRegion(vtkImageData* shell, xPolyData* part, xPolyData* rest,
                     std::span<const std::array<ml::vec3f, 2>> border, float reach, float rounding, Job& job);
