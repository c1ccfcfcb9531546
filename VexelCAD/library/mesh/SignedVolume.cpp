/*
 * Adds up signed tetrahedra between the first point and each triangle; the sign of the sum tells
 * FaceOutwards whether to turn the body.
 */
#include "VexelCAD/library/mesh/SignedVolume.h"

using ml::vec3d;

double SignedVolume(xPolyData& mesh) {
    if (!mesh.HasPointsPolys()) return 0;
    const auto points = mesh.Points();
    const vec3d first(points[0]);  // near, so that far ones lose no digits
    double sum = 0;
    for (const auto& [a, b, c] : mesh.Triangles())
        sum += dot(vec3d(points[a]) - first, cross(vec3d(points[b]) - first, vec3d(points[c]) - first));
    // Each triple product is six times a tetrahedron's volume.
    return sum / 6;
}

void FaceOutwards(xPolyData& body) {
    if (SignedVolume(body) < 0) body.ReversePolys();
}
