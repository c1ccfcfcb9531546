/*
 * Smooths a mesh where it passes through itself, in up to ten rounds that each look for the
 * crossing triangles anew.
 */
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/deform/SmoothMesh.h"

namespace crowns {

bool SmoothFolds(xPolyData* mesh, Job& job) {
    for (int round = 0; round < 10 && xMeshLibrary::IsSelfIntersecting(mesh, job); ++round) {
        const auto triangles = mesh->Triangles();
        const ml::rtree::triangles tree(mesh->Points(), triangles);
        // Everything is held but the corners of crossing triangles, so the rest of the surface
        // keeps its shape.
        std::vector<unsigned char> held(mesh->Points().size(), 1);
        for (const int id : xMeshLibrary::FindCrossingTriangles(mesh->Points(), triangles, tree, {}, job))
            for (const auto point : triangles[id]) held[point] = 0;
        ml::vtk::poly::simple_smooth(mesh, 2, held);
        mesh->PointsModified();
    }
    // True also when cancelled, so callers have to ask the job themselves.
    return job.IsCancelled() || !xMeshLibrary::IsSelfIntersecting(mesh, job);
}

}  // namespace crowns
