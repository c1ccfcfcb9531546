#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;
class xPolyData;

/// Surfaces of volumes. They face outward, and always take the place of what the mesh held: where nothing has the
/// value, the mesh comes out empty.
namespace xVolumeLibrary {

/// Which voxels are inside: those below the value, as in distance volumes, those above it, as in labels, or the side
/// that less of the volume's border lies on.
enum class Inside { Below, Above, ByBorder };

void MeshReconstruct(vtkImageData* volume, float value, xPolyData* out, Inside inside = Inside::ByBorder);

/// Keeps the piece nearest to `seed` (three floats), or else the one with the most triangles, unless all are asked
/// for. `decimate` reduces it towards the number of triangles that the mesh had, by three quarters at most. Fails, and
/// leaves the mesh empty, when nothing has the value. A cancel leaves it as it was.
Status MeshVolumeReconstruct(xPolyData* mesh, vtkImageData* volume, float value, bool decimate,
                             const float* seed = nullptr, bool keepAll = false, Inside inside = Inside::ByBorder,
                             Job& job = Job::Silent());

/// The last steps of it, for a new surface that takes the place of a mesh of `before` triangles.
Status FinishSurface(xPolyData* surface, long long before, bool decimate, const float* seed, bool keepAll, Job& job);

}  // namespace xVolumeLibrary
