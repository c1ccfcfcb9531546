/*
 * Pulls a row of mesh points onto a curve in small steps and lets the nearby surface follow, in
 * two ways. One derives a weight for each point from a distance field limited by a radius, then
 * alternates moves of the row with a weighted smoothing of the mesh. The other counts edges
 * outward from the row, gives each point a part of its row member's move and relaxes it with
 * cotangent weights. Overloads without a source row take the mesh's longest border, line the curve
 * up with it and pass both on. Rows are paired by index, so equal counts and matching order must
 * be settled before anything moves.
 */
#include "VexelCAD/library/deform/PointsDeformation.h"

#include <vtkPoints.h>

#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/loops.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

namespace {

constexpr int FewestPoints = 3;

/// A copy of the curve that runs the way the border does, from the same side.
vtkSmartPointer<vtkPoints> Aligned(vtkPoints* border, vtkPoints* curve, const float* axis, const float* reference) {
    // The alignment and the later resampling both work on this copy, so the caller's curve keeps
    // its points.
    const auto copy = vtkSmartPointer<vtkPoints>::New();
    CopyPoints(curve, copy);
    CheckPointsOrientationAndShift({border, copy}, nullptr, axis, reference, false, true, false, true);
    return copy;
}

}  // namespace

void MeshPointsDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, float radius, int steps, int depth) {
    const auto from = ml::vtk::range::points(source), to = ml::vtk::range::points(target);
    // The radius test is negated so that NaN is refused along with zero, negative and tiny values;
    // the weights are divided by it further down.
    if (!mesh || !mesh->HasPointsPolys() || from.size() < FewestPoints || from.size() != to.size() ||
        !(radius >= 0x1p-23f) || steps <= 0)
        return;
    std::vector<long long> chain;
    PointOnMeshIds(mesh, source, chain);
    const auto direct = mesh->point_point_connectivity();
    std::vector<long long> zone = chain;
    // The field starts from the chain and its direct neighbours together, so the first ring counts
    // as a source too, not as something already one edge away.
    for (const long long id : chain) {
        const auto around = (*direct)[static_cast<int>(id)];
        zone.insert(zone.end(), around.begin(), around.end());
    }
    std::vector<float> weights;
    ComputeDistanceFieldFromPoints(mesh, zone, weights, radius);
    for (float& weight : weights) weight /= radius;
    // This has to follow the division, or the chain's weights would be scaled by the radius as
    // well.
    for (const long long id : chain) weights[id] = 1;

    const auto points = mesh->Points();
    std::vector<ml::vec3f> moves;
    // The way is measured from the mesh points found for the source, not from the source's own
    // coordinates, so a source slightly off the mesh causes no jump.
    for (std::size_t i = 0; i < chain.size(); ++i) moves.push_back(to[i] - points[chain[i]]);
    for (int step = 1; step <= steps; ++step) {
        const float share = static_cast<float>(step) / static_cast<float>(steps);
        // Each place is counted back from the target, not added to the last one, so whatever the
        // smoothing did to the chain doesn't pile up. With 4 steps the first puts a point at the
        // target less 0.75 of its way, and the last puts it on the target before the final
        // smoothing.
        for (std::size_t i = 0; i < chain.size(); ++i) points[chain[i]] = to[i] - moves[i] * (1 - share);
        SmoothMeshPoints(mesh, weights.data(), 1, static_cast<unsigned>(std::max(depth, 1)));
    }
}

void MeshPointsDeformation(xPolyData* mesh, vtkPoints* target, float radius, const float* axis, int steps, int depth) {
    if (!mesh || !mesh->HasPointsPolys() || !target || target->GetNumberOfPoints() == 0) return;
    const auto border = LongestBorder(mesh);
    if (!border) return;
    MatchLoops(border, target, axis);
    MeshPointsDeformation(mesh, border, target, radius, steps, depth);
}

void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, float radius, int steps,
                                   int depth) {
    // The deformation refuses rows of different lengths, so the counts are made equal first.
    PointsClosedEquallyResampled(source, target);
    MeshPointsDeformation(mesh, source, target, radius, steps, depth);
}

void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const float* reference,
                                   float radius, int steps, int depth) {
    if (!mesh || !mesh->HasPointsPolys() || !target || target->GetNumberOfPoints() == 0) return;
    // The aligned copy is a temporary that lives until this call returns, which is long enough
    // because it is used only inside it.
    if (const auto border = LongestBorder(mesh))
        MeshBoundaryPointsDeformation(mesh, border, Aligned(border, target, axis, reference), radius, steps, depth);
}

