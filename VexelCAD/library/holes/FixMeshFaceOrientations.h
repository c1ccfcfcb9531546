#pragma once

#include "foundation/Job.h"

class xPolyData;

/// Which way the triangles of a mesh face, and turning those that face the wrong way. Points never move. Missing and
/// empty meshes stay as they are.
namespace xMeshLibrary {

/// Turns triangles so that neighbours agree; `outward` also turns each connected piece to face away from its inside.
/// The output, which may be the input, holds points and triangles only. Returns the number of edges where neighbours
/// still disagree: those of one-sided surfaces, and where surfaces branch.
int FixMeshFaceOrientations(xPolyData* input, xPolyData* output, bool outward);

enum TMeshFaceOrientation : int { OrientationUnknown = 0, OrientationOutward = 1, OrientationInward = 2 };

/// How holes are closed before looking; files hold these numbers.
enum TMeshFaceOrientationBoundaryClosureMode : int {
    SimpleFlat = 0,
    FairedFill = 1,
    HarmonicFill = 2,
    FairedPoissonFill = 3,
    PoissonFill = 4,
};

struct TOrientationRays {
    int count = 4096;            ///< triangles that are asked; 0: all
    float offsetFactor = 1e-4f;  ///< how far from the surface a ray starts, by the mesh's diagonal
    float voteRatio = 0.55f;     ///< the share that decides
};

/// Sends rays from triangles along their normals and counts what they pass. Needs a mesh without holes.
int DetectMeshFaceNormalsOrientationByRayParity(xPolyData* mesh, const TOrientationRays& rays = {});
/// The same on a copy whose holes are closed first. `edgeLength` is for FillAllHoles.
int DetectMeshFaceNormalsOrientationByBoundaryClosure(xPolyData* mesh, TMeshFaceOrientationBoundaryClosureMode mode,
                                                      const TOrientationRays& rays, float edgeLength,
                                                      Job& job = Job::Silent());

/// Turns the whole mesh outward, by one way or else the other. False when neither can tell.
bool FixMeshFaceOutwardOrientationsByRayParity(xPolyData* mesh, const TOrientationRays& rays,
                                               TMeshFaceOrientationBoundaryClosureMode mode, float edgeLength,
                                               Job& job = Job::Silent());
bool FixMeshFaceOutwardOrientationsByRayParity(xPolyData* mesh, TMeshFaceOrientationBoundaryClosureMode mode,
                                               float edgeLength, Job& job = Job::Silent());

/// Turns the whole mesh when most of it faces its centre. Normals come from a smoothed copy, or else from the
/// `sampleSize` points around each point.
void FixMeshFaceOutwardOrientations(xPolyData* mesh, int sampleSize, bool smoothedCopy);

}  // namespace xMeshLibrary
