/*
 * Builds one output mesh from two divided meshes and the patches that each operation code keeps.
 * Sections list the elements in output order; a first pass counts the copies of each element and
 * marks the points it needs, running sums turn counts and marks into positions, and a second pass
 * writes the triangles there. Counting has to be finished before anything is written. Points go
 * through one row of places, with the vertices of both meshes first and the nodes after them, so
 * that pieces and whole triangles meet in the same points.
 */
#include "VexelCAD/library/boolean/assemble.h"

#include <vtkCellArray.h>
#include <vtkPoints.h>

#include <atomic>

#include "VexelCAD/library/boolean/codes.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::csg::exact {
namespace {

/// Numbers the points that a result uses.
class point_map {
public:
    explicit point_map(const arrangement& divided) : m_divided(divided), m_in(divided.in()) {
        m_ids.resize(m_in.vertices() + divided.nodes().size());
        alg::parallel_fill(m_ids, 0);
    }

    /// Equal corners of both meshes are one point, the first one's.
    int place_of_node(int node) const {
        const exact::node& n = m_divided.nodes()[node];
        return n.made == node::kind::corner ? static_cast<int>(n.of[0]) : m_in.vertices() + node;
    }
    // A whole triangle beside a divided one has to go through the node too, or a corner that both
    // meshes have would become two points and the surface would come apart there.
    int place_of_vertex(int vertex) const {
        const int node = m_divided.node_of(vertex);
        return node < 0 ? vertex : place_of_node(node);
    }
    // Several threads may mark the same place at once. They all store 1, so relaxed order is
    // enough.
    void use(int place) { std::atomic_ref(m_ids[place]).store(1, std::memory_order_relaxed); }
    // An output id only once number() has run. For an unused place it is the id of the next used
    // one, so ask only for marked places.
    int operator[](int place) const { return m_ids[place]; }

    // Turns marks into ids in the order of places: 1, 0, 1, 1 becomes 0, 1, 1, 2 with a total of
    // 3. To be run once, after the last use().
    void number(assembly& out) {
        const int first = m_in.vertex_start(1), all = m_in.vertices(), count = static_cast<int>(m_ids.size());
        // The sum overwrites the marks, and from the ids alone a used place cannot be told from an
        // unused one.
        const buffer<int> used = m_ids;
        const int total = alg::exclusive_sum(m_ids.data(), count);
        // Without nodes the places end at `all`, and there is no id to read there.
        const auto start = [&](int place) { return place < count ? m_ids[place] : total; };
        out.layout.point_offsets = {0, start(first), start(all), total};
        out.origins.resize(total);
        alg::parallel_for(count, [&](long i) {
            // With 8 vertices, node 2 has place 10 and gets 8 - 1 - 10 = -3, which is -1 - 2.
            if (used[i]) out.origins[m_ids[i]] = i < all ? static_cast<int>(i) : all - 1 - static_cast<int>(i);
        });
    }

private:
    const arrangement& m_divided;
    const space& m_in;
    buffer<int> m_ids;
};

template <class Point>
void WritePoints(const arrangement& divided, std::span<const int> origins, Point* out) {
    // Vertices are copied from their own mesh; only nodes are converted from the grid.
    const space& in = divided.in();
    const int second = in.vertex_start(1);
    alg::parallel_for(static_cast<long>(origins.size()), [&](long i) {
        const int id = origins[i];
        out[i] = Point(id < 0        ? in.from_grid(divided.nodes()[-1 - id].at)
                       : id < second ? in.mesh(0).points[id]
                                     : in.mesh(1).points[id - second]);
    });
}

vtkSmartPointer<vtkPoints> MakePoints(const arrangement& divided, std::span<const int> origins) {
    // One mesh in double precision makes the whole result double. The type is set before the
    // points are allocated, and the casts below have to match it, as VTK hands out an untyped
    // pointer.
    const bool twice = !divided.in().mesh(0).points.twice.empty() || !divided.in().mesh(1).points.twice.empty();
    auto points = vtkSmartPointer<vtkPoints>::New();
    points->SetDataType(twice ? VTK_DOUBLE : VTK_FLOAT);
    points->SetNumberOfPoints(static_cast<vtkIdType>(origins.size()));
    if (twice)
        WritePoints(divided, origins, static_cast<vec3d*>(points->GetVoidPointer(0)));
    else
        WritePoints(divided, origins, static_cast<vec3f*>(points->GetVoidPointer(0)));
    return points;
}

/// Triangles, or pieces, of one mesh in one of the codes.
struct section {
    std::uint16_t code;
    long begin, end;
    // Whether begin and end count triangles rather than pieces.
    bool whole;
};

/// Whether a place belongs to the result, given the bodies it lies in.
int Combine(std::uint16_t code, const std::array<bool, 2>& in) {
    switch (code & op::mask) {
        case op::merge:
            return in[0] || in[1];
        case op::intersection:
            return in[0] && in[1];
        case op::left_difference:
            return in[0] && !in[1];
        case op::right_difference:
            return in[1] && !in[0];
        default:
            return 0;
    }
}

}  // namespace

