#include "VexelCAD/library/boolean/tidy.h"

#include <vtkPointData.h>

#include <algorithm>
#include <tuple>
#include <vector>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/sort.h"
#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::csg {
namespace {

constexpr double Tiny = 1e-4;  // mm

struct shape {
    int longest;  ///< the side, by the corner that it starts from
    int shortest;
    double length2, height2;  ///< of the shortest side, and over the longest one

    explicit shape(const std::array<vec3f, 3>& at) {
        std::array<double, 3> sides;
        for (int k = 0; k < 3; ++k) sides[k] = length2_of(vec3d(at[(k + 1) % 3]) - vec3d(at[k]));
        longest = static_cast<int>(std::max_element(sides.begin(), sides.end()) - sides.begin());
        shortest = static_cast<int>(std::min_element(sides.begin(), sides.end()) - sides.begin());
        length2 = sides[shortest];
        const vec3d a(at[0]);
        height2 = sides[longest] > 0 ? length2_of(cross(vec3d(at[1]) - a, vec3d(at[2]) - a)) / sides[longest] : 0;
    }
    bool is_sliver() const { return height2 < Tiny * Tiny; }

private:
    static double length2_of(const vec3d& v) { return dot(v, v); }
};

std::vector<int> MadeTriangles(const std::array<int, 5>& offsets) {
    std::vector<int> made;
    for (const int range : {1, 3})
        for (int i = offsets[range]; i < offsets[range + 1]; ++i) made.push_back(i);
    return made;
}

/// Merges the ends of short sides, and turns the longest side of triangles that have none.
class sliver_remover {
public:
    sliver_remover(xPolyData* mesh, std::vector<int>&& slivers)
        : m_mesh(mesh), m_edit(mesh->Points(), mesh->Triangles(), {}), m_left(std::move(slivers)) {}

    void run(std::array<int, 5>& offsets) {
        long steps = 20 * static_cast<long>(m_left.size()) + 100;  // slivers in a tangle could turn for ever
        std::vector<int> now;
        for (bool changed = true; changed;) {
            changed = false;
            now.swap(m_left);
            m_left.clear();
            for (const int triangle : now) {
                if (m_edit.is_dead(triangle)) continue;
                const shape s = look(triangle);
                if (!s.is_sliver() || --steps < 0) continue;
                if (mend(triangle, s))
                    changed = true;
                else
                    m_left.push_back(triangle);
            }
        }
        write(offsets);
    }

private:
    shape look(int triangle) const {
        const auto at = [&](int k) { return m_edit.points[m_edit.corners[3 * triangle + k]]; };
        return shape({at(0), at(1), at(2)});
    }

    bool mend(int triangle, const shape& s) {
        const int side = 3 * triangle + s.shortest;
        if (s.length2 < Tiny * Tiny) {
            const int low = std::min(m_edit.corners[side], m_edit.target(side));
            const int high = std::max(m_edit.corners[side], m_edit.target(side));
            for (const int from : {high, low}) {  // the newer point goes first
                if (!m_edit.can_collapse(side, from)) continue;
                m_edit.collapse(side, from);
                m_edit.around(from == high ? low : high, [&](int c) { m_left.push_back(c / 3); });
                return true;
            }
            return false;
        }
        const int across = 3 * triangle + s.longest, other = m_edit.twin[across];
        if (other < 0) return false;
        for (const int c : {across, other, edit_mesh::prev(across), edit_mesh::prev(other)})
            if (m_edit.is_held(m_edit.corners[c])) return false;
        if (!m_edit.can_flip(across) || !improves(across, other)) return false;
        m_edit.flip(across);
        m_left.push_back(triangle);
        m_left.push_back(other / 3);
        return true;
    }

