/*
 * Alternates a search for crossing triangles with smoothing of just their corners, for at most ten
 * rounds, and pulls points back to within the limit after each one.
 */
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

bool xMeshLibrary::SmoothFolds(xPolyData* mesh, Job& job, float most) {
    constexpr int Most = 10;
    const auto first = mesh->Points();
    // A copy, since the limit counts from where the points began, not from the last round.
    const std::vector<ml::vec3f> before(first.begin(), first.end());
    for (int round = 0; IsSelfIntersecting(mesh, job); ++round) {
        if (round == Most) return job.IsCancelled();
        const auto triangles = mesh->Triangles();
        std::vector<unsigned char> held(mesh->Points().size(), 1);
        for (const int id : FindCrossingTriangles(mesh->Points(), triangles, *mesh->polygon_tree(), {}, job))
            for (const auto point : triangles[id]) held[point] = 0;
        ml::vtk::poly::simple_smooth(mesh, 2, held);
        const auto points = mesh->Points();
        // With a limit of 0.01, a way of 0.04 is scaled by 0.25.
        for (std::size_t i = 0; i < before.size(); ++i)
            if (const float way = distance(points[i], before[i]); way > most)
                points[i] = before[i] + (points[i] - before[i]) * (most / way);
        mesh->PointsModified();
    }
    return true;
}