int copies(const patches::patch& p, std::uint16_t code) {
    const bool first = p.mesh == 0;
    if ((code & op::sides) == (first ? op::second_only : op::first_only)) return 0;
    const bool firstWide = code & op::first_wide, secondWide = code & op::second_wide;
    // If both meshes are wide, the first one's patch stays and the second one's goes; if neither
    // is, both stay.
    if (p.runs_out && (first ? !firstWide && secondWide : firstWide)) return 0;
    if (p.settled) {
        if (p.hidden) return 0;
        // The patch stays if the result lies only behind it, is turned if only ahead, and goes if
        // both sides agree. A left difference with behind {true, true} and ahead {true, false}
        // gives 0 - 1 = -1.
        return Combine(code, p.behind) - Combine(code, p.ahead);
    }
    // Only in a whole result do parts that count twice, or against others, belong together.
    const auto times = [&](int count) { return code & (op::sides | op::filters) ? std::clamp(count, 0, 1) : count; };
    // With grown = 2, a whole merge gives 1 - 2 = -1, a turned patch. With sides or filters set,
    // the count is clamped to 1 and the patch goes: 1 - 1 = 0.
    switch (code & op::mask) {
        case op::merge:
            return 1 - times(p.grown);
        case op::intersection:
            return times(p.shrunk);
        case op::left_difference:
            // Patches of the mesh that is taken away count negatively, because they bound what is
            // left from the other side.
            return first ? 1 - times(p.shrunk) : -times(p.shrunk);
        case op::right_difference:
            return first ? -times(p.grown) : 1 - times(p.grown);
        case op::split:
            return 1;
        default:
            return 0;
    }
}

namespace {

/// In the order of the result: the first mesh's whole triangles, its pieces, and the same of the second.
std::vector<section> Sections(const arrangement& divided, const std::vector<std::uint16_t>& codes) {
    const space& in = divided.in();
    const auto& pieces = divided.pieces();
    const long all = static_cast<long>(pieces.size());
    // This is a binary search, so the pieces have to stay sorted by mesh.
    const long first =
        std::partition_point(pieces.begin(), pieces.end(), [&](const auto& p) { return in.mesh_of(p.triangle) == 0; }) -
        pieces.begin();
    std::vector<section> sections;
    const auto add = [&](long begin, long end, bool whole) {
        // All codes of a range come before the next range, which keeps the layout at four ranges
        // however many codes there are.
        for (const std::uint16_t code : codes) sections.push_back({code, begin, end, whole});
    };
    add(0, in.triangle_start(1), true);
    add(0, first, false);
    add(in.triangle_start(1), in.triangles(), true);
    add(first, all, false);
    return sections;
}

/// Chooses triangles and pieces and writes them.
class builder {
public:
    builder(const arrangement& divided, const patches& parts, const std::vector<std::uint16_t>& codes)
        : m_divided(divided), m_parts(parts), m_map(divided), m_sections(Sections(divided, codes)) {}

    int place_of_node(int node) const { return m_map[m_map.place_of_node(node)]; }

