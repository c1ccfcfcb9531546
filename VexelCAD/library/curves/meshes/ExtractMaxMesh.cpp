/*
 * Selects the part of a mesh, or the mesh out of several, whose farthest point along an axis lies
 * farthest. For a single mesh, triangles are first numbered by connected piece, then the piece
 * owning the extreme point becomes a mask, and Keep copies the masked triangles and their points.
 * For several meshes the winner is copied whole.
 */
#include "VexelCAD/library/curves/meshes/ExtractMaxMesh.h"

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;

vec3d Direction(const float* axis, bool opposite) {
    return vec3d(axis) * (opposite ? -1. : 1.);
}

/// The triangles that the mask keeps, with the points that they use.
void Keep(xPolyData* mesh, const std::vector<unsigned char>& triangles, xPolyData* output) {
    // A point is marked by each kept triangle that uses it, so a point where two pieces touch ends
    // up in both outputs.
    std::vector<unsigned char> points(mesh->GetNumberOfPoints());
    for (std::size_t i = 0; i < triangles.size(); ++i)
        if (triangles[i])
            for (const long long id : mesh->Triangles()[i]) points[id] = 1;
    ml::vtk::poly::subset_polys(mesh, output, ml::alg_r::mapping_from_mask(triangles),
                                ml::alg_r::mapping_from_mask(points), false);
}

}  // namespace

void ExtractMaxMeshAlongAxis(xPolyData* mesh, xPolyData* output, const float* axis, bool opposite, xPolyData* rest) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const auto triangles = mesh->Triangles();
    const auto across = mesh->polygon_half_edges();
    std::vector<int> pieces(triangles.size());
    // Pieces grow across shared edges; parts that touch at a single point stay separate. Negative
    // entries mean no neighbour and are skipped.
    const int count = ml::graph::find_connected_components(pieces, [&](int triangle, auto&& push) {
        for (const int other : (*across)[triangle])
            if (other >= 0) push(other);
    });
    if (count < 2) return CopyMesh(mesh, output, false, false);
    const vec3d direction = Direction(axis, opposite);
    int chosen = 0;
    double most = std::numeric_limits<double>::lowest();
    for (std::size_t i = 0; i < triangles.size(); ++i)
        for (const long long id : triangles[i])
            if (const double reach = dot(vec3d(mesh->Points()[id]), direction); reach > most) {
                most = reach;
                chosen = pieces[i];
            }
    std::vector<unsigned char> kept(pieces.size()), others(pieces.size());
    for (std::size_t i = 0; i < pieces.size(); ++i) others[i] = !(kept[i] = pieces[i] == chosen);
    vtkNew<xPolyData> source;  // the output may be the mesh itself
    // The second Keep still needs the full mesh after the first has written the output.
    source->ShallowCopy(mesh);
    Keep(source, kept, output);
    if (rest) Keep(source, others, rest);
}

void ExtractMaxMeshAlongAxis(const std::vector<xPolyData*>& meshes, xPolyData* output, const float* axis,
                             bool opposite) {
    const vec3d direction = Direction(axis, opposite);
    // A lone mesh is taken without measuring, so it is copied even when it has no points.
    xPolyData* chosen = meshes.size() == 1 ? meshes[0] : nullptr;
    double most = std::numeric_limits<double>::lowest();
    for (xPolyData* const mesh : meshes)
        for (const ml::vec3f& p : mesh->Points())
            if (const double reach = dot(vec3d(p), direction); reach > most) {
                most = reach;
                chosen = mesh;
            }
    if (chosen) CopyMesh(chosen, output, false, false);
}

}  // namespace xMeshLibrary
