/*
 * Hands out search trees and neighbour tables of a mesh and builds them again only when the state
 * they were built from has changed. Trees depend on coordinates and follow the time of the whole
 * structure. Tables depend only on cells and the number of points, so they outlast moved points.
 * The point-to-triangle table comes first, as the other triangle tables are built from it.
 */
#include "VexelCAD/library/mesh/polydata.h"

#include <vtkObjectFactory.h>

namespace ml::vtk {

vtkStandardNewMacro(polydata);

namespace {

// Ids written straight into the connectivity array may be marked on that array alone, so its time
// counts too.
vtkMTimeType TimeOf(vtkCellArray* cells) {
    return cells ? std::max(cells->GetMTime(), cells->GetConnectivityArray()->GetMTime()) : 0;
}

}  // namespace

void polydata::Modified() {
    structure_modified();
    vtkPolyData::Modified();
}

// The base class calls Modified, which would make the neighbour tables stale too. Putting the old
// time back spares them, while m_self stays raised and the trees are rebuilt. If the number of
// points differs, cells_state shows it.
void polydata::SetPoints(vtkPoints* points) {
    const vtkTimeStamp cells = m_cells;
    vtkPolyData::SetPoints(points);
    m_cells = cells;
}

void polydata::structure_modified() {
    m_self.Modified();
    m_cells.Modified();
}

// The times can be compared because VTK draws them all from one rising counter.
vtkMTimeType polydata::structure_mod_time() {
    vtkMTimeType time = m_self.GetMTime();
    if (Points) time = std::max(time, Points->GetMTime());
    for (vtkCellArray* cells : {Polys.Get(), Lines.Get(), Verts.Get()}) time = std::max(time, TimeOf(cells));
    return time;
}

polydata::cells_state polydata::state_of(vtkCellArray* cells) {
    return {std::max(m_cells.GetMTime(), TimeOf(cells)), GetNumberOfPoints()};
}

polydata::shared<rtree::points> polydata::point_tree() {
    return m_pointTree.get(structure_mod_time(), [&] { return rtree::points(range::points(this)); });
}

polydata::shared<rtree::triangles> polydata::polygon_tree() {
    return m_polygonTree.get(structure_mod_time(),
                             [&] { return rtree::triangles(range::points(this), range::triangles(this)); });
}

// Segment i of the tree is edge i of line_arrays, whose `lines` tells the polyline it belongs to.
polydata::shared<rtree::segments> polydata::curve_tree() {
    const auto lines = line_arrays();
    return m_curveTree.get(structure_mod_time(), [&] { return rtree::segments(range::points(this), lines->edges); });
}

polydata::shared<topology::point_poly_connectivity> polydata::point_poly_connectivity() {
    return m_pointPolys.get(state_of(Polys), [&] {
        return topology::point_poly_connectivity(range::triangles(this), static_cast<int>(GetNumberOfPoints()));
    });
}

polydata::shared<topology::point_point_connectivity> polydata::point_point_connectivity() {
    const auto around = point_poly_connectivity();
    return m_pointPoints.get(state_of(Polys),
                             [&] { return topology::point_point_connectivity(range::triangles(this), *around); });
}

polydata::shared<topology::polygon_half_edges> polydata::polygon_half_edges() {
    const auto around = point_poly_connectivity();
    return m_polygonHalfEdges.get(
        state_of(Polys), [&] { return topology::compute_polygon_half_edges(range::triangles(this), *around); });
}

polydata::shared<topology::half_edges> polydata::half_edges() {
    const auto around = point_poly_connectivity();
    return m_halfEdges.get(state_of(Polys), [&] { return topology::half_edges(range::triangles(this), *around); });
}

// The lines {5, 6, 7} and {2, 3} give the edges {5, 6}, {6, 7}, {2, 3} and the line numbers {0, 0,
// 1}. A line with fewer than two points gives none, but still counts in the numbering.
polydata::shared<line_arrays> polydata::line_arrays() {
    return m_lineArrays.get(state_of(Lines), [&] {
        vtk::line_arrays result;
        const range::cells lines = range::lines(this);
        for (int line = 0; line < lines.size(); ++line) {
            const std::span<long long> ids = lines[line];
            for (std::size_t i = 1; i < ids.size(); ++i) {
                result.edges.push_back({static_cast<int>(ids[i - 1]), static_cast<int>(ids[i])});
                result.lines.push_back(line);
            }
        }
        return result;
    });
}

}  // namespace ml::vtk
