/*
 * Turns the even mesh into a graph in which grooves conduct badly, and decides which of its points
 * belong to someone from the start. Measure stores the points, their neighbours and the bend
 * towards each; Place ties the scan's points to the triangles. With that in place, Fix spreads
 * each mark over its surroundings through Mark and gives what is far from all tooth marks to the
 * gingiva.
 */
#include "VexelCAD/library/segmentation/ground.h"

#include <algorithm>

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// A groove that bends this much, in 1/mm, lets half of the field through.
constexpr float halfBend = 0.1f, faintBend = 0.03f;
/// A click's surroundings belong to its tooth as far as no groove ends them; quite near it even beyond one. Molars are
/// clicked where their fissures meet.
constexpr float clickReach = 1.65f, clickCore = 0.6f, molarReach = 2.5f, molarCore = 2;
constexpr float grooveBend = 0.2f;

}  // namespace

double ToothGround::Neighbour::Weight(bool beside) const {
    // Flat and convex surface conducts fully. A bend of 0.3 gives 1 / (1 + 9) = 0.1, but beside a
    // papilla 1 / (1 + 1000), about 0.001. The lower limits keep even the sharpest groove from
    // cutting the graph apart.
    if (bend <= 0) return 1;
    return beside ? std::max(1e-5, 1 / (1 + std::pow(bend / faintBend, 3.)))
                  : std::max(1e-3, 1 / (1 + std::pow(bend / halfBend, 2.)));
}

/// How it bends is measured on a smoothed copy.
void ToothGround::Measure(xPolyData& mesh) {
    const auto own = mesh.Points();
    points.assign(own.begin(), own.end());
    tree = ml::rtree::points(points);
    const xPolyDataPtr smooth = MakePolyData();
    xMeshLibrary::CopyMesh(&mesh, smooth.get(), false, false);
    ml::vtk::poly::simple_smooth(smooth.get(), 2);
    const auto at = smooth->Points();
    normals.assign(at.size(), {});
    areas.assign(at.size(), 0);
    for (const auto& [a, b, c] : smooth->Triangles()) {
        // Its length is twice the area, so a sixth of it is the third that each corner gets: sides
        // of 0.3 and 0.4 at a right angle give 0.12, and 0.02 per corner.
        const vec3f normal = cross(at[b] - at[a], at[c] - at[a]);
        for (const auto id : {a, b, c}) normals[id] += normal, areas[id] += length(normal) / 6;
    }
    for (vec3f& normal : normals) normal = normalized(normal);
    const auto next = mesh.point_point_connectivity();
    offsets.assign(next->offsets.begin(), next->offsets.end());
    neighbours.resize(next->ids.size());
    ml::alg::parallel_for(next->size(), [&](long i) {
        for (int k = offsets[i]; k < offsets[i + 1]; ++k) {
            const int other = next->ids[k];
            const vec3f way = at[other] - at[i];
            // Positive where the normals lean towards each other: if they differ by -0.1 along a
            // way of 0.5 mm, the bend is 0.05 / 0.25 = 0.2. It is the same from both ends, which
            // Solve relies on.
            neighbours[k] = {other, -dot(normals[other] - normals[i], way) / std::max(length2(way), 1e-8f)};
        }
    });
}

void ToothGround::Place(xPolyData& mesh, std::span<const vec3f> scanned) {
    const auto surface = mesh.polygon_tree();
    const auto triangles = mesh.Triangles();
    places.resize(scanned.size());
    ml::alg::parallel_for(
        static_cast<long>(scanned.size()),
        [&](long i) {
            const auto on = surface->closest(scanned[i]);
            const auto& [a, b, c] = triangles[std::max(on.id, 0)];
            const vec3d p(on.point), pa(points[a]), pb(points[b]), pc(points[c]), normal = cross(pb - pa, pc - pa);
            const double whole = std::max(length2(normal), 1e-30);
            // The shares of corners a and b are areas relative to the whole triangle. Clamping b
            // to what a leaves keeps all three between 0 and 1 with a sum of 1. A triangle without
            // area gives everything to c.
            const double u = std::clamp(dot(cross(pc - pb, p - pb), normal) / whole, 0., 1.);
            const double v = std::clamp(dot(cross(pa - pc, p - pc), normal) / whole, 0., 1. - u);
            places[i] = {{static_cast<int>(a), static_cast<int>(b), static_cast<int>(c)},
                         {static_cast<float>(u), static_cast<float>(v), static_cast<float>(1 - u - v)}};
        },
        256);
}

void ToothGround::Mark(const ToothMark& mark, std::vector<int>& fixed) const {
    const bool molar = mark.tooth % 10 > 5;
    const float reach = !mark.IsClick() ? mark.radius : molar ? molarReach : clickReach;
    const float core = !mark.IsClick() ? mark.radius : molar ? molarCore : clickCore;
    // A squared distance: a mark more than 2 mm off the surface fixes nothing here.
    const auto start = tree.closest(mark.place, 4);
    if (!start) return;
    std::vector<int> reached{start.id};
    const auto near = tree.within(points[start.id], reach);  // ascending
    std::vector<unsigned char> seen(near.size());
    const auto visit = [&](int id) {
        const auto at = std::lower_bound(near.begin(), near.end(), id);
        return at != near.end() && *at == id && !std::exchange(seen[at - near.begin()], 1);
    };
    visit(start.id);
    for (std::size_t i = 0; i < reached.size(); ++i) {
        fixed[reached[i]] = mark.tooth;
        // `visit` comes last because it marks the point as seen. One that is refused across a
        // groove can thus still be reached from another side. For a painted mark core equals
        // reach, so grooves don't stop it.
        for (const Neighbour& next : Around(reached[i]))
            if ((next.bend < grooveBend || distance(points[next.id], points[start.id]) < core) && visit(next.id))
                reached.push_back(next.id);
    }
}

/// To whom a point belongs from the start; -1 for most.
std::vector<int> ToothGround::Fix(std::span<const ToothMark> marks) const {
    std::vector<int> fixed(points.size(), -1);
    std::vector<vec3f> teeth;
    for (const ToothMark& mark : marks) {
        Mark(mark, fixed);
        if (mark.tooth) teeth.push_back(mark.place);
    }
    const ml::rtree::points marked(teeth);
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        // Runs after all marks, so it fills only what they left open.
        if (fixed[i] < 0 && !marked.closest(points[i], crownReach * crownReach)) fixed[i] = 0;
    });
    return fixed;
}
