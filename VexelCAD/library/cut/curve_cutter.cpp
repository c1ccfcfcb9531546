/*
 * Runs a cut along curves in a fixed order: build() checks the input, lays each curve on the
 * surface, lets a curve_divider split the crossed triangles and then has it assign the sides. The
 * divider is a friend and writes pieces and walls straight into this object, so results can be
 * read only after a successful build(). lines() turns the walls back into polylines, with the
 * point ids of a result from take().
 */
#include "VexelCAD/library/cut/curve_cutter.h"

#include <algorithm>

#include "VexelCAD/library/cut/curve_divider.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::vtk::poly {
namespace {

/// Whether a curve can belong to the mesh: it doesn't lie farther away than it is large.
bool Near(const csg::surface_curve& laid, std::span<const vec3f> curve) {
    box3f box;
    for (const vec3f& p : curve) box.add(p);
    // The size is the diagonal of the curve's bounding box: with a box of 3 by 4 by 0 the curve
    // may lie up to 5 away.
    return laid.distance <= distance(box.min, box.max);
}

}  // namespace

Status curve_cutter::build(xPolyData* mesh, const std::vector<std::span<const vec3f>>& curves, const options& how,
                           Job& job) {
    if (Status usable = cut::check(mesh); !usable) return usable;
    const auto bad = [](const char* text) { return Fail(Failure::Kind::BadInput, text); };
    if (curves.empty()) return bad("There is no curve to cut along.");
    const auto around = mesh->point_poly_connectivity();
    const auto tree = mesh->polygon_tree();
    // The ground gets bare pointers, so `around` and `tree` have to live as long as the divider
    // uses it.
    const csg::curve_ground ground{mesh->Points(), mesh->Triangles(), around.get(), tree.get()};
    std::vector<csg::surface_curve> laid;
    for (const auto& curve : curves) {
        if (curve.size() < 2) return bad("The curve to cut along has too few points.");
        // One sum tests all three coordinates, because a NaN or an infinity in one of them makes
        // the sum non-finite.
        for (const vec3f& p : curve)
            if (!std::isfinite(p.x + p.y + p.z)) return bad("A point of the curve is undefined.");
        laid.push_back(csg::lay_curve(ground, curve, how.cost, job));
        if (job.IsCancelled()) return Cancelled();
        if (!Near(laid.back(), curve)) return bad("The curve lies off the mesh.");
        if (laid.back().gaps > 0) return bad("The curve leads across a gap of the mesh.");
    }
    m_surface.mesh = mesh;
    curve_divider divider(ground, laid, *this);
    if (Status divided = divider.divide(); !divided) return divided;
    if (job.IsCancelled()) return Cancelled();
    // classify() stands first in the condition since the sides are needed even without mustDivide;
    // only its verdict is ignored then.
    if (!divider.classify(*mesh->polygon_half_edges()) && how.mustDivide)
        return Fail(Failure::Kind::NoResult,
                    "The curve doesn't divide the mesh: it has to be closed, or to end at the border.");
    return {};
}

topology::id_lists curve_cutter::lines(const csg::cut_result& taken, csg::classification side) const {
    std::vector<graph::edge> edges;
    for (std::size_t i = 0; i < m_surface.pieces.size(); ++i) {
        const auto& piece = m_surface.pieces[i];
        for (int k = 0; k < 3; ++k) {
            const wall here = m_walls[i][k];
            // For `both`, only the piece on the left of a curve gives the edge, so the piece on
            // the right doesn't add it again backwards. For one side, the piece's own corner order
            // sets the direction.
            if (side == csg::classification::both ? here == wall::along : here != wall::none && piece.side == side)
                edges.emplace_back(taken.ids[piece.corners[k]], taken.ids[piece.corners[(k + 1) % 3]]);
        }
    }
    if (edges.empty()) return {};
    return graph::connect_contiguous_simple_paths(edges,
                                                  graph::vertex_edge_connectivity(taken.layout.points.end, edges));
}

}  // namespace ml::vtk::poly
