/*
 * Draws what a viewer sees of a mesh's edges or shadow, and shifts surfaces along their normals.
 * Both outline functions start from look, which gives the viewing direction and a point level with
 * the mesh's near end. MeshOutline takes candidate lines from a VTK filter and drops those that
 * rays find hidden; MeshProjectionOutline flattens the points and takes their concave hull. Apart
 * from these, the short MeshOffsetAlongNormals expresses its border option as weights for the
 * general one, which changes the mesh in place.
 */
#include "VexelCAD/library/holes/MeshOutline.h"

#include <vtkPolyDataSilhouette.h>

#include <algorithm>

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/holes/TriangulateConcaveHull2D.h"
#include "VexelCAD/library/holes/fill_rings.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;

struct view {
    vec3d direction, near;  ///< where the axis through the middle passes the mesh's nearest point
};
view look(xPolyData* mesh, const std::variant<double*, float*>& direction, bool opposite) {
    const vec3d given = std::visit([](auto*d) { return vec3d(d); }, direction), d = opposite ? -given : given;
    vec3d middle;
    mesh->GetCenter(middle.data());
    double least = std::numeric_limits<double>::max();
    for (const vec3f& p : mesh->Points()) least = std::min(least, dot(vec3d(p) - middle, d));
    // Dividing by the squared length lets the direction have any length but zero. For (0, 0, 2)
    // and a mesh from z = -3 to 3 around the origin, the least product is -6, and -6 / 4 times the
    // direction gives (0, 0, -3).
    return {d, middle + d * (least / std::max(length2(d), 1e-300))};
}

}  // namespace

void MeshOutline(xPolyData* mesh, xPolyData* output, const std::variant<double*, float*>& direction, bool opposite) {
    if (!mesh || !output || !mesh->HasPointsPolys()) return;
    constexpr double Away = 100;
    const view from = look(mesh, direction, opposite);
    vec3d eye = from.near - from.direction * Away;
    vtkNew<vtkPolyDataSilhouette> filter;
    filter->SetInputData(mesh);
    // The filter uses the origin below only in this mode. Lines are thus found as seen from a
    // point, while the visibility test further down uses parallel rays.
    filter->SetDirectionToSpecifiedOrigin();
    filter->SetOrigin(eye.data());
    filter->BorderEdgesOff();
    filter->SetEnableFeatureAngle(1);
    filter->SetFeatureAngle(30);
    filter->Update();
    const xPolyDataPtr lines = MakePolyData();
    CleanMesh(filter->GetOutput(), lines.get(), true, false);

    const auto tree = mesh->polygon_tree();
    const auto points = lines->Points();
    // Bytes and not bools, because the threads write neighbouring entries at the same time and a
    // vector of bools packs them into shared bits.
    std::vector<unsigned char> visible(points.size(), 1);
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            const vec3d p(points[i]);
            // Counted in lengths of the direction, so that the ray starts level with the eye, in
            // front of the whole mesh, and reaches the point at this value.
            const double depth = dot(p - eye, from.direction) / std::max(length2(from.direction), 1e-300);
            const auto hit = tree->first_hit({p - from.direction * depth, from.direction});
            constexpr double Same = 1e-4;
            // The point lies on the surface itself, so a hit within this distance is the point's
            // own spot and doesn't hide it.
            if (hit && distance(hit.point, p) > Same && hit.t < depth) visible[i] = 0;
        },
        64);
    // Lines that go out of sight are kept up to their hidden end.
    std::vector<unsigned char> shown = visible;
    const auto cells = lines->Lines();
    for (int i = 0; i < cells.size(); ++i)
        for (std::size_t k = 1; k < cells[i].size(); ++k)
            if (const long long a = cells[i][k - 1], b = cells[i][k]; visible[a] != visible[b]) shown[a] = shown[b] = 1;
    const ml::mapping_t kept = ml::alg_r::mapping_from_mask(shown);
    vtkNew<vtkCellArray> segments;
    // Polylines are cut into separate segments, since any piece of them may drop out. Ids are
    // translated only for points that are kept.
    for (int i = 0; i < cells.size(); ++i)
        for (std::size_t k = 1; k < cells[i].size(); ++k)
            if (const long long a = cells[i][k - 1], b = cells[i][k]; shown[a] && shown[b]) {
                const vtkIdType ends[2] = {kept.forward[a], kept.forward[b]};
                segments->InsertNextCell(2, ends);
            }
    // The output is emptied only now that the mesh has been read. If no segment is left, it stays
    // empty.
    output->ResetAll();
    if (segments->GetNumberOfCells() == 0) return;
    output->SetPoints(ml::vtk::array::subset(lines->GetPoints(), kept.inverse));
    output->SetLines(segments);
}

