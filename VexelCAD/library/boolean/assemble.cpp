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
    int place_of_vertex(int vertex) const {
        const int node = m_divided.node_of(vertex);
        return node < 0 ? vertex : place_of_node(node);
    }
    void use(int place) { std::atomic_ref(m_ids[place]).store(1, std::memory_order_relaxed); }
    int operator[](int place) const { return m_ids[place]; }

    void number(assembly& out) {
        const int first = m_in.vertex_start(1), all = m_in.vertices(), count = static_cast<int>(m_ids.size());
        const buffer<int> used = m_ids;
        const int total = alg::exclusive_sum(m_ids.data(), count);
        const auto start = [&](int place) { return place < count ? m_ids[place] : total; };
        out.layout.point_offsets = {0, start(first), start(all), total};
        out.origins.resize(total);
        alg::parallel_for(count, [&](long i) {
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
    const int sides = code & 0x60;
    if ((first && sides == 0x40) || (!first && sides == 0x20)) return 0;
    const int firstWide = code & 0x100, secondWide = code & 0x80;
    if (p.runs_out && (first ? !firstWide && secondWide : firstWide != 0)) return 0;
    if (p.settled) {
        if (p.hidden) return 0;
        return Combine(code, p.behind) - Combine(code, p.ahead);
    }
    // Only in a whole result do parts that count twice, or against others, belong together.
    const auto times = [&](int count) { return code & 0x1E0 ? std::clamp(count, 0, 1) : count; };
    switch (code & op::mask) {
        case op::merge:
            return 1 - times(p.grown);
        case op::intersection:
            return times(p.shrunk);
        case op::left_difference:
            return first ? 1 - times(p.shrunk) : -times(p.shrunk);
        case op::right_difference:
            return first ? -times(p.grown) : 1 - times(p.grown);
        case op::split:
            return 1;
        default:
            return 0;
    }
}

assembly assemble(const arrangement& divided, const patches& parts, const std::vector<std::uint16_t>& codes,
                  int curves) {
    const space& in = divided.in();
    const auto& pieces = divided.pieces();
    const long firstPieces =
        std::partition_point(pieces.begin(), pieces.end(), [&](const auto& p) { return in.mesh_of(p.triangle) == 0; }) -
        pieces.begin();
    std::vector<section> sections;
    for (int mesh = 0; mesh < 2; ++mesh)
        for (const bool whole : {true, false})
            for (const std::uint16_t code : codes)
                sections.push_back(
                    whole ? section{code, in.triangle_start(mesh), mesh ? in.triangles() : in.triangle_start(1), true}
                          : section{code, mesh ? firstPieces : 0, mesh ? static_cast<long>(pieces.size()) : firstPieces,
                                    false});

    assembly out;
    point_map map(divided);
    const auto corners_of = [&](const section& s, long i) -> std::array<int, 3> {
        if (s.whole) {
            const auto [a, b, c] = in.ids(static_cast<int>(i));
            return {map.place_of_vertex(a), map.place_of_vertex(b), map.place_of_vertex(c)};
        }
        const auto& [a, b, c] = pieces[i].nodes;
        return {map.place_of_node(a), map.place_of_node(b), map.place_of_node(c)};
    };
    std::vector<buffer<int>> counts(sections.size());
    int total = 0;
    for (std::size_t k = 0; k < sections.size(); ++k) {
        const section& s = sections[k];
        counts[k].resize(s.end - s.begin + 1);
        counts[k].back() = 0;
        alg::parallel_for(s.end - s.begin, [&](long i) {
            const long id = s.begin + i;
            const int times = s.whole ? divided.is_divided(static_cast<int>(id))
                                            ? 0
                                            : copies(parts.of_triangle(static_cast<int>(id)), s.code)
                                      : copies(parts.of_region(pieces[id].region), s.code);
            counts[k][i] = std::abs(times);
            if (times != 0)
                for (const int place : corners_of(s, id)) map.use(place);
        });
        const int before = total;
        total += alg::exclusive_sum(counts[k].data(), static_cast<long>(counts[k].size()));
        for (int& offset : counts[k]) offset += before;
        out.layout.polygon_offsets[k / codes.size() + 1] = total;
    }
    map.number(out);

    const auto polys = vtk::memory::make_uninitialized_polys(total);
    const auto triangles = vtk::range::triangles(polys);
    for (std::size_t k = 0; k < sections.size(); ++k) {
        const section& s = sections[k];
        alg::parallel_for(s.end - s.begin, [&](long i) {
            const int from = counts[k][i], to = counts[k][i + 1];
            if (from == to) return;
            const long id = s.begin + i;
            const patches::patch& patch =
                s.whole ? parts.of_triangle(static_cast<int>(id)) : parts.of_region(pieces[id].region);
            auto [a, b, c] = corners_of(s, id);
            if (copies(patch, s.code) < 0) std::swap(b, c);
            for (int t = from; t < to; ++t) triangles[t] = {map[a], map[b], map[c]};
        });
    }

    out.mesh = vtkSmartPointer<vtkPolyData>::New();
    out.mesh->SetPolys(polys);
    out.mesh->SetPoints(MakePoints(divided, out.origins));
    out.closed = alg::parallel_reduce(
                     total, edge_balance(),
                     [&](long begin, long end, edge_balance sum) {
                         for (long i = begin; i < end; ++i) sum.add(triangles[i][0], triangles[i][1], triangles[i][2]);
                         return sum;
                     },
                     [](edge_balance a, const edge_balance& b) {
                         a.add(b);
                         return a;
                     })
                     .closed();

    if (curves >= 0)
        for (const arrangement::rim& r : divided.rims()) {
            if (in.mesh_of(r.triangle) != curves || !divided.is_curve(r.from, r.to)) continue;
            if (copies(parts.of_region(r.region), codes[0]) != 0)
                out.curve.emplace_back(map[map.place_of_node(r.from)], map[map.place_of_node(r.to)]);
        }
    return out;
}

}  // namespace ml::csg::exact
