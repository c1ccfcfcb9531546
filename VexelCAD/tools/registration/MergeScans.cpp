/*
 * Joins two scans into one surface and smooths where they meet. WeightedDistances rates how far
 * each point of `from` is from `to`, and Merge cuts `from` at a limit of these ratings, adds what
 * lies above it to the whole of `to` and reconstructs one mesh over both. Merge also notes which
 * points of the result lie on the joined scans. BesideSeam and SmoothSeam take the others as the
 * seam and leave all points farther from it than the given width in place.
 */
#include "VexelCAD/tools/registration/MergeScans.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/PoissonReconstruct.h"

using ml::vec3f;

namespace mergescans {

std::vector<float> WeightedDistances(xPolyData& from, xPolyData& to) {
    constexpr float reach = 2.5f;
    const ml::rtree::triangles tree(to.Points(), to.Triangles());
    // Sums of the normals of the triangles around each point, larger ones weighing more. They
    // aren't normalized, as only their angles and signs are used.
    std::vector<vec3f> normals(from.Points().size());
    for (const ml::triangle_ids& ids : from.Triangles()) {
        const vec3f& a = from.Points()[ids[0]];
        const vec3f normal = cross(from.Points()[ids[1]] - a, from.Points()[ids[2]] - a);
        for (const auto id : ids) normals[id] += normal;
    }
    // Points with nothing of `to` within reach keep this value and so lie above any ordinary
    // limit.
    std::vector<float> distances(normals.size(), std::numeric_limits<float>::max());
    // Each index writes only its own distance, and the tree and the normals are just read, so no
    // lock is needed.
    ml::alg::parallel_for(
        static_cast<long>(normals.size()),
        [&](long index) {
            const auto i = static_cast<std::size_t>(index);
            const vec3f& p = from.Points()[i];
            const auto found = tree.closest(p, reach * reach);
            if (!found) return;
            const ml::triangle_ids& ids = to.Triangles()[static_cast<std::size_t>(found.id)];
            const vec3f& a = to.Points()[ids[0]];
            const vec3f normal = cross(to.Points()[ids[1]] - a, to.Points()[ids[2]] - a), way = found.point - p;
            const auto angle = [](const vec3f& one, const vec3f& other) {
                const float size = length(one) * length(other);
                // A point right on the surface has no way to go, and a degenerate triangle no
                // normal; both count as angle 0 instead of a division by zero. The clamp keeps
                // rounding errors out of acos.
                return size > 0 ? std::acos(std::clamp(dot(one, other) / size, -1.f, 1.f)) : 0.f;
            };
            // From 0 for normals that agree to 3 for opposite ones; 1.5 is a right angle, and
            // beyond it the value is doubled.
            const float turned = 3 * angle(normals[i], normal) / float(M_PI);
            // The way is flipped to the normal's side, so lying before or behind the surface rates
            // the same and the angle is at most a right one.
            const float off = angle(normals[i], dot(normals[i], way) < 0 ? -way : way);
            // 0.2 mm straight along an agreeing normal stays 0.2. With opposite normals it becomes
            // 0.2 * (1 + 6) = 1.4, so the far side of a thin part hardly passes for overlap.
            distances[i] = length(way) * (1 + (turned > 1.5f ? 2 * turned : turned) + 2 * off / float(M_PI));
        },
        256);
    return distances;
}

Result<Merged> Merge(xPolyData& from, xPolyData& to, const std::vector<float>& distances, float limit, bool simplify,
                     Job& job) {
    Merged merged;
    const xPolyDataPtr rest = MakePolyData(), joined = MakePolyData();
    if (const Status cut =
            ml::cut::cut<float>(&from, distances, limit, ml::csg::classification::above, rest.get(), nullptr, false);
        !cut)
        return tl::unexpected(cut.error());
    vtkPolyData* const parts[] = {&to, rest.get()};
    // If nothing of `from` lies above the limit, `to` goes on alone.
    ml::vtk::poly::concat(std::span(parts).first(rest->HasPolys() ? 2 : 1), joined.get(), false);
    joined->ComputeNormals(false);
    const xMeshLibrary::ReconstructOptions options{.most = simplify ? 500'000. : 1e9};
    if (const Status made = xMeshLibrary::PoissonReconstruct(joined.get(), merged.Mesh.get(), options, job); !made)
        return tl::unexpected(made.error());
    // Built on the joined scans, not on the result: a new point farther than 0.05 mm from them was
    // made up by the reconstruction, for instance to bridge the gap.
    const ml::rtree::triangles tree(joined->Points(), joined->Triangles());
    constexpr float same = 0.05f;  // mm
    for (const vec3f& p : merged.Mesh->Points())
        merged.Original.push_back(static_cast<bool>(tree.closest(p, same * same)));
    return merged;
}

std::vector<unsigned char> BesideSeam(xPolyData& mesh, const std::vector<unsigned char>& original, float width) {
    std::vector<vec3f> seam;
    for (std::size_t i = 0; i < original.size(); ++i)
        if (!original[i]) seam.push_back(mesh.Points()[i]);
    // 1 holds a point in place. Without a seam or a positive width everything stays held.
    std::vector<unsigned char> held(original.size(), 1);
    if (seam.empty() || !(width > 0)) return held;
    const ml::rtree::points tree(seam);
    // With a width of 2, a point 1.5 from the seam is freed and one 3 away is held. Points of the
    // seam find themselves at distance 0 and are freed too.
    for (std::size_t i = 0; i < held.size(); ++i) held[i] = !tree.closest(mesh.Points()[i], width * width);
    return held;
}

void SmoothSeam(xPolyData& mesh, const std::vector<unsigned char>& original, float width, int strength) {
    const std::vector<unsigned char> held = BesideSeam(mesh, original, width);
    // With every point held there is nothing to smooth.
    if (std::ranges::count(held, 0) > 0)
        xMeshLibrary::SmoothMesh(&mesh, true, false, false, static_cast<unsigned>(strength), 3, held);
}

}  // namespace mergescans
