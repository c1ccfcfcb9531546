#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkPolyData;
class xPolyData;

namespace xMeshLibrary {

/// How a decimation ended; the output is sound either way. `Short`: every further step would turn a triangle over,
/// tear the surface or touch a protected point.
enum class Decimated { AsAsked, Short };

/// Removes the share `reduction` (0 to 1) of the triangles, `passes` times over, where the shape loses least. Points
/// with a non-zero byte in `protection` keep their place to the bit, and triangles at them don't count for the share;
/// the bytes follow their points. An empty vector protects nothing. Closed meshes stay closed. The output holds points
/// and triangles only and may be the input; after a failure or a cancel it is as it was.
Result<Decimated> Decimate(xPolyData* in, xPolyData* out, std::vector<unsigned char>& protection, float reduction,
                           int passes, bool keepBoundary, Job& job = Job::Silent());
Result<Decimated> Decimate(xPolyData* in, xPolyData* out, float reduction, int passes, bool keepBoundary,
                           Job& job = Job::Silent());

}  // namespace xMeshLibrary

namespace ml::vtk::poly {

struct decimate_options {
    int passes = 1;
    bool keep_boundary = false;
    bool attributes = false;  ///< carries the point data along, with mean values where points merge
};
/// The same for any mesh of triangles. Returns whether all of the share went.
Result<bool> quadric_decimate(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask, double share,
                              const decimate_options& options = {}, Job& job = Job::Silent());

}  // namespace ml::vtk::poly
