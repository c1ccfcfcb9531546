#pragma once

#include <span>
#include <utility>

#include "VexelCAD/library/mesh/poly_copy.h"

class vtkDataArray;

/// Two meshes as one, sewn where points have equal coordinates.
namespace ml {

namespace alg_r {
/// Numbers the points of both sets in one: those of the first come first, each part in the order of its coordinates.
/// Equal points share a number, also within one set, and are represented by the first's lowest.
std::pair<mapping_t, mapping_t> unique_union_stable_mapping(std::span<const vec3f> first,
                                                            std::span<const vec3f> second);
}  // namespace alg_r

namespace vtk {

namespace array {
/// Both arrays, one after the other. False, and nothing written, when their types or widths differ.
bool concat(vtkDataArray* first, vtkDataArray* second, vtkDataArray* out);
/// The first's elements `ids1`, then the second's elements `ids2`.
bool subset_concat(vtkDataArray* first, vtkDataArray* second, std::span<const int> ids1, std::span<const int> ids2,
                   vtkDataArray* out);
/// The same for all data that both hold: in the same role, or under the same name.
void concat(vtkDataSetAttributes* first, vtkDataSetAttributes* second, vtkDataSetAttributes* out);
void subset_concat(vtkDataSetAttributes* first, vtkDataSetAttributes* second, std::span<const int> ids1,
                   std::span<const int> ids2, vtkDataSetAttributes* out);
}  // namespace array

namespace poly {
/// Both meshes with their cells, and the data that both have. `output` may be one of them.
void unique_point_union(vtkPolyData* first, vtkPolyData* second, vtkPolyData* output);
/// The same under given numbers.
void point_union(vtkPolyData* first, vtkPolyData* second, const mapping_t& firstMap, const mapping_t& secondMap,
                 vtkPolyData* output);
}  // namespace poly

}  // namespace vtk
}  // namespace ml
