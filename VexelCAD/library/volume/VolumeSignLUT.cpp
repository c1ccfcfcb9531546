#include "VexelCAD/library/volume/VolumeSignLUT.h"

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/inside_rows.h"
#include "VexelCAD/library/volume/lids.h"

namespace xVolumeLibrary {

void VolumeSignLUT(vtkImageData* image, xPolyData* mesh, unsigned char* table) {
    const ml::voxel::grid grid(image);
    if (!mesh->HasPointsPolys() || grid.count() <= 0) return;
    std::vector<ml::triangle_ids> triangles = ml::voxel::lids(mesh->Points(), mesh->Triangles());
    triangles.insert(triangles.end(), mesh->Triangles().begin(), mesh->Triangles().end());
    const ml::voxel::inside_rows inside(grid, mesh->Points(), triangles);
    ml::alg::parallel_for(
        inside.size(),
        [&](long row) {
            unsigned char* voxels = table + row * grid.size[0];
            std::fill_n(voxels, grid.size[0], 0);
            inside.visit(row, [&](int begin, int end) { std::fill(voxels + begin, voxels + end, 1); });
        },
        64);
}

}  // namespace xVolumeLibrary
