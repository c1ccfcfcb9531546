#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkMatrix4x4;
class xMeshLabel;

/// The inner edge of the lips on a photograph, as a closed line in the picture's own frame. NoResult without a face or
/// without teeth between its lips.
Result<std::vector<ml::vec3f>> FindSmilingLips(const xMeshLabel& picture);

/// How a photograph of the patient has to move to lie before a scan of his teeth. One from the front is laid about as
/// his eyes, his nose and his lips tell, one from above by its row of teeth. Returns the closed line around what the
/// scan shows too, in the picture's own frame.
Result<std::vector<ml::vec3f>> MatchBySmile(const xMeshLabel& picture, const xMeshLabel& scan, vtkMatrix4x4* move,
                                            Job& job);
