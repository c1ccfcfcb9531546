#include "VexelCAD/library/volume/MeshReconstruct.h"

#include <vtkFlyingEdges3D.h>
#include <vtkQuadricDecimation.h>

#include <numeric>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

bool IsInsideBelow(vtkImageData* volume, float value) {
    long below = 0, all = 0;
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(const T* voxels) {
            const ml::voxel::grid grid(volume);
            const auto& [nx, ny, nz] = grid.size;
            for (int z = 0; z < nz; ++z)
                for (int y = 0; y < ny; ++y) {
                    const bool face = z == 0 || y == 0 || z == nz - 1 || y == ny - 1;
                    for (int x = 0; x < nx; x += face ? 1 : std::max(1, nx - 1), ++all)
                        below += static_cast<double>(voxels[grid.index(x, y, z)]) < value;
                }
        },
        volume);
    return 2 * below < all;
}

/// Leaves one connected piece.
void KeepPiece(xPolyData* mesh, const float* seed) {
    const auto triangles = mesh->Triangles();
    std::vector<int> parent(mesh->GetNumberOfPoints());
    std::iota(parent.begin(), parent.end(), 0);
    const auto root = [&](long long i) {
        while (parent[i] != i) i = parent[i] = parent[parent[i]];
        return static_cast<int>(i);
    };
    for (const auto& [a, b, c] : triangles) {
        parent[root(a)] = root(b);
        parent[root(b)] = root(c);
    }
    int kept = -1;
    if (seed) {
        const auto nearest = mesh->polygon_tree()->closest(ml::vec3f(seed));
        if (nearest) kept = root(triangles[nearest.id][0]);
    }
    if (kept < 0) {
        std::vector<int> sizes(parent.size());
        for (const auto& t : triangles) ++sizes[root(t[0])];
        kept = static_cast<int>(std::max_element(sizes.begin(), sizes.end()) - sizes.begin());
    }
    std::vector<ml::triangle_ids> rest;
    for (const auto& t : triangles)
        if (root(t[0]) == kept) rest.push_back(t);
    if (rest.size() == triangles.size()) return;
    mesh->SetPolys(ml::vtk::memory::make_polys(rest));
    xMeshLibrary::CleanPolysWithoutTolerance(mesh, mesh, false);  // drops the points of the others
}

void Decimate(xPolyData* mesh, vtkIdType wanted) {
    const double reduction =
        std::min(0.75, 1 - 1.1 * static_cast<double>(wanted) / static_cast<double>(mesh->GetNumberOfPolys()));
    if (wanted <= 0 || reduction <= 0) return;
    vtkNew<vtkQuadricDecimation> filter;
    filter->SetInputData(mesh);
    filter->SetTargetReduction(reduction);
    filter->Update();
    if (filter->GetOutput()->GetNumberOfPolys() > 0) mesh->DeepCopy(filter->GetOutput());
}

}  // namespace

void MeshReconstruct(vtkImageData* volume, float value, xPolyData* out, Inside inside) {
    out->ResetAll();
    if (!volume || volume->GetNumberOfPoints() <= 0 || !xUtil::detail::Scalars(volume)) return;
    vtkNew<vtkFlyingEdges3D> filter;
    filter->SetInputData(volume);
    filter->SetValue(0, value);
    filter->ComputeNormalsOff();
    filter->ComputeGradientsOff();
    filter->ComputeScalarsOff();
    filter->Update();
    if (filter->GetOutput()->GetNumberOfPolys() == 0) return;
    xMeshLibrary::CleanPolys(filter->GetOutput(), out, false);
    // The filter's triangles face the lower values.
    if (inside == Inside::ByBorder ? IsInsideBelow(volume, value) : inside == Inside::Below) out->ReversePolys();
}

Status MeshVolumeReconstruct(xPolyData* mesh, vtkImageData* volume, float value, bool decimate, const float* seed,
                             bool keepAll, Inside inside) {
    const vtkIdType before = mesh->GetNumberOfPolys();
    MeshReconstruct(volume, value, mesh, inside);
    if (!mesh->HasPolys()) return Fail(Failure::Kind::NoResult, "The volume has no surface at this distance");
    if (!keepAll) KeepPiece(mesh, seed);
    if (decimate) Decimate(mesh, before);
    return {};
}

}  // namespace xVolumeLibrary
