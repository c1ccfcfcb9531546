/*
 * Pairs a surface piece with its flattened copy, whose triangles go by the same numbers. A place
 * is carried across by finding the closest triangle on one side, splitting the place into shares
 * of its three corners, and mixing the corners' values from the other side with these shares. On
 * prepares both sides and the distances to the border once; Find and Lift then read them.
 */
#include "VexelCAD/library/deform/FlatPatch.h"

#include <set>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/Parametrization.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"

using ml::vec3f;

namespace {

/// How much of each corner a place on a triangle has; nothing where the triangle has no area.
std::optional<std::array<float, 3>> Shares(xPolyData& mesh, int triangle, const vec3f& place) {
    const auto points = mesh.Points();
    const auto& corners = mesh.Triangles()[triangle];
    std::array<float, 3> areas;
    float all = 0;
    for (int k = 0; k < 3; ++k) {
        const vec3f &a = points[corners[(k + 1) % 3]], &b = points[corners[(k + 2) % 3]];
        // Twice the area across from corner k; the factor drops out in the division. At the centre
        // of a triangle each share is 1/3.
        all += areas[k] = length(cross(a - place, b - place));
    }
    // Also true for NaN, which `all <= 0` would let through.
    if (!(all > 0)) return {};
    for (float& area : areas) area /= all;
    return areas;
}

}  // namespace

std::shared_ptr<const FlatPatch> FlatPatch::On(xPolyDataPtr patch) {
    constexpr float Enlarged = 20, Farthest = 1000;  // by the parametrisation; more than any patch
    std::vector<xPolyDataPtr> borders;
    xMeshLibrary::BoundaryEdges(patch.get(), borders);
    if (borders.size() != 1) return nullptr;
    const auto made = std::make_shared<FlatPatch>();
    if (!xLibiglLibrary::ARAPParametrization(patch.get(), made->m_plane.get())) return nullptr;
    std::vector<std::pair<int, int>> edges;
    std::set<long long> border;
    xMeshLibrary::BoundaryEdges(patch.get(), edges);
    for (const auto& [a, b] : edges) border.insert({a, b});
    for (vec3f& p : made->m_plane->Points()) {
        // `p` refers to the plane's own point, so Lift searches in the same scale as `m_places`:
        // 40 becomes 2.
        p = {p.x / Enlarged, p.y / Enlarged, 0};
        made->m_places.push_back({p.x, p.y});
        for (int k = 0; k < 2; ++k) made->m_middle[k] += p[k] / static_cast<float>(made->m_plane->GetNumberOfPoints());
    }
    made->m_plane->PointsModified();
    // Needs `patch`, so it has to come before the move below.
    xMeshLibrary::ComputeDistanceFieldFromPoints(patch.get(), std::vector<long long>(border.begin(), border.end()),
                                                 made->m_toBorder, Farthest);
    made->m_mesh = std::move(patch);
    return made;
}

FlatPatch::Under FlatPatch::Find(const vec3f& place) const {
    Under under;
    const auto hit = m_mesh->polygon_tree()->closest(place);
    const auto shares = hit ? Shares(*m_mesh, hit.id, hit.point) : std::nullopt;
    if (!shares) return under;
    // Takes away the -1 that stands for nothing found, before the sum begins.
    under.toBorder = 0;
    for (int k = 0; k < 3; ++k) {
        const auto corner = m_mesh->Triangles()[hit.id][k];
        for (int axis = 0; axis < 2; ++axis) under.flat[axis] += (*shares)[k] * m_places[corner][axis];
        under.toBorder += (*shares)[k] * m_toBorder[corner];
    }
    return under;
}

std::optional<FlatPatch::Over> FlatPatch::Lift(const Flat& flat) const {
    constexpr float Same = 1e-3f;
    const auto hit = m_plane->polygon_tree()->closest({flat[0], flat[1], 0}, Same * Same);
    const auto shares = hit ? Shares(*m_plane, hit.id, hit.point) : std::nullopt;
    if (!shares) return {};
    const auto points = m_mesh->Points();
    // The triangle found in the plane is looked up by its number in the surface, so both must keep
    // the same triangle order.
    const auto& corners = m_mesh->Triangles()[hit.id];
    const vec3f up = cross(points[corners[1]] - points[corners[0]], points[corners[2]] - points[corners[0]]);
    // A triangle without area in space gives a zero normal.
    Over over{{}, length2(up) > 0 ? normalized(up) : vec3f(), 0};
    for (int k = 0; k < 3; ++k) {
        over.place += points[corners[k]] * (*shares)[k];
        over.toBorder += (*shares)[k] * m_toBorder[corners[k]];
    }
    return over;
}
