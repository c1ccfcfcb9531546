/*
 * Turns planes into one height for each mesh point and cuts where the heights pass zero. The plane
 * cuts share one helper and differ in the height they give to a point that lies on the plane. A
 * box is cut side by side, each side working on what the last one left, and trimming to another
 * mesh is a box cut on a moved copy. The box cuts write their output last, so that a failure
 * leaves it alone.
 */
#include "VexelCAD/library/cut/CutWithPlane.h"

#include <vtkPlane.h>
#include <vtkTransform.h>

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::csg::classification;

template <class... T>
vec3d Read(const std::variant<T...>& three) {
    return std::visit([](const auto* values) { return vec3d(values); }, three);
}

/// The distance of each point, in lengths of the normal.
ml::buffer<double> Heights(xPolyData* mesh, const vec3d& origin, const vec3d& normal, double offset, double onPlane) {
    const auto points = mesh->Points();
    // Heights must be doubles: a float would round 1e-100 to 0, and a point on the plane would
    // lose the side chosen for it.
    ml::buffer<double> heights(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const double h = dot(vec3d(points[i]) - origin, normal) - offset;
        heights[i] = h == 0 ? onPlane : h;
    });
    return heights;
}

Status Cut(xPolyData* mesh, const vec3d& origin, const vec3d& normal, xPolyData* output, bool keepBelow, double offset,
           double onPlane) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    if (!output) return Fail(Failure::Kind::BadInput, "There is no mesh for the result.");
    const auto heights = Heights(mesh, origin, normal, offset, onPlane);
    return ml::cut::cut(mesh, std::span<const double>(heights), 0,
                        keepBelow ? classification::below : classification::above, output, nullptr, true);
}

}  // namespace

Status CutWithPlane(xPolyData* mesh, const std::variant<float*, double*>& origin,
                    const std::variant<float*, double*>& normal, xPolyData* output, bool keepBelow) {
    // So little above the plane that the cut still runs through the point itself.
    constexpr double JustAbove = 1e-100;
    return Cut(mesh, Read(origin), Read(normal), output, keepBelow, 0, JustAbove);
}

Status CutWithPlane(xPolyData* mesh, vtkPlane* plane, xPolyData* output, bool keepBelow) {
    if (!plane) return Fail(Failure::Kind::BadInput, "There is no plane to cut with.");
    return CutWithPlane(mesh, plane->GetOrigin(), plane->GetNormal(), output, keepBelow);
}

Status ExtractMeshAbovePlane(xPolyData* mesh, const std::variant<double*, float*>& point,
                             const std::variant<double*, float*>& normal, xPolyData* output, bool keepBelow,
                             float offset) {
    // Points on the plane keep the height 0, which the cut counts as below.
    return Cut(mesh, Read(point), Read(normal), output, keepBelow, offset, 0);
}

Status CutWithBounds(xPolyData* mesh, xPolyData* output, const std::variant<double*, float*>& bounds, bool inside) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    if (!output) return Fail(Failure::Kind::BadInput, "There is no mesh for the result.");
    double box[6];
    std::visit([&](const auto* values) { std::copy(values, values + 6, box); }, bounds);

    // Shares the points and triangles but takes no attributes. The loop replaces only what
    // `current` holds, so `output` may be the mesh itself.
    vtkNew<xPolyData> current;
    current->SetPoints(mesh->GetPoints());
    current->SetPolys(mesh->GetPolys());
    std::vector<vtkSmartPointer<vtkPolyData>> outside;
    for (int side = 0; side < 6 && current->HasPolys(); ++side) {
        vec3d origin, normal;
        // Sides follow the order of the bounds: the half of the number is the axis, and odd ones
        // are upper limits. The normal points out of the box, so above means outside. Side 3 with
        // ymax 5 gives a point at y = 7 the height 2; side 2 with ymin 1 gives one at y = -1 also
        // 2.
        origin[side / 2] = box[side];
        normal[side / 2] = side % 2 ? 1 : -1;
        const auto heights = Heights(current, origin, normal, 0, 0);
        ml::vtk::poly::scalar_cutter cutter;
        if (Status built = cutter.build(current, std::span<const double>(heights), 0); !built) return built;
        // Nothing sticks out on this side, so `current` goes on to the next one unchanged.
        if (cutter.empty(classification::above)) continue;
        // Each piece comes from what the earlier sides left, so the pieces don't overlap, even
        // beyond an edge or a corner of the box.
        if (!inside) outside.push_back(cutter.take(classification::above, false).mesh);
        const auto rest = cutter.take(classification::below, false).mesh;
        current->ShallowCopy(rest);
    }
    if (inside) {
        ml::cut::deliver(current, output, false);
        return {};
    }
    const auto all = ml::cut::join({outside.begin(), outside.end()});
    ml::cut::deliver(all, output, false);
    return {};
}

Status CutMeshWithBoundingMesh(xPolyData* bounding, xPolyData* mesh, vtkTransform* transform, const double& margin) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    // It is asked only for points, not for triangles, since nothing but its bounds is used.
    if (!bounding || !bounding->HasPoints()) return Fail(Failure::Kind::BadInput, "The mesh to trim to is empty.");
    vtkNew<xPolyData> moved;  // the caller's meshes keep their places
    vtkNew<xPolyData> frame;
    moved->DeepCopy(mesh);
    frame->DeepCopy(bounding);
    if (transform) {
        moved->TransformPoints(transform, false);
        frame->TransformPoints(transform, false);
    }
    double box[6], reach[6];
    frame->GetBounds(box);
    moved->GetBounds(reach);
    // Keeps the lower x side from cutting when the margin isn't negative: with the frame from x =
    // 0, the mesh from -10 and a margin of 2, the box starts at -12.
    box[0] = std::min(box[0], reach[0]);
    for (int i = 0; i < 6; ++i) box[i] += i % 2 ? margin : -margin;
    // Only the copy has changed so far, so after a failure the caller's mesh is untouched.
    if (Status cut = CutWithBounds(moved, moved, box, true); !cut) return cut;
    if (transform) moved->TransformPoints(transform, true);
    mesh->ResetMesh();
    mesh->ShallowCopy(moved);
    return {};
}

}  // namespace xMeshLibrary
