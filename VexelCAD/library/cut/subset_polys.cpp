/*
 * Turns a mask of triangles into a selection of triangles and points, and passes both on to be
 * copied.
 */
#include "VexelCAD/library/cut/subset_polys.h"

#include <vtkPolyData.h>

#include "VexelCAD/library/mesh/views.h"

namespace ml::vtk::poly {

mapping_t subset_polys_from_mask(vtkPolyData* input, vtkPolyData* output, std::span<const unsigned char> mask,
                                 bool attributes) {
    const auto triangles = range::triangles(input);
    const mapping_t chosen = alg_r::mapping_from_mask(mask);
    const int none = static_cast<int>(range::points(input).size());
    mapping_t points;
    // The number of points serves as "not numbered yet", since new ids stay below it. If the first
    // chosen triangle is {5, 2, 7}, then 5 becomes 0, 2 becomes 1 and 7 becomes 2.
    points.forward.assign(none, none);
    for (const int i : chosen.inverse)
        for (const long long id : triangles[i])
            if (points.forward[id] == none) {
                points.forward[id] = static_cast<int>(points.inverse.size());
                points.inverse.push_back(static_cast<int>(id));
            }
    subset_polys(input, output, chosen, points, attributes);
    return points;
}

}  // namespace ml::vtk::poly
