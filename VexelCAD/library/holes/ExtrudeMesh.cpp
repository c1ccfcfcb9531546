/*
 * Grows walls from the open rims of a mesh, and sweeps profiles around an axis. The general
 * ExtrudeMesh finds the rims, picks one or all of them and hands each loop to the overload that
 * builds the wall; only afterwards does it make the orientations agree. RotationalExtrusion stands
 * alone and leaves the sweep to VTK.
 */
#include "VexelCAD/library/holes/ExtrudeMesh.h"

#include <vtkRotationalExtrusionFilter.h>
#include <vtkTriangleFilter.h>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace xMeshLibrary {

using ml::vec3f;

void ExtrudeMesh(xPolyData* mesh, vtkPoints* loop, float distance, const float* direction, bool reverse, int layers) {
    if (!loop || loop->GetNumberOfPoints() < 3 || !mesh || !mesh->HasPointsPolys() || layers < 1) return;
    std::vector<long long> ids;
    PointOnMeshIds(mesh, loop, ids);
    const long long given = mesh->GetNumberOfPoints(), count = static_cast<long long>(ids.size());
    // `direction` isn't normalised, so its length scales the height of the wall.
    const vec3f step = vec3f(direction) * ((reverse ? -distance : distance) / static_cast<float>(layers));
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(given + count * layers);
    const auto placed = ml::vtk::range::points(points);
    std::copy(mesh->Points().begin(), mesh->Points().end(), placed.begin());
    std::vector<ml::triangle_ids> triangles(mesh->Triangles().begin(), mesh->Triangles().end());
    // Layer -1 is the loop point that the mesh already has. New points lie together for each loop
    // point: with 100 given points and 3 layers, loop point 2 has layer 1 at 100 + 6 + 1 = 107.
    const auto at = [&](long long j, int layer) { return layer < 0 ? ids[j] : given + j * layers + layer; };
    for (long long j = 0; j < count; ++j) {
        // The first point joins the last, which closes the wall.
        const long long p = j == 0 ? count - 1 : j - 1;
        for (int s = 0; s < layers; ++s) {
            placed[at(j, s)] = placed[ids[j]] + step * static_cast<float>(s + 1);
            triangles.push_back({at(p, s - 1), at(p, s), at(j, s - 1)});
            triangles.push_back({at(p, s), at(j, s), at(j, s - 1)});
        }
    }
    // Points and triangles were copied in full above, because the reset ends what the mesh held.
    mesh->ResetMesh();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
}

void ExtrudeMesh(xPolyData* mesh, float distance, const float* direction, bool reverse,
                 std::variant<bool, std::monostate> which, int layers) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const xPolyDataPtr rims = MakePolyData();
    BoundaryEdges(mesh, rims.get());
    if (!rims->HasLines()) return;
    if (const bool* longest = std::get_if<bool>(&which)) ExtractLongestCurve(rims.get(), !*longest);
    std::vector<xPolyDataPtr> loops;
    ExtractCurves(rims.get(), loops);
    // Each call replaces the points of the mesh but keeps the old ones in front, and looks up its
    // loop anew by place.
    for (const xPolyDataPtr& loop : loops) ExtrudeMesh(mesh, loop->GetPoints(), distance, direction, reverse, layers);
    // A wall winds the way its loop runs, which may go against the mesh.
    FixMeshFaceOrientations(mesh, mesh, false);
}

void RotationalExtrusion(xPolyData* profile, xPolyData* output, int resolution, double angle) {
    if (!profile || !output) return;
    vtkNew<vtkRotationalExtrusionFilter> turn;
    turn->SetResolution(resolution);
    turn->SetAngle(angle);
    turn->SetInputData(profile);
    // The sweep yields triangle strips, which this cuts into triangles.
    vtkNew<vtkTriangleFilter> triangles;
    triangles->SetInputConnection(turn->GetOutputPort());
    triangles->Update();
    CleanPolys(triangles->GetOutput(), output, false);
}

}  // namespace xMeshLibrary