    /// Whether turning the side leaves triangles with more height, on the same side of the surface.
    bool improves(int c, int other) const {
        const auto at = [&](int corner) { return m_edit.points[m_edit.corners[corner]]; };
        const vec3f a = at(c), b = at(other), tip = at(edit_mesh::prev(c)), far = at(edit_mesh::prev(other));
        const shape first({a, far, tip}), second({far, b, tip}), beyond({b, a, far});
        return std::min(first.height2, second.height2) > std::min(look(c / 3).height2, beyond.height2);
    }

    void write(std::array<int, 5>& offsets) {
        std::array<int, 5> kept{};
        for (int range = 0; range < 4; ++range) {
            kept[range + 1] = kept[range];
            for (int t = offsets[range]; t < offsets[range + 1]; ++t) kept[range + 1] += !m_edit.is_dead(t);
        }
        offsets = kept;
        const buffer<int> moved = m_edit.compact();
        std::vector<int> ids(m_edit.points.size());
        for (std::size_t i = 0; i < moved.size(); ++i)
            if (moved[i] >= 0) ids[moved[i]] = static_cast<int>(i);
        vtkNew<vtkPointData> data;
        vtk::array::subset(m_mesh->GetPointData(), ids, data);
        m_mesh->SetPoints(vtk::array::subset(m_mesh->GetPoints(), ids));
        m_mesh->GetPointData()->ShallowCopy(data);
        std::vector<triangle_ids> triangles(m_edit.triangle_count());
        for (std::size_t i = 0; i < triangles.size(); ++i)
            for (int k = 0; k < 3; ++k) triangles[i][k] = m_edit.corners[3 * i + k];
        m_mesh->SetPolys(vtk::memory::make_polys(triangles));
    }

    xPolyData* m_mesh;
    edit_mesh m_edit;
    std::vector<int> m_left;
};

/// Closed pieces of the made triangles alone, connected over edges, whose volume is next to nothing for their area.
void DropShards(xPolyData* mesh, std::array<int, 5>& offsets) {
    const std::vector<int> made = MadeTriangles(offsets);
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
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
            int balance = 0;
            for (const side& s : edge)
                if (label[s.piece] == label[own.piece]) balance += s.up ? 1 : -1;
            if (balance != 0) parts[label[own.piece]].open = true;
        }
    });
    std::vector<vec3d> start(count);
    for (std::size_t i = made.size(); i-- > 0;) start[label[i]] = vec3d(points[triangles[made[i]][0]]);
    for (std::size_t i = 0; i < made.size(); ++i) {
        const auto& [a, b, c] = triangles[made[i]];
        const vec3d o = start[label[i]], p = vec3d(points[a]) - o, q = vec3d(points[b]) - o, r = vec3d(points[c]) - o;
        parts[label[i]].volume += dot(p, cross(q, r)) / 6;
        parts[label[i]].area += length(cross(q - p, r - p)) / 2;
    }
    std::vector<unsigned char> drop(triangles.size());
    bool any = false;
    for (std::size_t i = 0; i < made.size(); ++i) {
        const part& p = parts[label[i]];
        if (p.open || std::abs(p.volume) > Tiny * p.area) continue;
        drop[made[i]] = 1;
        any = true;
    }
    if (!any) return;
    std::vector<triangle_ids> kept;
    std::array<int, 5> ends{};
    for (int range = 0; range < 4; ++range) {
        for (int t = offsets[range]; t < offsets[range + 1]; ++t)
            if (!drop[t]) kept.push_back(triangles[t]);
        ends[range + 1] = static_cast<int>(kept.size());
    }
    offsets = ends;
    mesh->SetPolys(vtk::memory::make_polys(kept));
}

}  // namespace

void tidy(xPolyData* mesh, std::array<int, 5>& offsets) {
    std::vector<int> slivers = MadeTriangles(offsets);
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::erase_if(slivers, [&](int i) {
        const auto& [a, b, c] = triangles[i];
        return !shape({points[a], points[b], points[c]}).is_sliver();
    });
    if (!slivers.empty()) sliver_remover(mesh, std::move(slivers)).run(offsets);
    DropShards(mesh, offsets);
}

}  // namespace ml::csg
