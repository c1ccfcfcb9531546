/*
 * Fills the point arrays of a boolean's result from both input meshes. The result's points come in
 * three runs: kept from the first mesh, kept from the second, and new. One pass over the first
 * mesh's arrays serves the first and third runs, then the second run is overwritten array by
 * array.
 */
#include "VexelCAD/library/boolean/carry.h"

#include <vtkDataArray.h>
#include <vtkPointData.h>

#include "VexelCAD/library/cut/mix_rows.h"

namespace ml::csg::exact {
namespace {

/// Where each new point of the result lies in a triangle of the first mesh.
std::vector<mixed_point> PlacesOnFirst(const arrangement& divided, std::span<const int> origins) {
    const space& in = divided.in();
    std::vector<int> triangle(divided.nodes().size(), 0);
    for (const arrangement::piece& p : divided.pieces()) {
        // Pieces of the first mesh come first, so the rest can be skipped.
        if (in.mesh_of(p.triangle) != 0) break;
        for (const int id : p.nodes) triangle[id] = p.triangle;
    }
    std::vector<mixed_point> places(origins.size());
    for (std::size_t i = 0; i < origins.size(); ++i) {
        // A new point's origin is its node id, stored as -1 - id: origin -4 means node 3.
        const int id = -1 - origins[i];
        const auto [a, b, c] = in.ids(triangle[id]);
        const corners t = in.triangle(triangle[id]);
        const vec3d ab = t[1] - t[0], ac = t[2] - t[0], ap = divided.nodes()[id].at - t[0];
        const vec3d normal = cross(ab, ac);
        const double size = length2(normal);
        places[i] = {a, b, c, 0, 0};
        // A triangle without area leaves u = v = 0, which is corner a.
        if (size == 0) continue;
        // With ab = (2,0,0), ac = (0,2,0) and ap = (1,0.5,0), u = 2 * 4 / 16 = 0.5 and v = 1 * 4 /
        // 16 = 0.25. The clamps keep rounding from pushing the place outside the triangle.
        places[i].u = std::clamp(dot(cross(ap, ac), normal) / size, 0.0, 1.0);
        places[i].v = std::clamp(dot(cross(ab, ap), normal) / size, 0.0, 1 - places[i].u);
    }
    return places;
}

void FillFromSecond(vtkPointData* second, std::span<const int> ids, vtkIdType start, vtkDataArray* out) {
    vtkDataArray* const own = second->GetArray(out->GetName());
    const bool fits = own && own->GetNumberOfComponents() == out->GetNumberOfComponents();
    const double otherwise = out->GetDataType() == VTK_UNSIGNED_CHAR ? 255 : 0;
    for (std::size_t i = 0; i < ids.size(); ++i)
        for (int k = 0; k < out->GetNumberOfComponents(); ++k)
            out->SetComponent(start + static_cast<vtkIdType>(i), k, fits ? own->GetComponent(ids[i], k) : otherwise);
}

}  // namespace

void carry_point_data(vtkPolyData* first, vtkPolyData* second, const arrangement& divided, const assembly& result) {
    vtkPointData* const from = first->GetPointData();
    vtkPointData* const to = result.mesh->GetPointData();
    if (from->GetNumberOfArrays() == (from->GetNormals() ? 1 : 0)) return;
    const auto& [begin, firstEnd, secondEnd, end] = result.layout.point_offsets;
    const std::span<const int> origins(result.origins);

    std::vector<int> kept(origins.begin(), origins.begin() + secondEnd);
    // The second mesh's points have no row in `from`; FillFromSecond writes their values below.
    std::fill(kept.begin() + firstEnd, kept.end(), -1);
    vtk::array::mix_rows(from, kept, PlacesOnFirst(divided, origins.subspan(secondEnd)), to);
    if (vtkDataArray* const normals = to->GetNormals()) to->RemoveArray(normals->GetName());

    std::vector<int> others(origins.begin() + firstEnd, origins.begin() + secondEnd);
    // Origins count the vertices of both meshes in one sequence, but the second mesh's arrays
    // start at 0.
    for (int& id : others) id -= divided.in().vertex_start(1);
    for (int i = 0; i < to->GetNumberOfArrays(); ++i)
        if (vtkDataArray* const out = to->GetArray(i)) FillFromSecond(second->GetPointData(), others, firstEnd, out);
}

}  // namespace ml::csg::exact
