#include "ai/surfaces/SurfaceOf.h"

#include <vtkImageData.h>

#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"

namespace ai {

/// Networks are surer than their voxels are small: without this, surfaces have terraces. Needs an empty rim.
static void Soften(std::span<std::uint8_t> voxels, const std::array<int, 3>& size) {
    std::vector<std::uint8_t> before(voxels.size());
    for (const long step : {1L, long(size[0]), long(size[0]) * size[1]}) {
        std::ranges::copy(voxels, before.begin());
        ml::alg::parallel_for(long(voxels.size()) - 2 * step, [&](long i) {
            voxels[i + step] = std::uint8_t((before[i] + 2 * before[i + step] + before[i + 2 * step] + 2) / 4);
        });
    }
}

Result<xPolyDataPtr> SurfaceOf(const Grid& grid, std::span<const std::uint8_t> likely, const ml::vec3d& origin,
                               Job& job) {
    // An empty rim closes the surface where the CT ends.
    vtkNew<vtkImageData> body;
    const auto [nx, ny, nz] = grid.size;
    body->SetDimensions(nx + 2, ny + 2, nz + 2);
    body->SetSpacing(grid.spacing, grid.spacing, grid.spacing);
    body->SetOrigin((origin + grid.Place(-1, -1, -1)).data());
    body->AllocateScalars(VTK_UNSIGNED_CHAR, 1);
    auto* const voxels = static_cast<std::uint8_t*>(body->GetScalarPointer());
    ml::alg::parallel_for(
        nz + 2,
        [&](long z) {
            std::uint8_t* const slice = voxels + std::size_t(z) * (nx + 2) * (ny + 2);
            std::fill_n(slice, std::size_t(nx + 2) * (ny + 2), std::uint8_t(0));
            if (z == 0 || z > nz) return;
            for (int y = 0; y < ny; ++y)
                std::copy_n(&likely[grid.At(0, y, int(z) - 1)], nx, slice + std::size_t(y + 1) * (nx + 2) + 1);
        },
        4);
    Soften({voxels, std::size_t(nx + 2) * (ny + 2) * (nz + 2)}, {nx + 2, ny + 2, nz + 2});
    constexpr float half = 127.5f;
    constexpr int speck = 200;  // triangles
    xPolyDataPtr mesh = MakePolyData();
    const Status made = xVolumeLibrary::MeshVolumeReconstruct(mesh.get(), body, half, false, nullptr, true,
                                                              xVolumeLibrary::Inside::Above, job);
    if (!made) return tl::unexpected(made.error());
    xMeshLibrary::RemoveSpecks(mesh.get(), speck);
    if (!mesh->HasPointsPolys()) return Fail(Failure::Kind::NoResult, "Nothing was found in the CT.");
    return mesh;
}

}  // namespace ai