void MeshProjectionOutline(xPolyData* mesh, xPolyData* output, const std::variant<double*, float*>& direction,
                           bool opposite) {
    if (!mesh || !output || !mesh->HasPointsPolys()) return;
    const view from = look(mesh, direction, opposite);
    const ml::holes::flat_frame frame(from.direction, from.near);
    vtkNew<vtkPoints> flat;
    for (const vec3f& p : mesh->Points()) {
        const auto q = frame.flatten(vec3d(p));
        flat->InsertNextPoint(q[0], q[1], 0);
    }
    const xPolyDataPtr hull = MakePolyData();
    ConcaveHull2D(flat, hull.get(), 0, 0.2f, 2);
    // Without a hull the output keeps what it had.
    if (!hull->HasPoints()) return;
    // The hull's points go from the plane's two coordinates back into space. Only points are
    // handed over, no lines.
    for (vec3f& p : hull->Points()) p = vec3f(frame.place({p.x, p.y}));
    output->ResetAll();
    output->SetPoints(hull->GetPoints());
}

void MeshOffsetAlongNormals(xPolyData* mesh, const std::function<float(long long)>& hold,
                            const std::function<float(long long)>& keep, float offset, int steps) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    // Triangles and neighbours don't change while points move, so one lookup serves all steps.
    const auto around = mesh->point_poly_connectivity();
    const auto neighbours = mesh->point_point_connectivity();
    const bool hadNormals = mesh->HasNormals();
    mesh->ClearNormals();
    const auto points = mesh->Points();
    // An offset of 3 in 6 steps moves a free point by 0.5 each time, and one with a hold of 0.25
    // by 0.375. With no steps the loop doesn't run, and the division still has to be valid.
    const float step = offset / static_cast<float>(std::max(steps, 1));
    for (int i = 0; i < steps; ++i) {
        SmoothWeightedNormals(mesh, *around, 10);
        const auto* normals = reinterpret_cast<const vec3f*>(mesh->GetPointNormalsPointer());
        // Several threads call hold and keep at once, so these must not change anything shared.
        ml::alg::parallel_for(static_cast<long>(points.size()),
                              [&](long p) { points[p] += normals[p] * ((1 - hold(p)) * step); });
        // The means are taken from a copy, so that the result doesn't depend on which thread moves
        // its points first.
        const std::vector<vec3f> old(points.begin(), points.end());
        ml::alg::parallel_for(static_cast<long>(points.size()), [&](long p) {
            const float own = keep(p);
            const auto near = (*neighbours)[static_cast<int>(p)];
            if (own > 0.9999999f || near.empty()) return;
            vec3f mean;
            for (const int other : near) mean += old[other];
            // With a keep of 0.5 and four neighbours, the point's old place counts a half and each
            // neighbour an eighth.
            points[p] = old[p] * own + mean * ((1 - own) / static_cast<float>(near.size()));
        });
        mesh->PointsModified();
    }
    // These normals belong to the places before the last move. New ones are made only for a mesh
    // that came with some.
    mesh->ClearNormals();
    if (hadNormals) mesh->ComputeNormals(*around, false);
}

void MeshOffsetAlongNormals(xPolyData* mesh, float offset, bool holdBorder, int steps) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    TProtection border;
    if (holdBorder) FillBorderProtection(mesh, border);
    // Without holdBorder the protection is never filled, so the flag has to be tested before it is
    // indexed. A keep of 1 turns the averaging off.
    MeshOffsetAlongNormals(
        mesh, [&](long long p) { return holdBorder && border[p] != 0 ? 1.f : 0.f; }, [](long long) { return 1.f; },
        offset, steps);
}

}  // namespace xMeshLibrary
