#pragma once

#include <vtkPoints.h>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/crossings.h"

namespace ml::voxel {

/// Makes `out` the surface on which the volume has the value. at(tile, voxel) reads a voxel, also those just behind the
/// tile. The triangles face the lower values, or the higher ones when turned.
template <class At>
void iso_surface(const tiles& layout, std::span<const tile_bits> below, const grid& g, double value, bool turned,
                 At&& at, xPolyData* out) {
    const crossings found(layout, below);
    out->ResetAll();
    if (found.triangles() == 0) return;
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(found.points());
    out->SetPoints(points);
    const std::span<vec3f> places = out->Points();
    std::atomic<bool> touches{false};
    found.visit([&](int id, int tile, std::array<int, 3> voxel, int axis) {
        const double a = at(tile, voxel), first = value - a;
        const std::array<int, 3> corner = layout.corner(layout.places[tile]);
        vec3d p;
        for (int k = 0; k < 3; ++k) p[k] = g.origin[k] + (corner[k] + voxel[k]) * g.spacing[k];
        ++voxel[axis];
        const double part = first / (at(tile, voxel) - a);
        const auto low = static_cast<float>(p[axis]), high = static_cast<float>(p[axis] + g.spacing[axis]);
        p[axis] += (part > 0 ? std::min(part, 1.0) : 0) * g.spacing[axis];
        places[id] = vec3f(p);
        if (places[id][axis] == low || places[id][axis] == high) touches.store(true, std::memory_order_relaxed);
    });
    const auto polys = vtk::memory::make_uninitialized_polys(found.triangles());
    found.write(vtk::range::triangles(polys), turned);
    out->SetPolys(polys);
    // Where a voxel has the very value, the points of its edges fall together.
    if (touches) xMeshLibrary::CleanPolysWithoutTolerance(out, out, false);
}

}  // namespace ml::voxel
