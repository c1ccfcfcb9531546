/*
 * Joins closed meshes to the body of a voxel label and returns the result as new images. The box
 * of the volume is first extended to cover the meshes, and volume and mask are copied into that
 * larger grid. Each mesh is then turned into distances on a small grid of its own, which shares
 * the voxel positions of the large one, and merged voxel by voxel. Values are positive inside a
 * body and negative outside, so the greater of two values belongs to their union.
 */
#include "VexelCAD/document/volumes/AddMeshes.h"

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/CopySubVolume.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace {

/// In voxels of the volume, which may lie beside it.
VoxelExtent GetExtent(vtkImageData* volume, xPolyData* mesh) {
    double bounds[6];
    // Computed anew first, so that bounds from before a change to the points aren't used.
    mesh->ComputeBounds();
    mesh->GetBounds(bounds);
    VoxelExtent extent;
    constexpr int Margin = 5;
    // Even sides are lower ends and rounded down, odd ones upper ends and rounded up. With origin
    // 0 and spacing 0.5, a mesh from 1.2 to 3.1 spans 2.4 to 6.2 in voxels and gets -3 to 12.
    for (int side = 0; side < 6; ++side) {
        const int axis = side / 2;
        const double place = (bounds[side] - volume->GetOrigin()[axis]) / volume->GetSpacing()[axis];
        extent[side] =
            side % 2 ? static_cast<int>(std::ceil(place)) + Margin : static_cast<int>(std::floor(place)) - Margin;
    }
    return extent;
}

/// A volume on the same grid that covers the box.
vtkSmartPointer<vtkImageData> MakeGrid(vtkImageData* volume, const VoxelExtent& extent, int type) {
    // Voxel 0 of the new grid is voxel extent[0] of the old one, so the origin moves by whole
    // voxels and both grids coincide: at -3 and spacing 0.5 it moves by -1.5.
    const auto grid = vtkSmartPointer<vtkImageData>::New();
    double origin[3];
    for (int axis = 0; axis < 3; ++axis)
        origin[axis] = volume->GetOrigin()[axis] + extent[2 * axis] * volume->GetSpacing()[axis];
    grid->SetOrigin(origin);
    grid->SetSpacing(volume->GetSpacing());
    grid->SetDimensions(extent.Size(0), extent.Size(1), extent.Size(2));
    grid->AllocateScalars(type, 1);
    return grid;
}

// The box must contain the whole volume, so its lower ends are 0 or less. If it starts at -3, old
// voxel 0 lands at 3.
vtkSmartPointer<vtkImageData> Grown(vtkImageData* volume, const VoxelExtent& extent, double beyond) {
    const auto grown = MakeGrid(volume, extent, volume->GetScalarType());
    xVolumeLibrary::MemSetImageData(grown, beyond);
    const int* const size = volume->GetDimensions();
    xVolumeLibrary::CopySubVolume(volume, grown,
                                  {{}, {-extent[0], -extent[2], -extent[4]}, {size[0], size[1], size[2]}});
    return grown;
}

}  // namespace

Result<LabelVoxels> AddMeshes(const xVolumeLabel& label, const std::vector<xPolyData*>& meshes, Job& job) {
    vtkImageData* const volume = label.GetVolume();
    const int* const size = volume->GetDimensions();
    bool holdsNegatives = false;
    // Outside a body the values are negative, which an unsigned type can't hold.
    xUtil::ExecuteOnCastScalarPointer([&]<class T>(const T*) { holdsNegatives = std::is_signed_v<T>; }, volume);
    if (!holdsNegatives) return Fail(Failure::Kind::BadInput, "Nothing can be added to a volume of this kind.");
    // Begins with the volume itself, so the result never gets smaller than that.
    VoxelExtent all(0, size[0] - 1, 0, size[1] - 1, 0, size[2] - 1);
    for (xPolyData* const mesh : meshes) all = all.United(GetExtent(volume, mesh));
    constexpr double Most = 1e9;
    // Checked before anything is allocated, and in doubles, because the product of three ints can
    // overflow.
    if (1. * all.Size(0) * all.Size(1) * all.Size(2) > Most)
        return Fail(Failure::Kind::BadInput, "The objects lie too far apart.");

    LabelVoxels joined{Grown(volume, all, volume->GetScalarRange()[0]), nullptr};
    // What lies beyond the mask isn't held back by it.
    if (vtkImageData* const mask = label.GetVolumeMask()) joined.mask = Grown(mask, all, mask->GetScalarRange()[1]);
    const double valuesPerMm = label.GetValuesPerMm();
    for (xPolyData* const mesh : meshes) {
        // The same box that went into the union above, so it lies within the grown grid.
        const VoxelExtent box = GetExtent(volume, mesh);
        const auto distances = MakeGrid(volume, box, VTK_FLOAT);
        const auto filled = xVolumeLibrary::MeshVolumeOffset(distances, nullptr, mesh, 0, true, {}, job);
        if (!filled) return tl::unexpected(filled.error());
        const auto* const distance = static_cast<const float*>(distances->GetScalarPointer());
        xUtil::ExecuteOnCastScalarPointer(
            [&]<class T>(T* voxels) {
                const int* const grown = joined.volume->GetDimensions();
                ml::alg::parallel_for(
                    1L * box.Size(1) * box.Size(2),
                    [&](long row) {
                        // Rows count along y first: with 10 rows to a layer, row 23 is y = 3, z =
                        // 2 of the box. The difference of the lower ends leads from there to the
                        // large grid.
                        const long y = box[2] - all[2] + row % box.Size(1), z = box[4] - all[4] + row / box.Size(1);
                        T* const line = voxels + box[0] - all[0] + grown[0] * (y + grown[1] * z);
                        const float* const from = distance + row * box.Size(0);
                        // Distances are negative inside the mesh, hence the sign. Each row writes
                        // only its own voxels, so rows can run in parallel.
                        for (int x = 0; x < box.Size(0); ++x)
                            line[x] = std::max(line[x], xArrayLibrary::Saturate<T>(-valuesPerMm * from[x]));
                    },
                    64);
            },
            joined.volume);
    }
    return joined;
}
