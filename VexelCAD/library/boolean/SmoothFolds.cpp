#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

bool xMeshLibrary::SmoothFolds(xPolyData* mesh, Job& job) {
    constexpr int Most = 10;
    for (int round = 0; IsSelfIntersecting(mesh, job); ++round) {
        if (round == Most) return job.IsCancelled();
        const auto triangles = mesh->Triangles();
        std::vector<unsigned char> held(mesh->Points().size(), 1);
        for (const int id : FindCrossingTriangles(mesh->Points(), triangles, *mesh->polygon_tree(), {}, job))
            for (const auto point : triangles[id]) held[point] = 0;
        ml::vtk::poly::simple_smooth(mesh, 2, held);
        mesh->PointsModified();
    }
    return true;
}
