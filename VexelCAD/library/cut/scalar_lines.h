#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/ml/vec3.h"

namespace ml::vtk::poly {

/// Lines as lists of ids of their own points. A closed one ends with its first point.
struct embedded_graph {
    topology::id_lists paths;
    std::vector<vec3f> points;
};

/// The lines on a mesh where a value given for each point passes a level. They run so that the lower part lies on
/// their left (`below`) or on their right (`above`), seen from outside. They end only at the mesh's border; a point
/// exactly on the level is a point of the line. Values that are undefined break the line.
template <class T>
embedded_graph make_embedded_graph(vtkPolyData* mesh, std::span<const T> scalars, double level,
                                   csg::classification left);

extern template embedded_graph make_embedded_graph(vtkPolyData*, std::span<const float>, double, csg::classification);
extern template embedded_graph make_embedded_graph(vtkPolyData*, std::span<const double>, double, csg::classification);

}  // namespace ml::vtk::poly
