#pragma once

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/edit_mesh.h"

/// The steps of remeshing. Locked points keep their place, and so does the boundary where it is to be kept.
namespace ml::csg {

/// Halves edges longer than `longest` once, unless both ends are locked. Triangles and points are added at the end.
void split_long_edges(edit_mesh& mesh, float longest, bool keepBoundary);

/// Merges the ends of edges shorter than `shortest` where no edge longer than `longest` arises; one of them stays in
/// its place. Edges to locked points stay. Returns how many went.
long collapse_short_edges(edit_mesh& mesh, float shortest, float longest, bool keepBoundary, bool checkShape,
                          int round);

/// Turns edges so that nearer to six triangles meet in each point, four on the boundary. Creases stay.
void optimize_valence(edit_mesh& mesh, int round);

enum class relaxation {
    area_normals,   ///< moves within the surface, to the middle of the neighbours
    area_weighted,  ///< the same, drawn towards large triangles
    unit_normals,   ///< the same as the first, with each triangle's direction counting alike
    laplacian,      ///< moves freely
};
/// `factor`: how much of the way points go in each step.
void relax(edit_mesh& mesh, relaxation kind, int steps, float factor, bool keepBoundary);

/// What a mesh was before it was edited.
struct reference {
    const rtree::triangles& tree;
    std::span<const vec3f> points;
    std::span<const triangle_ids> triangles;
};
/// Moves all points but those of the boundary to the nearest place on the surface. Where that faces the other way, as
/// across a thin wall or a narrow gap, they stay.
void project(edit_mesh& mesh, const reference& surface);

}  // namespace ml::csg
