/*
 * Writes signed distances to a mesh into a volume that is allocated already. The sign comes from a
 * second volume, read into one byte a voxel beforehand, the size from the mesh's triangle tree. A
 * first pass gives all voxels the size 1, and a second one overwrites those near the surface, so
 * the order of the two matters. Both write through the same setter, which puts the sign on.
 */
#include "VexelCAD/library/volume/MeshToDistanceField.h"

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/near_surface.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

/// One byte a voxel: 1 on the positive side.
ml::buffer<unsigned char> PositiveSide(vtkImageData* signs, long count) {
    ml::buffer<unsigned char> positive(count);
    // The 0, and so the negative side, stays where there are no voxels to read or `signs` is the
    // shorter volume.
    ml::alg::parallel_fill(positive, 0);
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            if (!voxels) return;
            ml::alg::parallel_for(std::min<long>(count, signs->GetNumberOfPoints()),
                                  [&](long i) { positive[i] = voxels[i] >= 0; });
        },
        signs);
    return positive;
}

}  // namespace

void MeshToDistanceFieldConversion(vtkImageData* volume, vtkImageData* signs, xPolyData* mesh) {
    const ml::buffer<unsigned char> positive = PositiveSide(signs, volume->GetNumberOfPoints());
    const auto tree = mesh->polygon_tree();
    // With a largest spacing of 0.5 the band reaches 0.55 from the surface.
    const auto band = static_cast<float>(1.1f * GetMaxSpacing(volume));
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            const auto set = [&](long i, float distance) {
                voxels[i] = xArrayLibrary::Saturate<T>(positive[i] ? distance : -distance);
            };
            const ml::voxel::grid grid(volume);
            ml::alg::parallel_for(grid.count(), [&](long i) { set(i, 1); });
            ml::voxel::near_surface(
                *tree, mesh->Points(), mesh->Triangles(), grid, band,
                [&](int x, int y, int z, float d, int) { set(grid.index(x, y, z), d); }, [](double) { return true; });
        },
        volume);
}

}  // namespace xVolumeLibrary
