/*
 * Builds a new mesh from the triangles that a cut left whole and the pieces of those it divided.
 * The chosen triangles and pieces mark the points they use, the marks become new ids, and
 * coordinates, cells and attributes are then written in that numbering. Old points come before new
 * ones and whole triangles before pieces, which is the order that the layout describes.
 */
#include "VexelCAD/library/cut/split_surface.h"

#include <vtkCellData.h>
#include <vtkPointData.h>
#include <vtkPolyData.h>

#include <atomic>

#include "VexelCAD/library/cut/crossing.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/ranges.h"

namespace ml::csg {

namespace array = vtk::array;
namespace memory = vtk::memory;
namespace range = vtk::range;

// A side can consist of pieces alone, as divided triangles have no side of their own in `sides`.
bool split_surface::empty(classification side) const {
    return std::find(sides.begin(), sides.end(), side) == sides.end() &&
           std::none_of(pieces.begin(), pieces.end(), [&](const piece& p) { return p.side == side; });
}

cut_result split_surface::take(classification side, bool withData) const {
    const auto points = range::points(mesh);
    const auto triangles = range::triangles(mesh);
    const long old = static_cast<long>(points.size());
    const bool both = side == classification::both;
    // For `both`, whatever has a side is taken. Divided triangles are marked `none` and so stay
    // out, or they would lie on top of their own pieces.
    const auto wanted = [&](classification s) { return both ? s != classification::none : s == side; };

    buffer<int> whole = alg::parallel_transform_if<int>(
        static_cast<long>(sides.size()), [&](long i) { return wanted(sides[i]); },
        [](long i) { return static_cast<int>(i); });
    std::vector<const piece*> parts;
    for (const piece& p : pieces)
        if (wanted(p.side)) parts.push_back(&p);

    // With `both` each byte starts as 1, so old points keep their ids even if no triangle uses
    // them. Otherwise a point has to be marked first.
    std::vector<unsigned char> used(old + fresh.size(), both);
    const auto use = [&](const triangle_ids& corners) {
        // Triangles on different threads share corners, so the same byte may be written twice at
        // once; a plain store would be a data race. Relaxed order is enough, since the marks are
        // read only after the loop.
        for (const long long id : corners) std::atomic_ref(used[id]).store(1, std::memory_order_relaxed);
    };
    if (!both) {
        alg::parallel_for(static_cast<long>(whole.size()), [&](long i) { use(triangles[whole[i]]); });
        for (const piece* p : parts) use(p->corners);
    }
    mapping_t map = alg_r::mapping_from_mask(used);
    const int count = static_cast<int>(map.inverse.size()), uncut = static_cast<int>(whole.size());
    // The search relies on `inverse` rising. With old = 100 and inverse = {3, 7, 100, 102}, kept
    // is 2, count is 4, and the new points are fresh[0] and fresh[2].
    const int kept =
        static_cast<int>(std::lower_bound(map.inverse.begin(), map.inverse.end(), old) - map.inverse.begin());
    std::vector<mixed_point> made;
    for (int i = kept; i < count; ++i) made.push_back(fresh[map.inverse[i] - old]);
    // From here on it lists old points only, as rows to copy; the new ones are in `made`.
    map.inverse.resize(kept);

    cut_result result{vtkSmartPointer<vtkPolyData>::New(), {}, {}};
    result.layout.points = {kept, count};
    result.layout.cells = {uncut, uncut + static_cast<int>(parts.size())};

    vtkNew<vtkPoints> newPoints;
    newPoints->SetDataTypeToFloat();
    newPoints->SetNumberOfPoints(count);
    const auto coordinates = range::points(newPoints);
    alg::parallel_for(kept, [&](long i) { coordinates[i] = points[map.inverse[i]]; });
    for (int i = kept; i < count; ++i) coordinates[i] = vec3f(mix(points, made[i - kept]));

    // The memory starts out undefined, so the two loops below together have to fill each row.
    const auto polys = memory::make_uninitialized_polys(result.layout.cells.end);
    const auto cells = range::triangles(polys);
    alg::parallel_for(uncut, [&](long i) {
        for (int k = 0; k < 3; ++k) cells[i][k] = map.forward[triangles[whole[i]][k]];
    });
    for (std::size_t i = 0; i < parts.size(); ++i)
        for (int k = 0; k < 3; ++k) cells[uncut + i][k] = map.forward[parts[i]->corners[k]];
    result.mesh->SetPoints(newPoints);
    result.mesh->SetPolys(polys);
    if (withData) {
        array::mix_rows(mesh->GetPointData(), map.inverse, made, result.mesh->GetPointData());
        // Pieces inherit the row of the triangle they were cut from. Entry k of `whole` now names
        // the source of output cell k.
        for (const piece* p : parts) whole.push_back(p->source);
        const int before = static_cast<int>(mesh->GetNumberOfVerts() + mesh->GetNumberOfLines());
        // With 2 points and 3 lines, triangle 4 has row 9.
        for (int& id : whole) id += before;  // rows of triangles come after those of points and lines
        array::subset(mesh->GetCellData(), whole, result.mesh->GetCellData());
    }
    result.ids.resize(used.size());
    alg::parallel_for(static_cast<long>(used.size()), [&](long i) { result.ids[i] = used[i] ? map.forward[i] : -1; });
    return result;
}

}  // namespace ml::csg
