#pragma once

#include <span>

#include "VexelCAD/library/mesh/poly_copy.h"

namespace ml::vtk::poly {

/// The triangles whose byte isn't 0 and the points that they use, in the order of their first use. Attributes come
/// along when asked for. The output may be the input. Returns how its points relate to those of the input.
mapping_t subset_polys_from_mask(vtkPolyData* input, vtkPolyData* output, std::span<const unsigned char> mask,
                                 bool attributes);

}  // namespace ml::vtk::poly
