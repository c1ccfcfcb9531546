/*
 * Cuts a mesh along the points and edges of another mesh that lie on its surface, so that both
 * share exact coordinates there. FindLying picks the other mesh's triangles that lie close enough.
 * The imprinter gives each of their points a mark, a place at a corner, on an edge or in a face,
 * then finds which of their edges join two marks within one triangle. Finally it splits each
 * triangle by its marks and lines, and mixes point data for the new points. Both inputs are only
 * read; the result is a new mesh.
 */
#include "VexelCAD/library/boolean/imprint.h"

#include <vtkPointData.h>

#include <algorithm>
#include <atomic>

#include "VexelCAD/library/boolean/slivers.h"
#include "VexelCAD/library/cut/mix_rows.h"
#include "VexelCAD/library/cut/split_triangle.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/per_thread.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"
#include "VexelCAD/library/ml/weld.h"

namespace ml::csg {
namespace {

// The largest distance at which a point still counts as lying on the surface. Distances are mostly
// compared squared, hence Near * Near.
constexpr float Near = Tiny;

/// The triangles of a mesh over points that no other point shares its place with.
struct welded {
    // A view of the mesh's own points, so the mesh must outlive this. Points are not removed; only
    // the triangles' ids change.
    std::span<const vec3f> points;
    buffer<triangle_ids> triangles;

    explicit welded(xPolyData* mesh) : points(mesh->Points()) {
        const buffer<int> same = equal_points(points);
        const auto given = mesh->Triangles();
        triangles.resize(given.size());
        alg::parallel_for(static_cast<long>(given.size()), [&](long i) {
            // Triangles keep their count and order, so an index into the mesh's triangles, such as
            // one from its tree, is valid here too.
            for (int k = 0; k < 3; ++k) triangles[i][k] = same[given[i][k]];
        });
    }
};

/// Triangles that lie on the surface of a tree, or none when all of these have their corners in the surface's own.
buffer<int> FindLying(xPolyData* mesh, const rtree::triangles& surface) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    box3f reach = surface.bounds();
    reach.grow(Near);
    enum : unsigned char { away, loose, fixed };
    buffer<unsigned char> state(points.size());
    alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            state[i] = away;
            box3f at;
            at.add(points[i]);
            // A cheap test against the grown bounds spares the tree search for points that are far
            // away.
            if (!reach.overlaps(at)) return;
            const auto found = surface.closest(points[i], Near * Near);
            // Only a distance of exactly 0 is fixed; a loose point is near enough to belong but
            // does not match yet.
            if (found) state[i] = found.distance2 > 0 ? loose : fixed;
        },
        256);
    // Several threads may set this. Relaxed order is enough, as it is read only after the loop has
    // ended.
    std::atomic<bool> any = false;
    auto lying = alg::parallel_transform_if<int>(
        static_cast<long>(triangles.size()),
        [&](long i) {
            const auto& [a, b, c] = triangles[i];
            if (state[a] == away || state[b] == away || state[c] == away) return false;
            // The corners alone are not enough: a flat triangle can have all three on the rim of a
            // dent and still span it. The centre then lies off the surface.
            if (!surface.closest((points[a] + points[b] + points[c]) * (1 / 3.f), Near * Near)) return false;
            if (state[a] == loose || state[b] == loose || state[c] == loose) any.store(true, std::memory_order_relaxed);
            return true;
        },
        [](long i) { return static_cast<int>(i); });
    // With no loose corner the list is emptied, and imprint makes no new mesh.
    if (!any) lying.clear();
    return lying;
}

/// Where a point of the other mesh belongs.
struct mark {
    // The order of the kinds matters: find compares them, and a lower one takes precedence.
    enum class kind : unsigned char { nowhere, corner, edge, face };
    kind where = kind::nowhere;
    int id = -1;          ///< the point of the other mesh
    int a = -1, b = -1;   ///< the corner; or the edge's ends, the lower one first
    int triangle = -1;    ///< of a point in a face
    double t = 0;         ///< along the edge
    triangle_place at{};  ///< in the face
    double distance2 = 0;
};

