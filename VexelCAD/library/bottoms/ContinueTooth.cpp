/*
 * Draws the crown onto the remaining tooth in three rounds. In each, `remains` finds the way to
 * the tooth for the points that have one, and `bend` turns these ways into smooth moves for all
 * points. The rounds work on a copy of the points, so the crown stays as it was if one of them
 * fails.
 */
#include "VexelCAD/library/bottoms/ContinueTooth.h"

#include <numeric>
#include <optional>

#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/deform/MeshMatrices.h"
#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/eigen_points.h"
#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

namespace {

using ml::vec3d;
using ml::vec3f;

/// How the moves of a crown's points hang together: they follow what is asked of some, and bend little between.
class bend {
public:
    // Weights and areas are taken once from the crown as it comes in, and serve all rounds.
    explicit bend(xPolyData& crown) : m_weights(xMeshLibrary::BuildCotangentPointConnectivity(&crown)) {
        Eigen::MatrixXd points;
        Eigen::MatrixXi triangles;
        xMeshConvert::PolyDataToTriMesh(&crown, points, triangles);
        // The lower bound matters because `Smooth` divides by the roots of these areas.
        m_areas = xMeshLibrary::ComputeBarycentricMassDiagonal(points, triangles).cwiseMax(ml::sparse::NoWeight);
    }
    /// Replaces the moves, a row each, by smooth ones, which don't follow what is smaller than `detail`. Only those of
    /// `known` points count.
    bool Smooth(Eigen::MatrixXd& moves, const std::vector<unsigned char>& known, double detail) const {
        // A trace of weight holds points without a known move, so that the system can be solved
        // even where nothing else ties them down.
        constexpr double Free = 1e-9;
        const int count = static_cast<int>(known.size());
        std::vector<int> all(count);
        std::iota(all.begin(), all.end(), 0);
        ml::sparse::ring_matrix<double> rows = ml::sparse::laplacian_between(m_weights, all, all);
        std::vector<double> held(count);
        for (int i = 0; i < count; ++i) {
            // Bending grows with the fourth power of how fine a shape is, so the pull does too:
            // going from a detail of 0.4 to 0.2 makes it 16 times as strong.
            held[i] = known[i] ? m_areas[i] / std::pow(detail, 4) : Free;
            // From here on `moves` is the right side of the system, weight times wanted move, and
            // zero where nothing is known. The solver then replaces it by the solution.
            moves.row(i) *= known[i] ? held[i] : 0;
            for (int k = rows.rings.offsets[i]; k < rows.rings.offsets[i + 1]; ++k)
                rows.blocks[k] /= std::sqrt(m_areas[i]);
        }
        ml::sparse::cholesky solver;
        if (!solver.factor(ml::sparse::normal_matrix(rows, held))) return false;
        solver.solve(moves);
        return moves.allFinite();
    }

private:
    xMeshLibrary::TWeightedPointConnectivity m_weights;
    Eigen::VectorXd m_areas;
};

/// What is left of the tooth, and the way there.
class remains {
public:
    // Members are set up in the order of their declaration, so `m_sides` has to stay below the
    // points and triangles it is built from.
    explicit remains(xPolyData& left)
        : m_surface(left.polygon_tree()),
          m_points(left.Points().begin(), left.Points().end()),
          m_triangles(left.Triangles().begin(), left.Triangles().end()),
          m_sides(m_points, m_triangles) {}

    /// Nothing over the cavity, and where what is near looks elsewhere or is too far off.
    std::optional<vec3d> WayFrom(const vec3f& p, const vec3f& normal) const {
        constexpr float Farthest = 1.5f, Alike = 0.6f;  // mm, cosine
        // The search takes a squared distance.
        const auto near = m_surface->closest(p, Farthest * Farthest);
        // A nearest place on the border means that the point lies over the hole or beyond the
        // edge; following it would drag the crown to the rim. A cosine of 0.6 allows about 53
        // degrees between the directions.
        if (!near || m_sides.IsOnBorder(near.id, near.where) ||
            dot(normalized(m_sides.At(near.id, near.where)), normal) < Alike)
            return {};
        return vec3d(near.point) - vec3d(p);
    }

private:
    std::shared_ptr<const ml::rtree::triangles> m_surface;
    std::vector<vec3f> m_points;
    std::vector<ml::triangle_ids> m_triangles;
    facing m_sides;
};

}  // namespace

bool ContinueTooth(xPolyData& crown, xPolyData& left) {
    const remains tooth(left);
    const bend whole(crown);
    std::vector<vec3f> points(crown.Points().begin(), crown.Points().end());
    const auto count = static_cast<long>(points.size());
    // Coarse first: early rounds bring the whole crown close, so that later ones find better
    // nearest places and follow finer shapes.
    for (const double detail : {0.4, 0.3, 0.2}) {
        // Taken anew from the moved points. The cross products aren't normalized, so larger
        // triangles count for more.
        std::vector<vec3f> normals(points.size());
        for (const auto& [a, b, c] : crown.Triangles())
            for (const auto id : {a, b, c}) normals[id] += cross(points[b] - points[a], points[c] - points[a]);
        Eigen::MatrixXd moves = Eigen::MatrixXd::Zero(count, 3);
        // Bytes rather than `vector<bool>`, whose packed bits couldn't be written from several
        // threads at once.
        std::vector<unsigned char> known(points.size());
        ml::alg::parallel_for(
            count,
            [&](long i) {
                const auto way = tooth.WayFrom(points[i], normalized(normals[i]));
                known[i] = way.has_value();
                if (way) moves.row(i) = ml::to_vector(*way);
            },
            64);
        if (std::ranges::count(known, 1) == 0 || !whole.Smooth(moves, known, detail)) return false;
        // Moves add up, as each round measures from where the last one left the points.
        for (long i = 0; i < count; ++i) points[i] += vec3f(ml::to_point(moves.row(i)));
    }
    std::ranges::copy(points, crown.Points().begin());
    crown.PointsModified();
    crown.ComputeNormals(false);
    return true;
}

}  // namespace crowns
