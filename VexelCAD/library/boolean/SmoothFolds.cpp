#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

bool xMeshLibrary::SmoothFolds(xPolyData* mesh, Job& job) {
    for (int round = 0; round < 10 && IsSelfIntersecting(mesh, job); ++round) {
        const auto triangles = mesh->Triangles();
        const ml::rtree::triangles tree(mesh->Points(), triangles);
        std::vector<unsigned char> held(mesh->Points().size(), 1);
        for (const int id : FindCrossingTriangles(mesh->Points(), triangles, tree, {}, job))
            for (const auto point : triangles[id]) held[point] = 0;
        ml::vtk::poly::simple_smooth(mesh, 2, held);
        mesh->PointsModified();
    }
    return job.IsCancelled() || !IsSelfIntersecting(mesh, job);
}
