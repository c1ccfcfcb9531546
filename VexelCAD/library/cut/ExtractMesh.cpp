/*
 * Takes parts out of a mesh by giving each triangle a byte and copying the triangles whose byte is
 * set. The bytes come from tests on point labels, triangle regions, boxes, distances to another
 * mesh or nearness to given points. Since they are numbered by the triangles of the mesh they were
 * made from, that mesh must not change until its last copy is taken. Selections of VTK take
 * another way, through its own filters.
 */
#include "VexelCAD/library/cut/ExtractMesh.h"

#include <vtkExtractSelection.h>
#include <vtkGeometryFilter.h>
#include <vtkSelection.h>
#include <vtkSelectionNode.h>

#include <algorithm>

#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/clean_polys.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vtk::poly::subset_polys_from_mask;
using Mask = std::vector<unsigned char>;

// The test runs on several threads at once, so it may only read what it shares. Each call writes
// its own byte; with `std::vector<bool>` neighbours would share one and could overwrite each
// other.
template <class Test>
Mask Choose(xPolyData* mesh, Test&& test) {
    const auto triangles = mesh->Triangles();
    Mask mask(triangles.size());
    ml::alg::parallel_for(static_cast<long>(mask.size()), [&](long i) { mask[i] = test(i, triangles[i]); });
    return mask;
}

// Compares boxes, not the triangles themselves, so a triangle may be chosen that doesn't reach the
// bounds. One with corners (0, 0), (10, 0) and (0, 10) has a box that meets bounds from 8 to 9 in
// x and y, though it ends at x + y = 10.
Mask InsideBounds(xPolyData* mesh, const double* bounds) {
    const ml::box3d box{{bounds[0], bounds[2], bounds[4]}, {bounds[1], bounds[3], bounds[5]}};
    const auto points = mesh->Points();
    return Choose(mesh, [&](long, const ml::triangle_ids& ids) {
        ml::box3d own;
        for (const long long id : ids) own.add(ml::vec3d(points[id]));
        return !box.empty() && box.overlaps(own);
    });
}

void Invert(Mask& mask) {
    for (unsigned char& byte : mask) byte = !byte;
}

}  // namespace

void ExtractMeshFromMask(xPolyData* mesh, xPolyData* output, const int* labels, int label,
                         std::vector<long long>& kept) {
    const Mask mask = Choose(mesh, [&](long, const ml::triangle_ids& ids) {
        return std::all_of(ids.begin(), ids.end(), [&](long long id) { return labels[id] == label; });
    });
    const ml::mapping_t labelled = subset_polys_from_mask(mesh, output, mask, false);
    ml::mapping_t triangles, points;
    ml::vtk::clean_polys_mesh(output, output, triangles, points, DefaultPolyTolerance, false);
    kept.clear();
    // Goes back through both steps: if output point 2 was point 5 of the labelled part, and that
    // was mesh point 40, `kept[2]` is 40. Of points that were united, one stands for all.
    for (const int id : points.inverse) kept.push_back(labelled.inverse[id]);
}

void ExtractMeshFromMask(xPolyData* mesh, xPolyData* output, const int* labels, int label) {
    std::vector<long long> kept;
    ExtractMeshFromMask(mesh, output, labels, label, kept);
}

void ExtractMeshRegion(xPolyData* mesh, const long long* regions, const std::vector<int>& wanted, xPolyData* output,
                       bool withData) {
    if (!mesh || !output || !mesh->HasPointsPolys()) return;
    // `wanted` is searched anew for each triangle, which suits short lists. An empty list chooses
    // nothing.
    const Mask mask = Choose(mesh, [&](long i, const ml::triangle_ids&) {
        return std::find(wanted.begin(), wanted.end(), regions[i]) != wanted.end();
    });
    subset_polys_from_mask(mesh, output, mask, withData);
}

