#include "VexelCAD/library/cut/scalar_cutter.h"

#include <vtkCellData.h>
#include <vtkPointData.h>
#include <vtkPolyData.h>

#include <atomic>
#include <cmath>

#include "VexelCAD/library/cut/crossing.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::vtk::poly {
namespace {

using csg::classification;
using csg::crossing;
using csg::mix;
using csg::mixed_point;

/// Two edges of one triangle that meet in its corner `apex`, the only one on its side.
struct crossed_triangle {
    int polygon, apex;
    classification side;  ///< of the apex
    crossing first, second;
};

bool Less(const mixed_point& x, const mixed_point& y) {
    return x.a != y.a ? x.a < y.a : x.b < y.b;
}

}  // namespace

template <class T>
Status scalar_cutter::build(vtkPolyData* mesh, std::span<const T> scalars, double level) {
    m_mesh = mesh;
    m_pieces.clear();
    m_fresh.clear();
    const auto points = range::points(mesh);
    const auto triangles = range::triangles(mesh);
    m_sides.resize(triangles.size());
    if (scalars.size() < points.size()) return Fail(Failure::Kind::BadInput, "The mesh has points without a value.");

    std::atomic<bool> undefined = false;
    const auto crossed = alg::parallel_collect<crossed_triangle>(
        static_cast<long>(triangles.size()), [&](long i, std::vector<crossed_triangle>& out) {
            const triangle_ids& ids = triangles[i];
            bool above[3];
            for (int k = 0; k < 3; ++k) {
                above[k] = scalars[ids[k]] > level;
                if (!std::isfinite(scalars[ids[k]])) undefined = true;
            }
            const auto side = [&](int k) { return above[k] ? classification::above : classification::below; };
            m_sides[i] = side(0);
            if (above[0] == above[1] && above[1] == above[2]) return;
            const int apex = above[1] == above[2] ? 0 : above[0] == above[2] ? 1 : 2;
            const auto edge = [&](int other) {
                return csg::cross(points, scalars, level, static_cast<int>(ids[apex]),
                                  static_cast<int>(ids[(apex + other) % 3]));
            };
            m_sides[i] = classification::none;
            out.push_back({static_cast<int>(i), apex, side(apex), edge(1), edge(2)});
        });
    if (undefined) return Fail(Failure::Kind::BadInput, "A value of the mesh to cut is undefined.");

    for (const crossed_triangle& c : crossed)
        for (const crossing& x : {c.first, c.second})
            if (!x.at_point()) m_fresh.push_back(x.point());
    alg::parallel_sort(m_fresh.begin(), m_fresh.end(), Less);
    const auto same = [](const mixed_point& x, const mixed_point& y) { return x.a == y.a && x.b == y.b; };
    m_fresh.erase(std::unique(m_fresh.begin(), m_fresh.end(), same), m_fresh.end());

    const long long old = static_cast<long long>(points.size());
    const auto coordinates = [&](long long id) {
        return id < old ? vec3d(points[id]) : mix(points, m_fresh[id - old]);
    };
    const auto split = [&](long i, std::vector<piece>& out) {
        const crossed_triangle& c = crossed[i];
        const triangle_ids& ids = triangles[c.polygon];
        const long long apex = ids[c.apex], next = ids[(c.apex + 1) % 3], last = ids[(c.apex + 2) % 3];
        const auto id_of = [&](const crossing& x) -> long long {
            if (x.at_point()) return x.low;
            const auto found = std::lower_bound(m_fresh.begin(), m_fresh.end(), x.point(), Less);
            return old + (found - m_fresh.begin());
        };
        const long long p = id_of(c.first), q = id_of(c.second);
        const classification far = csg::other(c.side);
        const auto add = [&](long long x, long long y, long long z, classification side) {
            if (x != y && y != z && z != x) out.push_back({{x, y, z}, c.polygon, side});
        };
        if (p == apex || q == apex) {  // the line runs along an edge, if at all
            if (p >= old) {
                add(apex, p, last, far);
                add(p, next, last, far);
            } else if (q >= old) {
                add(apex, next, q, far);
                add(next, last, q, far);
            } else {
                m_sides[c.polygon] = far;
            }
        } else if (p == next && q == last) {
            m_sides[c.polygon] = c.side;
        } else {
            add(apex, p, q, c.side);
            const bool first =
                distance2(coordinates(p), coordinates(last)) < distance2(coordinates(next), coordinates(q));
            if (p == next || q == last || first) {
                add(p, next, last, far);
                add(p, last, q, far);
            } else {
                add(p, next, q, far);
                add(next, last, q, far);
            }
        }
    };
    const auto pieces = alg::parallel_collect<piece>(static_cast<long>(crossed.size()), split, 1024);
    m_pieces.assign(pieces.begin(), pieces.end());
    return {};
}