namespace {

/// How points hang on a chain: the number of edges to it, and the member that they come from.
struct rings_type {
    std::vector<int> ring, member;  ///< -1: too far
    std::vector<int> reached;       ///< ascending by ring
};

// A breadth-first search from all chain points at once. A point belongs to the member whose front
// gets to it first; on a tie the member earlier in the queue wins.
rings_type FindRings(const ml::topology::id_lists& direct, std::span<const long long> chain, int rings) {
    rings_type result{std::vector<int>(direct.size(), -1), std::vector<int>(direct.size(), -1), {}};
    for (std::size_t i = 0; i < chain.size(); ++i) {
        const int id = static_cast<int>(chain[i]);
        // A mesh point that occurs twice in the chain keeps its first member, and is queued once.
        if (result.ring[id] == 0) continue;
        result.ring[id] = 0;
        result.member[id] = static_cast<int>(i);
        result.reached.push_back(id);
    }
    // The list is both queue and result. It grows inside the loop, hence the index instead of
    // iterators, which a reallocation would invalidate.
    for (std::size_t i = 0; i < result.reached.size(); ++i) {
        const int from = result.reached[i];
        // Rings ascend along the queue, so the first point on the last ring means that all nearer
        // ones have been expanded.
        if (result.ring[from] == rings) break;
        for (const int next : direct[from])
            if (result.ring[next] < 0) {
                result.ring[next] = result.ring[from] + 1;
                result.member[next] = result.member[from];
                result.reached.push_back(next);
            }
    }
    return result;
}

/// Half way to the mean of the neighbours, weighted by the cotangents across their edges; times `share`.
ml::vec3f RelaxedByCotangents(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
                              std::span<const int> around, int at, float share) {
    struct edge {
        long long to;
        int triangles;
        float weight;
    };
    std::vector<edge> edges;
    const auto add = [&](long long to, long long across) {
        const ml::vec3f u = points[to] - points[across], v = points[at] - points[across];
        const float sine = ml::length(ml::cross(u, v)), cosine = ml::dot(u, v);
        // Half the cotangent of the angle at the point across the edge. Angles of 90 degrees or
        // more, and nearly flat ones whose sine is too small to divide by, count as 0. An angle of
        // 60 degrees gives about 0.29, so an edge between two equilateral triangles weighs about
        // 0.58.
        const float weight = cosine > 0 && sine >= 0x1p-23f * cosine ? 0.5f * cosine / sine : 0;
        for (edge& e : edges)
            if (e.to == to) {
                ++e.triangles;
                e.weight += weight;
                return;
            }
        edges.push_back({to, 1, weight});
    };
    for (const int t : around) {
        const ml::triangle_ids& ids = triangles[t];
        const int corner = ids[0] == at ? 0 : ids[1] == at ? 1 : 2;
        const long long b = ids[(corner + 1) % 3], c = ids[(corner + 2) % 3];
        add(b, c);
        add(c, b);
    }
    ml::vec3f sum;
    float weights = 0;
    for (const edge& e : edges) {
        const ml::vec3f way = points[e.to] - points[at];
        // Only edges with exactly two triangles pull. Those on a border or shared by more are left
        // out, as are edges of almost no length.
        if (e.triangles != 2 || ml::length(way) < 0x1p-23f) continue;
        sum += way * e.weight;
        weights += e.weight;
    }
    // Without enough weight there is no mean to go to, and the point stays where it is.
    return weights < 0x1p-23f ? points[at] : points[at] + sum * (0.5f * share / weights);
}

}  // namespace

void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, int rings) {
    if (!mesh || !mesh->HasPointsPolys() || !source || source->GetNumberOfPoints() < FewestPoints || !target ||
        target->GetNumberOfPoints() < FewestPoints)
        return;
    // Rows of equal length are paired as they come; only unequal ones are resampled.
    if (source->GetNumberOfPoints() != target->GetNumberOfPoints()) PointsClosedEquallyResampled(source, target);
    std::vector<long long> chain;
    PointOnMeshIds(mesh, source, chain);
    const auto direct = mesh->point_point_connectivity();
    const auto around = mesh->point_poly_connectivity();
    const rings_type near = FindRings(*direct, chain, rings);

    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto to = ml::vtk::range::points(target);
    std::vector<ml::vec3f> moves;
    for (std::size_t i = 0; i < chain.size(); ++i) moves.push_back(to[i] - points[chain[i]]);
    std::vector<ml::vec3f> relaxed(near.reached.size());
    // In step s, ring r takes 1 - r / (s + 1) of its member's move, divided by the number of
    // rings. With 4 rings, ring 1 gets 1/8 of the move in step 1 and 1/5 in step 4, while ring 4
    // moves only in step 4, by 1/20. The chain takes 1/4 each time and so covers the whole way.
    for (int step = 1; step <= rings; ++step) {
        // Each ring takes a smaller share of what its chain member moves in this step.
        for (const int id : near.reached)
            if (near.ring[id] <= step)
                points[id] +=
                    moves[near.member[id]] * ((1 - static_cast<float>(near.ring[id]) / static_cast<float>(step + 1)) /
                                              static_cast<float>(rings));
        // Results go to a separate buffer, so every thread reads the places from before this pass
        // and the order of the points doesn't matter. The chain is left alone, and the relaxing
        // reaches one ring further than the move did. In step 1 ring 1 relaxes with a share of 2/3
        // and ring 2 with 1/3.
        ml::alg::parallel_for(
            static_cast<long>(relaxed.size()),
            [&](long k) {
                const int id = near.reached[k], ring = near.ring[id];
                const float weight = static_cast<float>(ring) / static_cast<float>(step + 2);
                relaxed[k] = ring == 0 || ring > step + 1
                                 ? points[id]
                                 : RelaxedByCotangents(points, triangles, (*around)[id], id, 1 - weight);
            },
            256);
        for (std::size_t k = 0; k < relaxed.size(); ++k) points[near.reached[k]] = relaxed[k];
    }
    // The summed parts carry rounding errors, so the chain is set exactly onto the target. With no
    // rings no step has run, and the chain must not jump there by itself.
    if (rings > 0)
        for (const int id : near.reached)
            if (near.ring[id] == 0) points[id] = to[near.member[id]];
    mesh->PointsModified();
}

void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const float* reference,
                                   int rings) {
    if (!mesh || !mesh->HasPointsPolys() || !target || target->GetNumberOfPoints() < FewestPoints) return;
    if (const auto border = LongestBorder(mesh))
        MeshBoundaryPointsDeformation(mesh, border, Aligned(border, target, axis, reference), rings);
}

}  // namespace xMeshLibrary
