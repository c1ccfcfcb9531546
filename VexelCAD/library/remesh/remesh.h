#pragma once

#include <span>
#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkPolyData;

namespace ml::csg {

/// The steps that remeshing is put together from; other values do nothing.
enum class remesh_operation_t : int {
    collapse_short_edges = 1,
    split_long_edges = 2,
    flip_edges = 4,            ///< towards six triangles around each point, four on the boundary
    relax_area_normals = 8,    ///< spreads the points within the surface
    relax_area_weighted = 16,  ///< the same, drawn towards large triangles
    relax_unit_normals = 32,   ///< the same, with each triangle's direction counting alike
    smooth_laplacian = 64,
    collapse_short_edges_repeated = 128,
    split_long_edges_repeated = 256,
};

struct remesh_parameters {
    int iterations = 3;  ///< how often the list of operations runs
    float target_edge_length = 1;
    int relaxation_iterations = 1;
    float relaxation_factor = 0.5f;  ///< 0 to 1
    int flags = check_polygons | check_links;

    enum : int {
        check_polygons = 1,  ///< refuse collapses that turn a triangle over
        keep_boundary = 2,   ///< boundary points and edges stay as they are
        check_links = 4,     ///< refuse collapses that make the mesh non-manifold; always done
    };
};

}  // namespace ml::csg

namespace ml::vtk::poly {

/// Runs the operations over a mesh of triangles. Points with a non-zero byte in `mask` keep their place; the bytes
/// follow their points, new points get 0, and an empty vector protects nothing. With `attributes` the point data comes
/// along, halfway values at new points; the rest goes. Output and input may be the same. After a failure or a cancel
/// the output and the mask are as they were.
Status remesh(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask,
              std::span<const csg::remesh_operation_t> operations, const csg::remesh_parameters& parameters,
              bool attributes = false, Job& job = Job::Silent());

/// Halves the edges longer than `longest` once, but none on the boundary or between two points of the mask.
Status subdivide_half_edges(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask, float longest);

}  // namespace ml::vtk::poly
