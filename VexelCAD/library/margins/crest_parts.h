#pragma once

#include "VexelCAD/library/margins/crest_graphs.h"

/// The parts of compute_crest_graphs.
namespace ml::crest {

/// Points on sharp lines, and triangles on them or near them, marked with 1.
struct sharp_marks {
    std::vector<unsigned char> points, triangles;
};

/// Each of the two is found among edges that bend by more than half the angle.
void find_sharp_lines(const surface& mesh, float angle, graphs& found, sharp_marks& marks);

/// Lines through the triangles, in which a curvature is at its extreme. They end where the surface is too flat.
lines find_smooth_lines(const surface& mesh, std::span<const curvature> bends, kind k, const sharp_marks& marks);
/// Joins ends that face each other across a point or an edge of the mesh.
void close_gaps(const surface& mesh, lines& found);

/// Numbers the connected lines and drops points without an edge. `features` get their lengths.
void number_graphs(lines& found);

}  // namespace ml::crest
