#pragma once

#include <vtkSmartPointer.h>

#include <vector>

#include "VexelCAD/library/remesh/edit_mesh.h"
#include "foundation/Result.h"

class vtkDataArray;
class vtkPointData;
class vtkPolyData;

namespace ml::csg {

/// The point data of a mesh as floats that editing can carry along. Directions such as normals stay out: they are
/// worth computing anew.
class point_values {
public:
    point_values() = default;
    explicit point_values(vtkPointData* data);
    void read(edit_mesh& mesh) const;
    void write(const edit_mesh& mesh, vtkPointData* data) const;

private:
    struct entry {
        vtkSmartPointer<vtkDataArray> array;
        int role;
    };
    std::vector<entry> m_arrays;
};

/// Fails when the mesh has other than float points and triangles, or the mask, unless empty, another length.
Result<edit_mesh> read(vtkPolyData* mesh, const std::vector<unsigned char>& mask);

/// Gives a poly data the points and triangles of a compact mesh; all else that it held goes.
void write(const edit_mesh& mesh, vtkPolyData* output);
void write(std::span<const vec3f> points, std::span<const triangle_ids> triangles, vtkPolyData* output);

}  // namespace ml::csg