// The constructor lists the other mesh's points and edges and locates the points; run then sorts
// the marks, finds the lines and builds the mesh. Each step reads what the ones before it left.
// Mark i belongs to point m_ids[i] throughout, and other lists refer to marks by that index.
class imprinter {
public:
    imprinter(xPolyData* mesh, xPolyData* other, const buffer<int>& lying)
        : m_mesh(mesh), m_in(mesh), m_other(other), m_tree(mesh->polygon_tree()) {
        list_edges(lying);
        locate();
    }

    // Call it once: sort_marks appends to its lists and does not clear them.
    xPolyDataPtr run() {
        sort_marks();
        find_lines();
        return build();
    }

private:
    struct line {
        int triangle;
        std::array<int, 2> marks;
        friend auto operator<=>(const line&, const line&) = default;
    };

    vec3d corner(int triangle, int k) const { return vec3d(m_in.points[m_in.triangles[triangle][k]]); }
    // The point must be in m_ids; for another one the search would return a neighbour's position.
    int mark_of(int point) const {
        return static_cast<int>(std::lower_bound(m_ids.begin(), m_ids.end(), point) - m_ids.begin());
    }

    void list_edges(const buffer<int>& lying) {
        for (const int t : lying)
            for (int k = 0; k < 3; ++k) {
                const int a = static_cast<int>(m_other.triangles[t][k]),
                          b = static_cast<int>(m_other.triangles[t][(k + 1) % 3]);
                m_ids.push_back(a);
                // With the lower end first, an edge shared by two triangles becomes two equal
                // entries, of which each_once keeps one. An edge whose ends were welded together
                // is left out.
                if (a != b) m_edges.push_back({std::min(a, b), std::max(a, b)});
            }
        const auto each_once = [](auto& list) {
            alg::parallel_sort(list.begin(), list.end());
            list.erase(std::unique(list.begin(), list.end()), list.end());
        };
        // This must come before locate, since the marks take their indices from the sorted ids.
        each_once(m_ids);
        each_once(m_edges);
    }

    /// The nearest corner, unless it is taken, or else the nearest edge, or else the nearest face.
    mark find(int id, bool corners) const {
        const vec3f p = m_other.points[id];
        mark best;
        best.id = id;
        const auto better = [&](mark::kind where, double distance2) {
            // Within reach, the kind counts before the distance: a corner at 0.9 Near wins over a
            // face at distance 0. Otherwise a new point would stand right beside the corner and
            // leave very thin triangles. Distance decides only between places of one kind.
            if (distance2 > Near * Near || (best.where != mark::kind::nowhere && best.where < where)) return false;
            return best.where != where || distance2 < best.distance2;
        };
        for (const int t : m_tree->within(p, Near)) {
            const vec3d q(p);
            for (int k = 0; k < 3; ++k) {
                const auto v = m_in.triangles[t];
                const vec3d a = corner(t, k), way = corner(t, (k + 1) % 3) - a;
                const double toCorner = length2(q - a);
                if (corners && better(mark::kind::corner, toCorner)) {
                    best.where = mark::kind::corner;
                    best.a = static_cast<int>(v[k]);
                    best.distance2 = toCorner;
                }
                // This is the place along the edge, from 0 at corner k to 1 at the next. An edge
                // without length gets 0 and is passed over below.
                const double t01 = length2(way) > 0 ? dot(q - a, way) / length2(way) : 0;
                const double toEdge = length2(a + way * t01 - q);
                if (t01 <= 0 || t01 >= 1 || !better(mark::kind::edge, toEdge)) continue;
                // The place is stored as seen from the lower id, so both triangles at the edge
                // mean the same point. If the edge runs from id 7 to id 4 and t01 is 0.25, then a
                // = 4, b = 7 and t is 0.75.
                const bool ahead = v[k] < v[(k + 1) % 3];
                best.where = mark::kind::edge;
                best.a = static_cast<int>(std::min(v[k], v[(k + 1) % 3]));
                best.b = static_cast<int>(std::max(v[k], v[(k + 1) % 3]));
                best.t = on_edge(0, ahead ? t01 : 1 - t01).u;
                best.distance2 = toEdge;
            }
            const vec3d a = corner(t, 0), ab = corner(t, 1) - a, ac = corner(t, 2) - a, normal = cross(ab, ac);
            const double size = length2(normal);
            if (size == 0) continue;
            const double u = dot(cross(q - a, ac), normal) / size, v = dot(cross(ab, q - a), normal) / size;
            const double off = dot(q - a, normal);
            // Only places strictly inside count as in the face. `off` is the distance times the
            // normal's length: a point 0.5 above a triangle with normal (0,0,4) gives off = 2, and
            // 2 * 2 / 16 = 0.25 is the squared distance.
            if (u <= 0 || v <= 0 || u + v >= 1 || !better(mark::kind::face, off * off / size)) continue;
            best.where = mark::kind::face;
            best.triangle = t;
            best.at = {u, v};
            best.distance2 = off * off / size;
        }
        return best;
    }

