#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkPolyData;

namespace xLibiglLibrary {

/// The surface of all that a closed mesh passes through while it turns once about the y axis and moves up and down
/// along it by 0.125, as a sample of such bodies. After a failure or a cancel the output is as it was.
Status SweptMesh(vtkPolyData* in, vtkPolyData* out, Job& job = Job::Silent());

}  // namespace xLibiglLibrary
