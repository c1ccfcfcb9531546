#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class ItemMesh;
class TRawData;

/// Brings a surface scan into the CT, or onto a scan that is there. Everything is in patient millimetres. The result
/// only turns and shifts, and a fit that can't be trusted is refused with a sentence for the user.
namespace scanfit {

/// 4x4, row by row.
using Matrix = std::array<double, 16>;

/// The same place on the scan and in the CT.
struct Pair {
    ml::vec3d Scan, Ct;
};

struct Fit {
    Matrix Move;          ///< from where the scan's points were given
    double Residual;      ///< mean distance in mm between what belongs together
    double Share = 1;     ///< of the surface that the CT or the other scan shows
    int Markers = 0;      ///< that were found again
    double Misshape = 0;  ///< mm that whole pieces of the surface differ by from what the CT shows
};

/// Noise, blur and the size of the voxels misshape a patient's own teeth by less.
double AlikeWithin(const TRawData& volume);

/// The rough fit, from at least three pairs that don't lie on a line.
Result<Fit> FitPoints(const std::vector<Pair>& pairs);

/// The fine fit: moves the mesh onto the edges that the CT shows, from a start that a rough fit gave. It begins within
/// `radius` of the marked points, if any, which are given in the mesh's own millimetres, and ends on all of the mesh
/// that the CT shows as well. The result leads from those millimetres to the patient's.
Result<Fit> FitSurface(const ItemMesh& mesh, const std::vector<ml::vec3d>& marked, double radius,
                       const TRawData& volume, const Matrix& start);

/// The same without any start: tries the mesh all over the CT. It takes seconds, and the user has to look at the
/// result: jaws without characteristic teeth may come out wrong.
Result<Fit> FindSurface(const ItemMesh& mesh, const TRawData& volume, Job& job = Job::Silent());

/// The same onto another scan, which lies in the patient: from a start, and without any.
Result<Fit> FitScan(const ItemMesh& mesh, const ItemMesh& other, const Matrix& start);
Result<Fit> FindScan(const ItemMesh& mesh, const ItemMesh& other, Job& job = Job::Silent());

}  // namespace scanfit
