#pragma once

#include "foundation/Result.h"

class vtkCellArray;
class vtkPolyData;

namespace ml::vtk::poly {

/// What to do with cells that name points which don't exist.
enum class bad_cells { refuse, leave_out };

/// Brings any poly data into the form of the program's meshes: float points, 64-bit cell arrays, triangles in place
/// of other polygons and strips. Arrays that others share are replaced, not changed. Costs next to nothing when the
/// mesh is sound already. After a failure the mesh is as it was.
Status make_sound(vtkPolyData* mesh, bad_cells bad);

bool are_triangles(vtkCellArray* polys);

}  // namespace ml::vtk::poly