    void locate() {
        m_marks.resize(m_ids.size());
        // Each pass writes only its own mark, and find reads nothing that changes here.
        alg::parallel_for(
            static_cast<long>(m_ids.size()), [&](long i) { m_marks[i] = find(m_ids[i], true); }, 64);
        // A corner goes to the nearest of its points; the others find a place beside it.
        std::vector<std::tuple<int, double, int>> taken;
        for (int i = 0; i < static_cast<int>(m_marks.size()); ++i)
            if (m_marks[i].where == mark::kind::corner) taken.emplace_back(m_marks[i].a, m_marks[i].distance2, i);
        // This sorts by corner, then distance, then index, so the first entry for each corner is
        // the one that keeps it, with the same outcome on every run.
        std::sort(taken.begin(), taken.end());
        for (std::size_t i = 1; i < taken.size(); ++i)
            if (std::get<0>(taken[i]) == std::get<0>(taken[i - 1])) {
                mark& m = m_marks[std::get<2>(taken[i])];
                // If two points lie 0.2 and 0.5 Near from corner 9, the second is searched again
                // without corners. It may end on an edge, in a face or nowhere.
                m = find(m.id, false);
            }
    }

    void sort_marks() {
        for (int i = 0; i < static_cast<int>(m_marks.size()); ++i) {
            if (m_marks[i].where == mark::kind::edge) m_onEdges.push_back(i);
            if (m_marks[i].where == mark::kind::face) m_inFaces.push_back(i);
        }
        const auto key = [&](int i) { return std::tuple(m_marks[i].a, m_marks[i].b, m_marks[i].t); };
        std::sort(m_onEdges.begin(), m_onEdges.end(), [&](int i, int k) { return key(i) < key(k); });
        // Two marks at the same place on an edge would give two points there and a piece without
        // area. The dropped mark gets no new point, and divide leaves out the lines that end at
        // it.
        const auto same =
            std::unique(m_onEdges.begin(), m_onEdges.end(), [&](int i, int k) { return key(i) == key(k); });
        m_onEdges.erase(same, m_onEdges.end());
        std::sort(m_inFaces.begin(), m_inFaces.end(),
                  [&](int i, int k) { return m_marks[i].triangle < m_marks[k].triangle; });
    }

    // Tells whether a mark lies on a triangle: a corner mark on all around that corner, an edge
    // mark on those that share the edge, a face mark on one alone.
    bool touches(const mark& m, int triangle) const {
        const auto& v = m_in.triangles[triangle];
        const auto has = [&](int id) { return v[0] == id || v[1] == id || v[2] == id; };
        switch (m.where) {
            case mark::kind::corner:
                return has(m.a);
            case mark::kind::edge:
                return has(m.a) && has(m.b);
            case mark::kind::face:
                return m.triangle == triangle;
            default:
                return false;
        }
    }

    /// The edges of the other mesh that run through a triangle from one of its marks to another.
    void find_lines() {
        m_lines = alg::parallel_collect<line>(
            static_cast<long>(m_edges.size()),
            [&](long i, std::vector<line>& out) {
                const auto [a, b] = m_edges[i];
                const std::array marks{mark_of(a), mark_of(b)};
                const mark &from = m_marks[marks[0]], &to = m_marks[marks[1]];
                // Two corners of one triangle are already joined by its edge, so there is nothing
                // to cut.
                if (from.where == mark::kind::corner && to.where == mark::kind::corner) return;
                // Both ends lie within Near of any triangle they touch, and so does the middle
                // between them. Searching there with twice that distance finds such triangles
                // despite rounding.
                for (const int t : m_tree->within((m_other.points[a] + m_other.points[b]) * .5f, 2 * Near))
                    if (touches(from, t) && touches(to, t)) out.push_back({t, marks});
            },
            64);
        // Lines compare by triangle first, which the binary search in divide needs.
        alg::parallel_sort(m_lines.begin(), m_lines.end());
    }

