#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

enum class TFillMode : int {
    Flat = 0,    ///< stretched over the rim
    Curved = 1,  ///< going on as the surface around bends
    Round = 2,   ///< the same, from an evened rim and without a visible seam
};

/// The open borders of a mesh as lists of its points, each point once. What fills a hole runs from point to next point.
ml::topology::id_lists FindRims(xPolyData* mesh);
/// Closes the rims most of whose points are marked, one byte a point. `scale`: how long a millimetre is in the mesh.
/// After a failure the mesh is as it was; NotFound: there is no such rim. Attributes go.
Status FillRims(xPolyData* mesh, std::vector<char> marked, TFillMode mode, double scale, Job& job = Job::Silent());
/// The same for holes that came with the mesh. Hairline cracks between faces that don't share their points are sewn
/// first, wherever they are.
Status SewAndFillRims(xPolyData* mesh, std::vector<char> marked, TFillMode mode, double scale,
                      Job& job = Job::Silent());
/// Closes the holes that a cut left, with the colours around them. The line of the cut is marked; where it ran out over
/// the border there is no hole, and the mesh stays open.
Status CloseCut(xPolyData* mesh, std::vector<char> marked, double scale, Job& job);
/// Fills a polygon of the mesh's points, which runs as rims do but may leave the border: over points without triangles.
/// What is new comes last among the triangles. After a failure the mesh is of no use.
Status FillPolygon(xPolyData* mesh, std::span<const int> polygon, TFillMode mode, Job& job = Job::Silent());
