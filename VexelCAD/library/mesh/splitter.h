#pragma once

#include <functional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// Doubles points along sharp edges, so that each side can have its own normal there.
namespace xml::splitter {

/// In triangle `polygon`, `point` gives way to new point `newPoint`, counted from the first new one.
struct ToChange {
    int polygon, newPoint, point;
    friend bool operator==(const ToChange&, const ToChange&) = default;
};
/// `point` gets copies from `firstNewPoint` on, and changes from `firstChange` on, up to those of the next record. The
/// last record is {-1, all new points, all changes}.
struct ToInsert {
    int point, firstNewPoint, firstChange;
    friend bool operator==(const ToInsert&, const ToInsert&) = default;
};
struct Index {
    std::vector<ToChange> changes;
    std::vector<ToInsert> inserts;
};

/// Whether two triangles that share an edge stay joined there. Called from many threads.
using Predicate = std::function<bool(int, int)>;
/// Joins triangles whose normals differ by less than the angle with the cosine `threshold`.
Predicate JoinByAngle(const float* polygonNormals, float threshold);

/// Finds what to split among the points first <= p < end and adds it to `index`.
void BuildIndex(std::span<const ml::triangle_ids> triangles, const ml::topology::point_poly_connectivity& around,
                const Predicate& joined, int first, int end, Index& index);
/// The split mesh, with point and triangle normals. `mesh` needs both.
void ConstructSplitMesh(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, const Index& index,
                        xPolyData* output);

}  // namespace xml::splitter

namespace xml {
/// The mesh split along edges whose triangles differ by at least the angle; null when it lacks point or triangle
/// normals.
xPolyDataPtr ComputeSplitMesh(xPolyData* mesh, float angleDegrees);
}  // namespace xml
