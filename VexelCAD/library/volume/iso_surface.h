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
        const double a = at(tile, voxel);
        const std::array<int, 3> corner = layout.corner(layout.places[tile]);
        vec3d p;
        for (int k = 0; k < 3; ++k) p[k] = g.origin[k] + (corner[k] + voxel[k]) * g.spacing[k];
        ++voxel[axis];
        const double b = at(tile, voxel), part = (value - a) / (b - a);
        // Points of one voxel stay apart, or else all fall on it.
        constexpr double Apart = 1e-3;
        if (a == value || b == value) {
            touches.store(true, std::memory_order_relaxed);
            p[axis] += b == value ? g.spacing[axis] : 0;
        } else {
            p[axis] += (part > Apart ? std::min(part, 1 - Apart) : Apart) * g.spacing[axis];
        }
        places[id] = vec3f(p);
    });
    const auto polys = vtk::memory::make_uninitialized_polys(found.triangles());
    found.write(vtk::range::triangles(polys), turned);
    out->SetPolys(polys);
    if (touches) xMeshLibrary::CleanPolysWithoutTolerance(out, out, false);
}

}  // namespace ml::voxel
