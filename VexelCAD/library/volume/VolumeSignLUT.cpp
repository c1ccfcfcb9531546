/*
 * Fills a table with one byte per voxel, 1 inside a mesh and 0 outside. VolumeSignLUTPartial does
 * the work, asking inside_rows for the stretches of each row that lie inside; the other functions
 * widen its limits or deal with missing input before they reach it.
 */
#include "VexelCAD/library/volume/VolumeSignLUT.h"

#include <limits>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/inside_rows.h"
#include "VexelCAD/library/volume/lids.h"

namespace xVolumeLibrary {

void VolumeSignLUT(vtkImageData* image, xPolyData* mesh, unsigned char* table) {
    constexpr int Last = std::numeric_limits<int>::max();
    const int low[3]{}, high[3]{Last, Last, Last};
    VolumeSignLUTPartial(image, mesh, low, high, table);
}

// Without triangles the table keeps what it held, and so do rows outside the limits in y and z,
// which are inclusive. The x limits aren't consulted: a row is written in full.
void VolumeSignLUTPartial(vtkImageData* image, xPolyData* mesh, const int* low, const int* high, unsigned char* table) {
    const ml::voxel::grid grid(image);
    if (!mesh->HasPointsPolys() || grid.count() <= 0) return;
    std::vector<ml::triangle_ids> triangles = ml::voxel::lids(mesh->Points(), mesh->Triangles());
    triangles.insert(triangles.end(), mesh->Triangles().begin(), mesh->Triangles().end());
    const ml::voxel::inside_rows inside(grid, mesh->Points(), triangles);
    ml::alg::parallel_for(
        inside.size(),
        [&](long row) {
            // With 4 voxels along y, row 9 is y = 1, z = 2.
            const long y = row % grid.size[1], z = row / grid.size[1];
            if (y < low[1] || y > high[1] || z < low[2] || z > high[2]) return;
            unsigned char* voxels = table + row * grid.size[0];
            std::fill_n(voxels, grid.size[0], 0);
            inside.visit(row, [&](int begin, int end) { std::fill(voxels + begin, voxels + end, 1); });
        },
        64);
}

// A mesh without triangles has no inside, so here the table is cleared instead of keeping old
// bytes.
void VolumeSignLUTBorders(vtkImageData* image, xPolyData* mesh, unsigned char* table) {
    if (mesh->HasPointsPolys())
        VolumeSignLUT(image, mesh, table);
    else
        std::fill_n(table, image->GetNumberOfPoints(), 0);
}

void VolumeSignLUTRobust(vtkImageData* image, xPolyData* mesh, unsigned char* table) {
    if (image && mesh && table) VolumeSignLUTBorders(image, mesh, table);
}

}  // namespace xVolumeLibrary
