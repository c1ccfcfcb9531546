/*
 * Divides a mesh by a byte mask over its points, through the triangles or along their edges. Both
 * entry points let Fitting make a working copy of the mask and fall back on Whole if it doesn't
 * fit. One then cuts at level 0 of a signed point value, the other chooses triangles by a byte
 * each.
 */
#include "VexelCAD/library/cut/ExtractProtectedMesh.h"

#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using Mask = std::vector<unsigned char>;

/// Gives the whole mesh to one output and nothing to the other.
void Whole(xPolyData* mesh, xPolyData* all, xPolyData* none) {
    vtkNew<xPolyData> source;
    source->ShallowCopy(mesh);
    if (all) CopyMesh(source, all, false, false);
    if (none) none->InitializeMesh();
}

/// The mask as it counts; false when it protects nothing because it doesn't fit.
bool Fitting(xPolyData* mesh, const Mask& protection, bool borderUnprotected, Mask& mask) {
    if (!mesh->HasPointsPolys() || static_cast<vtkIdType>(protection.size()) != mesh->GetNumberOfPoints()) return false;
    mask = protection;
    if (!borderUnprotected) return true;
    std::vector<std::pair<int, int>> edges;
    BoundaryEdges(mesh, edges);
    for (const auto& [a, b] : edges) mask[a] = mask[b] = 0;
    return true;
}

}  // namespace

void ExtractProtectedMesh(xPolyData* mesh, xPolyData* output, const Mask& protection, bool invert,
                          bool borderUnprotected, xPolyData* rest) {
    using ml::csg::classification;
    Mask mask;
    // With nothing protected the whole mesh is the other part, so `output` gets it with `invert`
    // and is emptied without.
    if (!Fitting(mesh, protection, borderUnprotected, mask))
        return Whole(mesh, invert ? output : rest, invert ? rest : output);
    std::vector<float> values(mask.size());
    // Both values are equally far from level 0, so an edge from -1 to 1 is crossed at (0 + 1) / (1
    // + 1) = 0.5.
    ml::alg::parallel_for(static_cast<long>(mask.size()), [&](long i) { values[i] = mask[i] ? 1.f : -1.f; });
    ml::vtk::poly::scalar_cutter cutter;
    cutter.build(mesh, std::span<const float>(values), 0);
    const classification side = invert ? classification::below : classification::above;
    const auto kept = cutter.take(side, false);
    // Both sides are taken before either output is written, because an output may be the mesh that
    // was cut.
    if (rest) CopyMesh(cutter.take(ml::csg::other(side), false).mesh, rest, false, false);
    CopyMesh(kept.mesh, output, false, false);
}

void ExtractProtectedMeshByFaces(xPolyData* mesh, xPolyData* output, const Mask& protection, bool invert,
                                 bool borderUnprotected, xPolyData* rest, bool anyPoint) {
    Mask mask;
    if (!Fitting(mesh, protection, borderUnprotected, mask))
        return Whole(mesh, invert ? output : rest, invert ? rest : output);
    const auto triangles = mesh->Triangles();
    Mask faces(triangles.size());
    ml::alg::parallel_for(static_cast<long>(faces.size()), [&](long i) {
        const auto [a, b, c] = triangles[i];
        const bool whole = anyPoint ? mask[a] || mask[b] || mask[c] : mask[a] && mask[b] && mask[c];
        // A triangle with mask 1, 1, 0 is protected with `anyPoint` and not without; `invert`
        // swaps the answer.
        faces[i] = whole != invert;
    });
    vtkNew<xPolyData> source;
    // Keeps the old triangles for the second subset when `output` is the mesh itself.
    source->ShallowCopy(mesh);
    ml::vtk::poly::subset_polys_from_mask(source, output, faces, false);
    if (!rest) return;
    for (unsigned char& face : faces) face = !face;
    ml::vtk::poly::subset_polys_from_mask(source, rest, faces, false);
}

}  // namespace xMeshLibrary
