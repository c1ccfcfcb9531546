/*
 * Weighs the edges of a triangle mesh by the cotangents of the corners across from them. Build
 * first flags the triangles that count, then computes three corner terms for each of these in
 * parallel, and last lets each point add up the terms of the triangles around it, so an edge
 * between two triangles gets both. The public overloads differ in the filters they hand to Build.
 * AccumulateLaplacianInfo shares none of this and takes plain averages.
 */
#include "VexelCAD/library/deform/CotangentConnectivity.h"

#include "VexelCAD/library/deform/rings.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/ranges.h"

namespace xMeshLibrary {

namespace {

using Mask = const std::vector<unsigned char>*;

/// The weight that a corner gives to the edge across from it.
double CornerTerm(const ml::vec3d& corner, const ml::vec3d& a, const ml::vec3d& b) {
    constexpr double TooThin = 1e-12, Most = 1000;
    const ml::vec3d u = a - corner, v = b - corner;
    const double sine = ml::length(ml::cross(u, v));
    // Half the cotangent, as dot / |cross| / 2: sides (1,0,0) and (1,1,0) give 0.5. A right or
    // obtuse corner gives 0, which keeps weights from going negative, and so does one too thin to
    // divide by its sine.
    const double half = sine > TooThin ? 0.5 * ml::dot(u, v) / sine : 0;
    return std::isfinite(half) ? std::clamp(half, 0., Most) : 0;
}

ml::vec3d Place(const ml::vec3f& point, const double* m) {
    const ml::vec3d p(point);
    // Three rows of four are used; the last row is ignored, so there is no perspective division.
    return m ? ml::vec3d(m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3], m[4] * p.x + m[5] * p.y + m[6] * p.z + m[7],
                         m[8] * p.x + m[9] * p.y + m[10] * p.z + m[11])
             : p;
}

/// One byte a triangle: whether it counts.
std::vector<unsigned char> Choose(std::span<const ml::triangle_ids> triangles,
                                  const ml::topology::point_poly_connectivity& around, const std::vector<int>* ids,
                                  Mask mask) {
    std::vector<unsigned char> chosen = ml::topology::distinct_triangles(triangles, around);
    std::vector<unsigned char> asked(ids ? triangles.size() : 0);
    // `ids` needs a mask too: an id whose mask byte is 0 asks for no triangles.
    if (ids)
        for (const int id : *ids)
            if ((*mask)[id])
                for (const int t : around[id]) asked[t] = 1;
    if (mask)
        ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
            const auto& [a, b, c] = triangles[t];
            const bool touches = (*mask)[a] || (*mask)[b] || (*mask)[c];
            if (!touches || (ids && !asked[t])) chosen[t] = 0;
        });
    return chosen;
}

TWeightedPointConnectivity Build(xPolyData* mesh, const std::vector<int>* ids, Mask mask, const double* matrix) {
    TWeightedPointConnectivity result;
    if (!mesh || !mesh->HasPointsPolys()) return result;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const long count = static_cast<long>(points.size());
    // Choose indexes by mask and ids without checks, so both are checked before it.
    if (mask && mask->size() != points.size()) return result;
    if (ids && std::any_of(ids->begin(), ids->end(), [&](int id) { return id < 0 || id >= count; })) return result;

    const auto around = mesh->point_poly_connectivity();
    const std::vector<unsigned char> chosen = Choose(triangles, *around, ids, mask);
    // Triangles that aren't chosen get no terms here, so the gathering below has to skip them as
    // well.
    ml::buffer<std::array<double, 3>> terms(triangles.size());  // of each triangle's corners
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        if (!chosen[t]) return;
        const auto [i, j, k] = triangles[t];
        const ml::vec3d a = Place(points[i], matrix), b = Place(points[j], matrix), c = Place(points[k], matrix);
        terms[t] = {CornerTerm(a, b, c), CornerTerm(b, c, a), CornerTerm(c, a, b)};
    });

    ml::buffer<TWeightedPointNeighbor> neighbours;
    ml::alg::parallel_transform_with_offsets(
        count,
        [&](long p, std::vector<TWeightedPointNeighbor>& out) {
            // `out` may already hold the entries of other points; search and sort must stay behind
            // `begin`.
            const std::size_t begin = out.size();
            const auto add = [&](long long id, double term) {
                const auto same = std::find_if(out.begin() + begin, out.end(), [&](auto& n) { return n.Id == id; });
                if (same == out.end())
                    out.push_back({static_cast<int>(id), term});
                else
                    same->Weight += term;
            };
            for (const int t : (*around)[static_cast<int>(p)]) {
                if (!chosen[t]) continue;
                const ml::triangle_ids& corners = triangles[t];
                // An edge takes the term of the corner it doesn't touch. For p = 4 in triangle {7,
                // 4, 9}, `at` is 1: neighbour 9 gets the term of corner 7, and neighbour 7 that of
                // corner 9.
                const int at = corners[0] == p ? 0 : corners[1] == p ? 1 : 2, next = (at + 1) % 3, last = (at + 2) % 3;
                add(corners[next], terms[t][last]);
                add(corners[last], terms[t][next]);
            }
            std::sort(out.begin() + begin, out.end(), [](auto& a, auto& b) { return a.Id < b.Id; });
        },
        neighbours, result.Offsets);
    result.Neighbors.assign(neighbours.begin(), neighbours.end());
    return result;
}

}  // namespace

TWeightedPointConnectivity BuildCotangentPointConnectivity(xPolyData* mesh, const double* matrix) {
    return Build(mesh, nullptr, nullptr, matrix);
}

TWeightedPointConnectivity BuildCotangentPointConnectivity(xPolyData* mesh, const std::vector<unsigned char>& mask,
                                                           const double* matrix) {
    return Build(mesh, nullptr, &mask, matrix);
}

TWeightedPointConnectivity BuildCotangentPointConnectivity(xPolyData* mesh, const std::vector<int>& ids,
                                                           const std::vector<unsigned char>& mask,
                                                           const double* matrix) {
    return Build(mesh, &ids, &mask, matrix);
}

void AccumulateLaplacianInfo(xPolyData* mesh, vtkPoints* out) {
    if (!mesh || mesh->Points().empty()) return;
    const auto direct = mesh->point_point_connectivity();
    const auto from = mesh->Points();
    const auto to = ml::vtk::range::points(out);
    // Points are written while others are still read as neighbours, so `out` must not be the
    // mesh's own points. Extra points in `out` keep their places.
    ml::alg::parallel_for(static_cast<long>(std::min(from.size(), to.size())), [&](long i) {
        ml::vec3f sum;
        // The table may end before the last point; those beyond it count as having no neighbours
        // and are copied.
        const auto around = i < direct->size() ? (*direct)[static_cast<int>(i)] : std::span<const int>();
        for (const int j : around) sum += from[j];
        to[i] = around.empty() ? from[i] : sum / static_cast<float>(around.size());
    });
}

}  // namespace xMeshLibrary
