#pragma once

#include <QString>
#include <utility>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Project files hold these numbers.
enum TBoolean : int {
    BooleanUnion = 0,
    BooleanIntersection = 1,
    BooleanDifference = 2,         ///< first minus second
    BooleanReverseDifference = 3,  ///< second minus first
    BooleanSymmetricDifference = 4,
    BooleanSplit = 5,  ///< the first mesh, cut along the second
    BooleanUnionWithSurface = 6,
    BooleanIntersectionWithSurface = 7,
    BooleanCutWithSurface = 8,  ///< the first mesh, cut by the second as an open surface
    BooleanReverseCutWithSurface = 9,
};

namespace xMeshLibrary {

/// Whether the exact engine is in use. Nothing switches it off.
extern bool UseMLBoolean;
extern bool UseFastBoolean;
bool CanUseMLBoolean();

/// Combines two triangle meshes. Returns whether that worked, and otherwise why not; the outputs are then as they
/// were. The inputs stay as they are, unless one of them is the output too. Nothing happens, and that is no failure,
/// when an input is missing or empty, or `output` is missing.
///
/// Bodies that face inwards, lack a few triangles or cross themselves count as what they were meant to be. A cut
/// through a larger hole is refused. An open cutter ("...WithSurface") is taken as it is.
///
/// The first mesh's colours and texture coordinates go with its parts. `curves` gets the lines along which the meshes
/// meet. `split` puts the second mesh's part into `secondOutput` instead of joining it with the first one's. With
/// `showProgress` the work runs behind a progress window called `title`. `handleCoplanar`, `keepRemainder` and `margin`
/// are there for callers: coinciding faces never need help.
std::pair<bool, QString> Boolean(xPolyData* first, xPolyData* second, xPolyData* output, xPolyData* curves,
                                 TBoolean operation, bool showProgress, const QString& title, bool split,
                                 bool handleCoplanar, xPolyData* secondOutput, bool keepRemainder, double margin,
                                 Job& job = Job::Silent());

/// Puts what the operation makes of `mesh` and `other` in the place of `mesh`. A failure leaves it as it was.
Status Combine(xPolyData* mesh, xPolyData* other, TBoolean operation, Job& job);

}  // namespace xMeshLibrary
