/*
 * Cleans up the triangles that a boolean made and leaves the others out of the search. A single
 * draft goes through three passes, for slivers, shards and fins, which mark triangles as dead
 * instead of erasing them, so that ids stay valid throughout. Only at the end are the living ones
 * written back to the mesh, and only if something changed.
 */
#include "VexelCAD/library/boolean/tidy.h"

#include <tuple>

#include "VexelCAD/library/boolean/slivers.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::csg {
namespace {

/// Closed pieces of the made triangles alone, connected over edges, whose volume is next to nothing for their area.
void DropShards(draft& result) {
    const std::vector<int>& made = result.made;
    const auto triangles = result.triangles;
    const auto points = result.points;
    // One triangle's use of an edge. `piece` is a position in `made`, not a triangle id; `up`
    // tells whether the triangle runs from the lower point id to the higher.
    struct side {
        long long low, high;
        int piece;
        bool up;
    };
    std::vector<side> sides;
    sides.reserve(3 * made.size());
    for (int i = 0; i < static_cast<int>(made.size()); ++i)
        for (int k = 0; k < 3; ++k) {
            const auto a = triangles[made[i]][k], b = triangles[made[i]][(k + 1) % 3];
            sides.push_back({std::min(a, b), std::max(a, b), i, a < b});
        }
    // Brings all uses of an edge next to each other, which is what `each_edge` relies on to find
    // them as one run.
    alg::parallel_sort(sides.begin(), sides.end(), [](const side& a, const side& b) {
        return std::tie(a.low, a.high, a.piece) < std::tie(b.low, b.high, b.piece);
    });
    graph::detail::disjoint_sets sets(static_cast<int>(made.size()));
    const auto each_edge = [&](auto&& use) {
        for (std::size_t i = 0, end; i < sides.size(); i = end) {
            for (end = i + 1; end < sides.size() && sides[end].low == sides[i].low && sides[end].high == sides[i].high;)
                ++end;
            use(std::span(sides).subspan(i, end - i));
        }
    };
    each_edge([&](std::span<const side> edge) {
        // Only an edge with exactly two made triangles joins them. With one, the neighbour isn't a
        // made triangle; with four, two bodies may merely touch there and have to be judged apart.
        if (edge.size() == 2) sets.unite(edge[0].piece, edge[1].piece);
    });
    std::vector<int> label(made.size());
    const int count = graph::detail::number_components(sets, label.data());
    struct part {
        double volume = 0, area = 0;
        bool open = false;
    };
    std::vector<part> parts(count);
    each_edge([&](std::span<const side> edge) {
        for (const side& own : edge) {
            // A piece is closed when it uses every edge as often one way as the other. Two bodies
            // that touch along an edge have +1 and -1 each, so both count as closed; a lone
            // triangle at the edge leaves 1 and opens its piece.
            int balance = 0;
            for (const side& s : edge)
                if (label[s.piece] == label[own.piece]) balance += s.up ? 1 : -1;
            if (balance != 0) parts[label[own.piece]].open = true;
        }
    });
    std::vector<vec3d> start(count);
    // Running backwards lets the first triangle of each piece have the last word. Measuring from a
    // corner of the piece itself keeps the numbers small, so that less of a tiny volume is lost to
    // rounding.
    for (std::size_t i = made.size(); i-- > 0;) start[label[i]] = vec3d(points[triangles[made[i]][0]]);
    for (std::size_t i = 0; i < made.size(); ++i) {
        const auto& [a, b, c] = triangles[made[i]];
        const vec3d o = start[label[i]], p = vec3d(points[a]) - o, q = vec3d(points[b]) - o, r = vec3d(points[c]) - o;
        // Signed volumes of the tetrahedra between the start and each triangle. Their sum is the
        // enclosed volume only if the piece is closed, which is why open ones are passed over
        // below.
        parts[label[i]].volume += dot(p, cross(q, r)) / 6;
        parts[label[i]].area += length(cross(q - p, r - p)) / 2;
    }
    for (std::size_t i = 0; i < made.size(); ++i) {
        const part& p = parts[label[i]];
        // Volume over area is a length: a wide plate of thickness t has about t / 2, so it goes
        // when t is at most twice `Tiny`. Labels go by position in `made`, so that list must keep
        // its order until this loop is done.
        if (!p.open && std::abs(p.volume) <= Tiny * p.area) result.drop(made[i]);
    }
    result.forget_dead();
}

/// A triangle by its places, whatever corner it starts with, and whether it turns the other way round.
struct face {
    // Coordinates instead of point ids, so that triangles also match over separate points at the
    // same place.
    std::array<std::array<float, 3>, 3> corners;
    bool turned = false;
    int id;

    face(std::span<const vec3f> points, const triangle_ids& t, int triangle) : id(triangle) {
        for (int i = 0; i < 3; ++i) corners[i] = {points[t[i]].x, points[t[i]].y, points[t[i]].z};
        // Three compared swaps sort three corners, and each swap reverses the turn. The order b,
        // c, a takes two swaps and counts as not turned; a, c, b takes one and does.
        for (const auto& [a, b] : {std::pair(0, 1), {1, 2}, {0, 1}})
            if (corners[b] < corners[a]) {
                std::swap(corners[a], corners[b]);
                turned = !turned;
            }
    }
    friend bool operator<(const face& a, const face& b) {
        return std::tie(a.corners, a.turned, a.id) < std::tie(b.corners, b.turned, b.id);
    }
};

/// Pairs of triangles that lie back to back.
void DropFins(draft& result) {
    std::vector<face> faces;
    faces.reserve(result.made.size());
    for (const int t : result.made) faces.emplace_back(result.points, result.triangles[t], t);
    alg::parallel_sort(faces.begin(), faces.end());
    for (std::size_t i = 0, end; i < faces.size(); i = end) {
        for (end = i + 1; end < faces.size() && faces[end].corners == faces[i].corners;) ++end;
        // Within equal corners the unturned faces sort first, so this is where the turned ones
        // begin, or `end` if there are none.
        const std::size_t turned =
            std::find_if(faces.begin() + static_cast<long>(i), faces.begin() + static_cast<long>(end),
                         [](const face& f) { return f.turned; }) -
            faces.begin();
        // Drops as many of one side as of the other. Of two faces one way and one the other, a
        // single pair goes and one face stays, so the balance at the edges is kept.
        for (std::size_t k = 0; k < std::min(turned - i, end - turned); ++k) {
            result.drop(faces[i + k].id);
            result.drop(faces[turned + k].id);
        }
    }
}

}  // namespace

void tidy(xPolyData* mesh, const std::array<int, 5>& offsets, int firstNew) {
    draft result{mesh->Points(), mesh->Triangles(), {}, firstNew, std::vector<unsigned char>(mesh->GetNumberOfPolys())};
    if (result.points.empty()) return;
    // Ranges 1 and 3 hold what the boolean made. With offsets 0, 100, 120, 200, 210 these are
    // triangles 100 to 119 and 200 to 209.
    for (const int range : {1, 3})
        for (int i = offsets[range]; i < offsets[range + 1]; ++i) result.made.push_back(i);
    remove_slivers(result);
    DropShards(result);
    DropFins(result);
    if (!result.changed) return;
    const auto kept = alg::parallel_transform_if<triangle_ids>(
        static_cast<long>(result.triangles.size()), [&](long i) { return !result.dead[i]; },
        [&](long i) { return result.triangles[i]; });
    mesh->SetPolys(vtk::memory::make_polys(kept));
}

}  // namespace ml::csg
