/*
 * Sorts the points of a mesh into the cubes of a grid, and each cube that holds points becomes a
 * piece. The surface's area and box set the cube's size, and the round shifts the grid. Points are
 * then gathered by cell, with m_begin marking where each piece starts, while m_cells remains for
 * the tests of who may edit what. Cells are taken once, at construction, and don't follow later
 * changes to the mesh.
 */
#include "VexelCAD/library/remesh/neighbourhoods.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/ranges.h"

namespace ml::csg {
namespace {

constexpr long PointsEach = 2500;

struct extent {
    box3f box;
    double area = 0;
};

extent measure(const edit_mesh& m) {
    return alg::parallel_reduce(
        static_cast<long>(m.triangle_count()), extent(),
        [&](long begin, long end, extent e) {
            for (long t = begin; t < end; ++t) {
                // Dead triangles have corners of -1, which can't be looked up.
                if (m.is_dead(static_cast<int>(t))) continue;
                const vec3f &a = m.points[m.corners[3 * t]], &b = m.points[m.corners[3 * t + 1]],
                            &c = m.points[m.corners[3 * t + 2]];
                e.box.add(a);
                e.box.add(b);
                e.box.add(c);
                e.area += length(cross(b - a, c - a)) / 2;
            }
            return e;
        },
        [](extent a, const extent& b) {
            a.box.add(b.box);
            a.area += b.area;
            return a;
        });
}

}  // namespace

neighbourhoods::neighbourhoods(const edit_mesh& mesh, int round) : m_mesh(mesh) {
    const long count = mesh.point_count();
    const extent e = measure(mesh);
    // Cubes of a grid, large enough for one to hold about as many points as wanted.
    const double pieces = std::max(1.0, static_cast<double>(count) / PointsEach);
    // An area of 2000 in 20 pieces gives cubes of edge 10, each met by about 100 of surface.
    double edge = std::sqrt(e.area / pieces);
    vec3d size;
    for (int k = 0; k < 3; ++k) size[k] = static_cast<double>(e.box.max[k]) - e.box.min[k];
    // At most 30 cubes along the longest side, plus a shift below 1, stay within the 32 numbers of
    // an axis.
    edge = std::max(edge, std::max({size.x, size.y, size.z}) / 30);
    // The negated test catches NaN as well as zero.
    const bool one = pieces < 2 || !(edge > 0) || !std::isfinite(edge);
    // Round 0 shifts by 0.5 of a cube, round 1 by about 0.118.
    const double shift = std::fmod(0.5 + round * 0.618034, 1.0);
    const auto cell = [&](const vec3f& p) {
        if (one) return 0;
        int number = 0;
        for (int k = 0; k < 3; ++k) {
            const double place = (static_cast<double>(p[k]) - e.box.min[k]) / edge + shift;
            // Cell 1, 2, 3 gets number 32 * (32 * 1 + 2) + 3 = 1091. Places outside the grid go to
            // its border cells, and NaN to 0.
            number = 32 * number + (place > 0 ? std::min(31, static_cast<int>(place)) : 0);
        }
        return number;
    };
    buffer<int>& cells = m_cells;
    cells.resize(count);
    alg::parallel_for(count, [&](long i) { cells[i] = cell(mesh.points[i]); });
    buffer<int> begin;
    alg::gather_indices_of_equal_elements(std::span<const int>(cells), one ? 1 : 32 * 32 * 32, m_points, begin);
    // Empty cells repeat a bound: 0, 0, 4, 4, 9 becomes 0, 4, 9, two pieces.
    begin.erase(std::unique(begin.begin(), begin.end()), begin.end());
    // Without points, two zero bounds make one empty piece.
    if (begin.size() < 2) begin.assign(2, 0);
    m_begin.swap(begin);
}

}  // namespace ml::csg
