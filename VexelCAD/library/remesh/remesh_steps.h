#pragma once

#include "VexelCAD/library/remesh/edit_mesh.h"

/// The steps of remeshing. Locked points keep their place, and so does the boundary where it is to be kept.
namespace ml::csg {

class surface_walk;

/// Marks the border and the edges where the surface bends by more than 37 degrees as creases, if they reach further
/// than `least`. From then on points on creases stay on them, and their corners keep their places.
void find_creases(edit_mesh& mesh, float least);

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

/// Spreads the points within the surface, and those on creases along them; the boundary stays. With `relaxed` false
/// points only go back to the surface.
void relax_on_surface(edit_mesh& mesh, surface_walk& surface, bool relaxed = true);

}  // namespace ml::csg