    // Has to run before write() and place_of_node(), which read the starts and ids made here.
    void choose(assembly& out) {
        const std::size_t perRange = m_sections.size() / 4;
        m_starts.resize(m_sections.size());
        int total = 0;
        for (std::size_t k = 0; k < m_sections.size(); ++k) {
            const section& s = m_sections[k];
            buffer<int>& starts = m_starts[k];
            starts.resize(s.end - s.begin + 1);
            // The extra 0 lets the sum leave the end of the last element here: counts 1, 0, 2
            // become 0, 1, 1, 3.
            starts.back() = 0;
            alg::parallel_for(s.end - s.begin, [&](long i) {
                const int times = copies_of(s, s.begin + i);
                // Turned copies take up room like others; write() asks for the sign again.
                starts[i] = std::abs(times);
                if (times != 0)
                    for (const int place : corners_of(s, s.begin + i)) m_map.use(place);
            });
            const int before = total;
            total += alg::exclusive_sum(starts.data(), static_cast<long>(starts.size()));
            alg::parallel_for(static_cast<long>(starts.size()), [&](long i) { starts[i] += before; });
            // With two codes, sections 0 and 1 both set the first end, and the later, larger total
            // stays.
            out.layout.polygon_offsets[k / perRange + 1] = total;
        }
        m_map.number(out);
    }

    // The slots of different elements never overlap, so threads can write without locks.
    void write(std::span<triangle_ids> triangles) const {
        for (std::size_t k = 0; k < m_sections.size(); ++k) {
            const section& s = m_sections[k];
            alg::parallel_for(s.end - s.begin, [&](long i) {
                const int from = m_starts[k][i], to = m_starts[k][i + 1];
                if (from == to) return;
                auto [a, b, c] = corners_of(s, s.begin + i);
                // Swapping two corners reverses the winding, and with it the side that the
                // triangle faces.
                if (copies_of(s, s.begin + i) < 0) std::swap(b, c);
                for (int t = from; t < to; ++t) triangles[t] = {m_map[a], m_map[b], m_map[c]};
            });
        }
    }

private:
    int copies_of(const section& s, long id) const {
        if (!s.whole) return copies(m_parts.of_region(m_divided.pieces()[id].region), s.code);
        const int triangle = static_cast<int>(id);
        // The pieces of a divided triangle are counted in their own section; counting it here too
        // would cover its area twice.
        return m_divided.is_divided(triangle) ? 0 : copies(m_parts.of_triangle(triangle), s.code);
    }
    std::array<int, 3> corners_of(const section& s, long id) const {
        if (s.whole) {
            const auto [a, b, c] = m_divided.in().ids(static_cast<int>(id));
            return {m_map.place_of_vertex(a), m_map.place_of_vertex(b), m_map.place_of_vertex(c)};
        }
        const auto& [a, b, c] = m_divided.pieces()[id].nodes;
        return {m_map.place_of_node(a), m_map.place_of_node(b), m_map.place_of_node(c)};
    }

    const arrangement& m_divided;
    const patches& m_parts;
    point_map m_map;
    std::vector<section> m_sections;
    std::vector<buffer<int>> m_starts;  // for each section where the triangles of its elements begin
};

}  // namespace

assembly assemble(const arrangement& divided, const patches& parts, const std::vector<std::uint16_t>& codes,
                  int curves) {
    assembly out;
    builder from(divided, parts, codes);
    from.choose(out);
    // The cells start uninitialized. The ranges from choose() add up to exactly this number, so
    // write() fills them all.
    const auto polys = vtk::memory::make_uninitialized_polys(out.layout.polygon_offsets.back());
    from.write(vtk::range::triangles(polys));
    out.closed = balance_of(vtk::range::triangles(polys)).closed();
    out.mesh = vtkSmartPointer<vtkPolyData>::New();
    out.mesh->SetPolys(polys);
    out.mesh->SetPoints(MakePoints(divided, out.origins));
    // Only the first code decides which rims count, so there has to be one. A kept region has all
    // its pieces in the result, so the nodes of its rims have ids.
    if (curves >= 0)
        for (const arrangement::rim& r : divided.rims())
            if (divided.in().mesh_of(r.triangle) == curves && divided.is_curve(r.from, r.to) &&
                copies(parts.of_region(r.region), codes[0]) != 0)
                out.curve.emplace_back(from.place_of_node(r.from), from.place_of_node(r.to));
    return out;
}

}  // namespace ml::csg::exact
