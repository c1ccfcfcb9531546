#pragma once

#include <cstddef>
#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// What is wrong with a mesh: ids of its triangles, or of its points.
struct MeshCheck {
    int smallHoleCount = 0;
    std::vector<int> smallHolePoints;
    std::vector<int> invertedPolys;
    std::vector<int> intersectingPolys;
    std::vector<int> nonManifoldPolys;
    std::vector<int> creasedPolys;
    std::vector<int> curvaturePoints;
};

/// What a repair looks after.
struct MeshIssues {
    bool selfIntersections = true, creased = true, curvature = true, smallHoles = true, inverted = true;
};

/// How much is wrong of what was asked for.
std::size_t CountIssues(const MeshCheck& check, const MeshIssues& issues);
/// `scale`: how long a millimetre is in the mesh. Cancelled jobs give what was found until then.
MeshCheck CheckMesh(xPolyData* mesh, double scale, Job& job = Job::Silent());
/// Adds, `rings` times, all triangles that share a point with one of the list. The result is ascending.
std::vector<int> ExpandSelectedPolys(xPolyData* mesh, std::vector<int> triangles, int rings);
/// The triangles around these points.
std::vector<int> PolysAroundPoints(xPolyData* mesh, const std::vector<int>& points);
/// Turns, fills, smooths and replaces what is wrong, in several rounds. Fails, with the mesh as it was, when nothing
/// got better or other flaws came up. Of loose pieces only shreds go.
Status RepairMesh(xPolyData* mesh, const MeshIssues& issues, double scale, Job& job = Job::Silent());
