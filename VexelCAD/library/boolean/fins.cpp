/*
 * Finds triangles with the same three places but opposite turns, and removes them in pairs. Each
 * candidate becomes a key that ignores the starting corner, sorting brings equal keys together,
 * and the polygons are rebuilt without the dropped ids. Points stay, even if unused.
 */
#include "VexelCAD/library/boolean/fins.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::csg {
namespace {

/// A triangle by its places, whatever corner it starts with, and whether it turns the other way round.
struct face {
    std::array<std::array<float, 3>, 3> corners;
    bool turned;
    int id;

    face(std::span<const vec3f> points, const triangle_ids& t, int triangle) : turned(false), id(triangle) {
        for (int i = 0; i < 3; ++i) corners[i] = {points[t[i]].x, points[t[i]].y, points[t[i]].z};
        // Three compare-and-swap steps sort the corners, and each swap flips the turn. For A < B <
        // C, the order B, C, A takes two swaps and is not turned; A, C, B takes one and is.
        for (const auto& [a, b] : {std::pair(0, 1), {1, 2}, {0, 1}})
            if (corners[b] < corners[a]) {
                std::swap(corners[a], corners[b]);
                turned = !turned;
            }
    }
    friend bool operator<(const face& a, const face& b) {
        // Within equal corners the unturned faces come first, which the search for the first
        // turned one relies on.
        return std::tie(a.corners, a.turned, a.id) < std::tie(b.corners, b.turned, b.id);
    }
};

}  // namespace

void drop_fins(xPolyData* mesh, const std::array<int, 5>& offsets) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::vector<face> faces;
    for (const int range : {1, 3})
        for (int i = offsets[range]; i < offsets[range + 1]; ++i) faces.emplace_back(points, triangles[i], i);
    alg::parallel_sort(faces.begin(), faces.end());

    std::vector<int> drop;
    for (std::size_t i = 0, end; i < faces.size(); i = end) {
        for (end = i + 1; end < faces.size() && faces[end].corners == faces[i].corners;) ++end;
        const auto turned = std::find_if(faces.begin() + static_cast<long>(i), faces.begin() + static_cast<long>(end),
                                         [](const face& f) { return f.turned; }) -
                            faces.begin();
        // Three unturned faces and one turned give one pair, so two unturned ones remain. Without
        // a turned face the count is 0.
        const long pairs = std::min(turned - static_cast<long>(i), static_cast<long>(end) - turned);
        for (long k = 0; k < pairs; ++k) {
            drop.push_back(faces[i + k].id);
            drop.push_back(faces[turned + k].id);
        }
    }
    if (drop.empty()) return;
    // The loop below walks the triangles and this list side by side, so the ids must ascend.
    std::sort(drop.begin(), drop.end());
    std::vector<triangle_ids> kept;
    kept.reserve(triangles.size());
    for (int i = 0, next = 0; i < static_cast<int>(triangles.size()); ++i)
        if (next < static_cast<int>(drop.size()) && drop[next] == i)
            ++next;
        else
            kept.push_back(triangles[i]);
    mesh->SetPolys(vtk::memory::make_polys(kept));
}

}  // namespace ml::csg