void ExtractMeshInsideBounds(xPolyData* mesh, const double* bounds, xPolyData* inside, xPolyData* outside) {
    if (!mesh->HasPointsPolys()) return;
    vtkNew<xPolyData> source;  // either output may be the mesh
    source->ShallowCopy(mesh);
    Mask mask = InsideBounds(source, bounds);
    // The first round takes the chosen triangles, the second those left over, so each triangle
    // goes to just one part.
    for (xPolyData* part : {inside, outside}) {
        subset_polys_from_mask(source, part, mask, false);
        ml::vtk::poly::merge_points(part, part, false);
        Invert(mask);
    }
}

void ExtractMeshInsideBounds(xPolyData* mesh, const double* bounds, bool* flags, int& count) {
    // Without triangles `count` isn't set to 0 either, so it needs a value before the call.
    if (!mesh->HasPointsPolys()) return;
    const Mask mask = InsideBounds(mesh, bounds);
    count = 0;
    // Calls with several boxes unite their flags, but `count` is for this box alone and includes
    // triangles that were flagged before.
    for (std::size_t i = 0; i < mask.size(); ++i)
        if (mask[i]) flags[i] = true, ++count;
}

void ExtractSelection(xPolyData* mesh, xPolyData* output, vtkSelectionNode* node) {
    vtkNew<vtkSelection> selection;
    selection->AddNode(node);
    vtkNew<vtkPolyData> source;
    source->ShallowCopy(mesh);
    vtkNew<vtkExtractSelection> extractor;
    extractor->SetInputData(0, source);
    extractor->SetInputData(1, selection);
    // The extractor yields an unstructured grid, and this filter turns it back into polygons.
    vtkNew<vtkGeometryFilter> surface;
    surface->SetInputConnection(extractor->GetOutputPort());
    surface->Update();
    CopyMesh(surface->GetOutput(), output, false, false);
}

void ExtractMeshDifference(xPolyData* reference, xPolyData* changed, xPolyData* output, std::vector<int>& covered,
                           std::vector<int>& closest, float tolerance) {
    // Without `changed` the span is empty, so both lists are emptied too before the function
    // returns.
    const auto points = changed ? changed->Points() : std::span<ml::vec3f>();
    closest.resize(points.size());
    covered.resize(points.size());
    if (!changed) return output->InitializeMesh();
    const auto tree = reference ? reference->polygon_tree() : nullptr;
    // The tree takes its limit as a squared distance. Without a reference each point gets -1, and
    // all of `changed` goes to the output.
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) { closest[i] = tree ? tree->closest(points[i], tolerance * tolerance).id : -1; }, 64);
    const Mask mask = Choose(changed, [&](long, const ml::triangle_ids& ids) {
        return std::any_of(ids.begin(), ids.end(), [&](long long id) { return closest[id] < 0; });
    });
    // A point near the reference stays unmarked here if each triangle around it has another point
    // that is too far away.
    for (std::size_t i = 0; i < mask.size(); ++i)
        if (!mask[i])
            for (const long long id : changed->Triangles()[i]) covered[id] = 1;
    // Must come after the loop above, which still reads the triangles of `changed`: the output may
    // be the same mesh.
    subset_polys_from_mask(changed, output, mask, false);
}

void RemoveToPointConnectedFaces(xPolyData* mesh, vtkPoints* points, xPolyData* removed) {
    if (!mesh->HasPointsPolys() || !points || points->GetNumberOfPoints() == 0) return;
    std::vector<long long> ids;
    PointOnMeshIds(mesh, points, ids);
    const auto around = mesh->point_poly_connectivity();
    Mask mask(mesh->GetNumberOfPolys());
    // Several points may lead to the same triangle; setting its byte again changes nothing.
    for (const long long id : ids)
        for (const int triangle : (*around)[static_cast<int>(id)]) mask[triangle] = 1;
    // The removed part is copied first, since the last call replaces the triangles that the mask
    // is numbered by.
    if (removed) subset_polys_from_mask(mesh, removed, mask, false);
    Invert(mask);
    subset_polys_from_mask(mesh, mesh, mask, false);
}

}  // namespace xMeshLibrary
