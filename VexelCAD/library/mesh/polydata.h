#pragma once

#include <vtkPolyData.h>
#include <vtkTimeStamp.h>

#include <memory>

#include "VexelCAD/library/mesh/snapshot.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/ml/topology.h"

namespace ml::vtk {

/// The segments of a mesh's polylines.
struct line_arrays {
    std::vector<std::array<int, 2>> edges;  ///< the point ids of each segment
    std::vector<int> lines;                 ///< the line that each segment belongs to
};

/// A poly data that keeps what is derived from it: search trees, neighbour tables, half-edges. Each is built when
/// somebody asks for it after a change. Many threads may ask and read at the same time while nobody changes the mesh;
/// take a snapshot once, before a loop, not in it.
/// A change through a view or raw pointer counts when the array, or the mesh, is marked modified.
class polydata : public vtkPolyData {
public:
    static polydata* New();
    vtkTypeMacro(polydata, vtkPolyData);

    void Modified() override;
    void SetPoints(vtkPoints* points) override;
    /// Makes everything derived stale, but not the mesh.
    void structure_modified();
    /// The state that search trees belong to: changes with points, triangles, lines and vertices.
    vtkMTimeType structure_mod_time();

    template <class T>
    using shared = std::shared_ptr<const T>;
    shared<rtree::points> point_tree();
    shared<rtree::triangles> polygon_tree();
    shared<rtree::segments> curve_tree();
    shared<topology::point_poly_connectivity> point_poly_connectivity();
    shared<topology::point_point_connectivity> point_point_connectivity();
    shared<topology::polygon_half_edges> polygon_half_edges();
    shared<topology::half_edges> half_edges();
    shared<vtk::line_arrays> line_arrays();
    /// For code that changed the mesh and its tree together.
    void set_polygon_tree(shared<rtree::triangles> tree) { m_polygonTree.set(structure_mod_time(), std::move(tree)); }
    void set_point_tree(shared<rtree::points> tree) { m_pointTree.set(structure_mod_time(), std::move(tree)); }

protected:
    polydata() = default;
    ~polydata() override = default;

private:
    /// What neighbour tables depend on: when cells changed last, and how many points there are. Moved points leave it.
    struct cells_state {
        vtkMTimeType time;
        vtkIdType points;
        bool operator==(const cells_state&) const = default;
    };
    cells_state state_of(vtkCellArray* cells);

    vtkTimeStamp m_self;
    vtkTimeStamp m_cells;
    snapshot<rtree::points> m_pointTree;
    snapshot<rtree::triangles> m_polygonTree;
    snapshot<rtree::segments> m_curveTree;
    snapshot<topology::point_poly_connectivity, cells_state> m_pointPolys;
    snapshot<topology::point_point_connectivity, cells_state> m_pointPoints;
    snapshot<topology::polygon_half_edges, cells_state> m_polygonHalfEdges;
    snapshot<topology::half_edges, cells_state> m_halfEdges;
    snapshot<vtk::line_arrays, cells_state> m_lineArrays;
};

}  // namespace ml::vtk