    /// Appends the marks on the edge from corner `k` of a triangle.
    void add_edge(int triangle, int k, std::vector<int>& marks, std::vector<triangle_place>& places) const {
        const auto& v = m_in.triangles[triangle];
        const int from = static_cast<int>(v[k]), to = static_cast<int>(v[(k + 1) % 3]);
        const std::pair edge(std::min(from, to), std::max(from, to));
        const auto ends = [&](int i) { return std::pair(m_marks[i].a, m_marks[i].b); };
        // m_onEdges is sorted by the edge's ends, so the marks of this edge stand together, from
        // the first that is not less.
        for (auto i = std::partition_point(m_onEdges.begin(), m_onEdges.end(), [&](int m) { return ends(m) < edge; });
             i != m_onEdges.end() && ends(*i) == edge; ++i) {
            marks.push_back(*i);
            // If the triangle runs along the edge from the higher id, the place is turned back: a
            // stored 0.75 becomes 0.25.
            places.push_back(on_edge(k, from < to ? m_marks[*i].t : 1 - m_marks[*i].t));
        }
    }

    // Working memory of one thread, reused from triangle to triangle. marks[i] and places[i]
    // describe the same point and must grow together.
    struct scratch {
        triangle_splitter split;
        std::vector<int> marks;
        std::vector<triangle_place> places;
        std::vector<std::array<int, 2>> lines;
    };

    void divide(int triangle, scratch& use, std::vector<triangle_ids>& out) const {
        const auto& v = m_in.triangles[triangle];
        use.marks.clear();
        use.places.clear();
        // The flags save a search for most edges without marks. Two flagged ends do not prove that
        // this edge has marks; add_edge then finds none.
        for (int k = 0; k < 3; ++k)
            if (m_edged[v[k]] && m_edged[v[(k + 1) % 3]]) add_edge(triangle, k, use.marks, use.places);
        for (auto i = std::partition_point(m_inFaces.begin(), m_inFaces.end(),
                                           [&](int m) { return m_marks[m].triangle < triangle; });
             i != m_inFaces.end() && m_marks[*i].triangle == triangle; ++i) {
            use.marks.push_back(*i);
            use.places.push_back(m_marks[*i].at);
        }
        // A triangle with marks only at its corners also ends here: its ids stay, though build may
        // have moved the corners.
        if (use.marks.empty()) {
            out.push_back(v);
            return;
        }
        // Gives a mark's number for the splitter: 0 to 2 for the triangle's corners, then 3 and up
        // in the order of use.marks. The result is -1 for a mark that was dropped as a duplicate.
        const auto local = [&](int m) {
            if (m_marks[m].where == mark::kind::corner)
                return static_cast<int>(std::find(v.begin(), v.end(), m_marks[m].a) - v.begin());
            const auto at = std::find(use.marks.begin(), use.marks.end(), m);
            return at == use.marks.end() ? -1 : 3 + static_cast<int>(at - use.marks.begin());
        };
        use.lines.clear();
        for (auto l = std::partition_point(m_lines.begin(), m_lines.end(),
                                           [&](const line& x) { return x.triangle < triangle; });
             l != m_lines.end() && l->triangle == triangle; ++l) {
            const std::array ends{local(l->marks[0]), local(l->marks[1])};
            if (ends[0] >= 0 && ends[1] >= 0) use.lines.push_back(ends);
        }
        // If the lines cannot be put in, the points still must be: the neighbour across an edge
        // uses the same ones, and leaving them out here would open a gap.
        if (use.split.run(use.places, use.lines) != triangle_splitter::outcome::ok) use.split.run(use.places, {});
        for (const auto& piece : use.split.triangles()) {
            triangle_ids ids;
            // Back from the splitter's numbers to points of the result: 1 is the triangle's second
            // corner, 4 is the new point of use.marks[1].
            for (int k = 0; k < 3; ++k) ids[k] = piece[k] < 3 ? v[piece[k]] : m_new[use.marks[piece[k] - 3]];
            out.push_back(ids);
        }
    }