template Status scalar_cutter::build(vtkPolyData*, std::span<const float>, double);
template Status scalar_cutter::build(vtkPolyData*, std::span<const double>, double);

bool scalar_cutter::empty(classification side) const {
    return std::find(m_sides.begin(), m_sides.end(), side) == m_sides.end() &&
           std::none_of(m_pieces.begin(), m_pieces.end(), [&](const piece& p) { return p.side == side; });
}

cut_result scalar_cutter::take(classification side, bool withData) const {
    const auto points = range::points(m_mesh);
    const auto triangles = range::triangles(m_mesh);
    const long old = static_cast<long>(points.size());
    const bool both = side == classification::both;
    const auto wanted = [&](classification s) { return both ? s != classification::none : s == side; };

    buffer<int> whole = alg::parallel_transform_if<int>(
        static_cast<long>(m_sides.size()), [&](long i) { return wanted(m_sides[i]); },
        [](long i) { return static_cast<int>(i); });
    std::vector<const piece*> pieces;
    for (const piece& p : m_pieces)
        if (wanted(p.side)) pieces.push_back(&p);

    std::vector<unsigned char> used(old, both);
    const auto use = [&](const triangle_ids& ids) {
        for (const long long id : ids)
            if (id < old) std::atomic_ref(used[id]).store(1, std::memory_order_relaxed);
    };
    if (!both) {
        alg::parallel_for(static_cast<long>(whole.size()), [&](long i) { use(triangles[whole[i]]); });
        for (const piece* p : pieces) use(p->corners);
    }
    const mapping_t map = alg_r::mapping_from_mask(used);

    cut_result result{vtkSmartPointer<vtkPolyData>::New(), {}};
    const int kept = static_cast<int>(map.inverse.size()), uncut = static_cast<int>(whole.size());
    result.layout.points = {kept, kept + static_cast<int>(m_fresh.size())};
    result.layout.cells = {uncut, uncut + static_cast<int>(pieces.size())};

    vtkNew<vtkPoints> newPoints;
    newPoints->SetDataTypeToFloat();
    newPoints->SetNumberOfPoints(result.layout.points.end);
    const auto coordinates = range::points(newPoints);
    alg::parallel_for(kept, [&](long i) { coordinates[i] = points[map.inverse[i]]; });
    for (std::size_t i = 0; i < m_fresh.size(); ++i) coordinates[kept + i] = vec3f(mix(points, m_fresh[i]));

    const auto polys = memory::make_uninitialized_polys(result.layout.cells.end);
    const auto cells = range::triangles(polys);
    alg::parallel_for(uncut, [&](long i) {
        for (int k = 0; k < 3; ++k) cells[i][k] = map.forward[triangles[whole[i]][k]];
    });
    for (std::size_t i = 0; i < pieces.size(); ++i)
        for (int k = 0; k < 3; ++k) {
            const long long id = pieces[i]->corners[k];
            cells[uncut + i][k] = id < old ? map.forward[id] : kept + id - old;
        }
    result.mesh->SetPoints(newPoints);
    result.mesh->SetPolys(polys);
    if (withData) {
        array::mix_rows(m_mesh->GetPointData(), map.inverse, m_fresh, result.mesh->GetPointData());
        for (const piece* p : pieces) whole.push_back(p->source);
        const int before = static_cast<int>(m_mesh->GetNumberOfVerts() + m_mesh->GetNumberOfLines());
        for (int& id : whole) id += before;  // rows of triangles come after those of points and lines
        array::subset(m_mesh->GetCellData(), whole, result.mesh->GetCellData());
    }
    return result;
}

}  // namespace ml::vtk::poly
