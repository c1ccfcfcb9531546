/*
 * Joins several meshes into one by laying their points, triangles, lines and vertices one behind
 * the other, in the order given. The point ids of each mesh are shifted by the number of points in
 * the meshes before it. Attribute arrays are joined only where every mesh has a matching one. The
 * result grows in a mesh of its own and is handed to the output last, since the output may be one
 * of the meshes still being read.
 */
#include "VexelCAD/library/mesh/concat.h"

#include <vtkCellData.h>

#include <set>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::vtk::poly {
namespace {

using cells_ptr = vtkSmartPointer<vtkCellArray>;

/// The same kind of cells of all meshes.
cells_ptr JoinCells(std::span<vtkPolyData* const> meshes, vtkCellArray* (vtkPolyData::*get)()) {
    const auto all = cells_ptr::New();
    vtkIdType before = 0;
    for (vtkPolyData* mesh : meshes) {
        if (vtkCellArray* const cells = (mesh->*get)(); cells && cells->GetNumberOfCells() > 0)
            all->Append(cells, before);
        // Counts also for meshes without such cells, or the ids of later ones would point to the
        // wrong mesh. Meshes of 4, 3 and 5 points get the shifts 0, 4 and 7.
        before += mesh->GetNumberOfPoints();
    }
    return all;
}

// The total is counted first, so that the array is made once and each mesh can fill its own
// stretch in parallel. Polygons must all be triangles. The loop reads `to` and `points` by
// reference; they move on only after it has ended.
cells_ptr JoinTriangles(std::span<vtkPolyData* const> meshes) {
    long long count = 0, points = 0;
    for (vtkPolyData* mesh : meshes) count += mesh->GetNumberOfPolys();
    const cells_ptr all = memory::make_uninitialized_polys(count);
    auto to = range::triangles(all).begin();
    for (vtkPolyData* mesh : meshes) {
        const auto from = range::triangles(mesh);
        alg::parallel_for(static_cast<long>(from.size()), [&](long i) {
            to[i] = {from[i][0] + points, from[i][1] + points, from[i][2] + points};
        });
        to += static_cast<long>(from.size());
        points += mesh->GetNumberOfPoints();
    }
    return all;
}

// A missing array is like no other, so one mesh without it is enough to leave it out.
bool IsAlike(vtkDataArray* a, vtkDataArray* b) {
    return a && b && a->GetDataType() == b->GetDataType() && a->GetNumberOfComponents() == b->GetNumberOfComponents();
}

/// Joins the arrays that find(data) gives for each mesh, if all have one and they are alike.
template <class Find>
void JoinArrays(std::span<vtkDataSetAttributes* const> data, vtkDataSetAttributes* out, int role, Find&& find) {
    // May be null; the first turn of the loop then returns, before anything is read from it. There
    // must be at least one mesh.
    vtkDataArray* const first = find(data[0]);
    long long count = 0;
    for (vtkDataSetAttributes* one : data) {
        if (!IsAlike(first, find(one))) return;
        count += find(one)->GetNumberOfTuples();
    }
    // NewInstance gives an array of the same type along with a reference to it, which Take adopts
    // instead of adding another.
    const auto joined = vtkSmartPointer<vtkDataArray>::Take(first->NewInstance());
    joined->SetName(first->GetName());
    joined->SetNumberOfComponents(first->GetNumberOfComponents());
    joined->SetNumberOfTuples(count);
    vtkIdType at = 0;
    for (vtkDataSetAttributes* one : data) {
        vtkDataArray* const array = find(one);
        joined->InsertTuples(at, array->GetNumberOfTuples(), 0, array);
        at += array->GetNumberOfTuples();
    }
    const int place = out->AddArray(joined);
    if (role >= 0) out->SetActiveAttribute(place, role);
}

// Arrays with a role are matched by role, so their names may differ between meshes; the joined one
// is named as in the first mesh. Their names count as done even if the join fails, and the second
// pass doesn't bring them back as plain arrays.
void JoinData(std::span<vtkDataSetAttributes* const> data, vtkDataSetAttributes* out) {
    std::set<std::string> done;
    for (const int role :
         {vtkDataSetAttributes::NORMALS, vtkDataSetAttributes::SCALARS, vtkDataSetAttributes::TCOORDS,
          vtkDataSetAttributes::VECTORS, vtkDataSetAttributes::TENSORS, vtkDataSetAttributes::GLOBALIDS}) {
        for (vtkDataSetAttributes* one : data)
            if (vtkDataArray* const array = one->GetAttribute(role); array && array->GetName())
                done.insert(array->GetName());
        JoinArrays(data, out, role, [role](vtkDataSetAttributes* one) { return one->GetAttribute(role); });
    }
    // The names of the first mesh are enough, because an array has to be in all of them to be
    // joined.
    for (int i = 0; i < data[0]->GetNumberOfArrays(); ++i) {
        const char* const name = data[0]->GetArrayName(i);
        if (name && *name && done.insert(name).second)
            JoinArrays(data, out, -1, [name](vtkDataSetAttributes* one) { return one->GetArray(name); });
    }
}

}  // namespace

void concat(std::span<vtkPolyData* const> meshes, vtkPolyData* output, bool attributes) {
    if (meshes.empty()) return;
    // A single mesh needs no shifting, and copy also allows the output to be the input.
    if (meshes.size() == 1) return copy(meshes[0], output, attributes);
    long long count = 0;
    for (vtkPolyData* mesh : meshes) count += mesh->GetNumberOfPoints();
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(count);
    auto to = range::points(points).begin();
    std::vector<vtkDataSetAttributes*> pointData, cellData;
    for (vtkPolyData* mesh : meshes) {
        const auto from = range::points(mesh);
        alg::parallel_copy(from.data(), static_cast<long>(from.size()), &*to);
        to += static_cast<long>(from.size());
        pointData.push_back(mesh->GetPointData());
        cellData.push_back(mesh->GetCellData());
    }
    vtkNew<vtkPolyData> all;
    all->SetPoints(points);
    all->SetPolys(JoinTriangles(meshes));
    all->SetLines(JoinCells(meshes, &vtkPolyData::GetLines));
    all->SetVerts(JoinCells(meshes, &vtkPolyData::GetVerts));
    if (attributes) {
        JoinData(pointData, all->GetPointData());
        JoinData(cellData, all->GetCellData());
    }
    output->ShallowCopy(all);
}

}  // namespace ml::vtk::poly