    // Puts the points in the order old, on edges, in faces. `fresh` must follow the same order,
    // since its entry i describes point given + i. m_new and m_edged have to be complete before
    // divide runs.
    xPolyDataPtr build() {
        const int given = static_cast<int>(m_in.points.size());
        std::vector<vec3f> points(m_in.points.begin(), m_in.points.end());
        std::vector<mixed_point> fresh;
        m_new.assign(m_marks.size(), -1);
        m_edged.assign(given, 0);
        for (const int i : m_onEdges) {
            const mark& m = m_marks[i];
            m_edged[m.a] = m_edged[m.b] = 1;
            // The new point lies between two points only, so the third one repeats a and has
            // weight 0.
            fresh.push_back({m.a, m.b, m.a, m.t, 0});
            m_new[i] = static_cast<int>(points.size());
            // The other mesh's exact coordinates are taken, not the nearest place on this surface,
            // so that the two meshes match without a gap.
            points.push_back(m_other.points[m.id]);
        }
        for (const int i : m_inFaces) {
            const mark& m = m_marks[i];
            const auto& [a, b, c] = m_in.triangles[m.triangle];
            fresh.push_back({static_cast<int>(a), static_cast<int>(b), static_cast<int>(c), m.at.u, m.at.v});
            m_new[i] = static_cast<int>(points.size());
            points.push_back(m_other.points[m.id]);
        }
        // A corner mark adds no point; the corner itself moves onto the other mesh's point, by
        // Near at most. Each corner has one such mark at most, as locate saw to.
        for (const mark& m : m_marks)
            if (m.where == mark::kind::corner) points[m.a] = m_other.points[m.id];

        thread::per_thread<scratch> own;
        // The threads share the sorted lists, which divide only reads, and write to their own
        // scratch and output.
        const auto triangles = alg::parallel_collect<triangle_ids>(
            static_cast<long>(m_in.triangles.size()),
            [&](long i, std::vector<triangle_ids>& out) { divide(static_cast<int>(i), own.local(), out); });

        xPolyDataPtr result = MakePolyData();
        vtkNew<vtkPoints> coordinates;
        coordinates->SetNumberOfPoints(static_cast<vtkIdType>(points.size()));
        std::copy(points.begin(), points.end(), vtk::range::points(coordinates).begin());
        result->SetPoints(coordinates);
        result->SetPolys(vtk::memory::make_polys(triangles));
        // Old points keep their own rows, including those that welding left without a triangle, so
        // indices need no change.
        std::vector<int> kept(given);
        for (int i = 0; i < given; ++i) kept[i] = i;
        vtk::array::mix_rows(m_mesh->GetPointData(), kept, fresh, result->GetPointData());
        return result;
    }

    // Needed for the point data, which the welded copy does not hold.
    xPolyData* m_mesh;
    welded m_in, m_other;
    std::shared_ptr<const rtree::triangles> m_tree;
    std::vector<int> m_ids;                   // the other mesh's points that lie here, ascending
    std::vector<std::array<int, 2>> m_edges;  // between them
    std::vector<mark> m_marks;                // of each of these points
    std::vector<int> m_onEdges, m_inFaces;    // marks, by place
    buffer<line> m_lines;                     // by triangle
    std::vector<int> m_new;                   // the new point of each mark
    std::vector<unsigned char> m_edged;       // points at edges with marks
};

}  // namespace

// Returns an empty pointer when there is nothing to imprint, so the caller has to test for it and
// go on with the mesh it has.
xPolyDataPtr imprint(xPolyData* mesh, xPolyData* other) {
    const auto lying = FindLying(other, *mesh->polygon_tree());
    return lying.empty() ? xPolyDataPtr() : imprinter(mesh, other, lying).run();
}

}  // namespace ml::csg
