/*
 * Maps a surface patch to the plane in three ways, all through sparse linear systems. The loop
 * from longest_loop serves as the outline that flatten_harmonic pins to a circle, while
 * flatten_conformal takes just two pinned points from it. Both build a map from nothing;
 * flatten_rigid needs such a map to start from and refines it in place. Failure shows as an empty
 * matrix from the first two and as false from the last.
 */
#include "VexelCAD/library/deform/flattening.h"

#include <Eigen/Dense>
#include <numbers>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/flat_triangle.h"
#include "VexelCAD/library/deform/harmonic.h"

namespace ml::geom {

// Among loops of equal length the first wins, since only a strictly longer one replaces it.
std::vector<int> longest_loop(xPolyData* mesh) {
    const auto loops = topology::compute_boundary_paths(mesh->Triangles(), *mesh->point_poly_connectivity());
    std::span<const int> longest;
    for (int i = 0; i < loops.size(); ++i)
        if (loops[i].size() > longest.size()) longest = loops[i];
    // A path names its first point again at the end to close itself. The callers wrap around by
    // index, so the repeat would add a side of no length.
    if (!longest.empty()) longest = longest.first(longest.size() - 1);
    return {longest.begin(), longest.end()};
}

Eigen::MatrixXd flatten_harmonic(xPolyData* patch, const std::vector<int>& loop, double radius) {
    const auto points = patch->Points();
    std::vector<double> along(loop.size() + 1);
    // Sums up the side lengths, the closing side included, so that the last entry is the whole
    // perimeter. Four sides of length 1 give 0, 1, 2, 3, 4, and so turns of 0, 90, 180 and 270
    // degrees.
    for (std::size_t i = 0; i < loop.size(); ++i)
        along[i + 1] = along[i] + ml::distance(points[loop[i]], points[loop[(i + 1) % loop.size()]]);
    Eigen::MatrixXd flat = Eigen::MatrixXd::Zero(static_cast<long>(points.size()), 3);
    std::vector<unsigned char> fixed(points.size());
    for (std::size_t i = 0; i < loop.size(); ++i) {
        const double turn = 2 * std::numbers::pi * along[i] / along.back();
        flat.row(loop[i]) << radius * std::cos(turn), radius * std::sin(turn), 0;
        fixed[loop[i]] = 1;
    }
    // Points that the loop isn't connected with keep the zeros set above. Power 1 needs no masses,
    // hence the empty list.
    if (!sparse::fill_in(xMeshLibrary::BuildCotangentPointConnectivity(patch), {}, fixed, 1, flat)) return {};
    return flat;
}

// Solves for x and y together: entry 2i is the x of point i, 2i + 1 its y. Two points must be
// pinned, as otherwise shrinking everything to one point would fit perfectly. The loop must not be
// empty.
Eigen::MatrixXd flatten_conformal(xPolyData* patch, const std::vector<int>& loop) {
    const long count = static_cast<long>(patch->Points().size());
    Eigen::VectorXd known = Eigen::VectorXd::Zero(2 * count);
    const long first = 2 * loop[0], second = 2 * loop[loop.size() / 2];
    known[second] = 1;
    const auto is_known = [&](long i) { return i / 2 == first / 2 || i / 2 == second / 2; };

    std::vector<Eigen::Triplet<double>> entries;
    // The right side starts with the pinned values. Their rows get nothing but a 1 on the
    // diagonal, so they solve to themselves.
    Eigen::MatrixXd x = known;
    // Points that no triangle uses stay at the origin.
    for (long i = 0; i < 2 * count; ++i) entries.emplace_back(i, i, is_known(i) ? 1 : 1e-12);
    for (const triangle_ids& ids : patch->Triangles()) {
        // In a conformal map, turning one side's image by the corner's angle gives the other's.
        const corners_type flat = lay_flat(patch->Points(), ids).corners;
        // The scale enters the squared error twice, dividing it by the product under the root. The
        // floor keeps collapsed triangles finite.
        const double scale = 1 / std::sqrt(std::max(flat(1, 0) * flat(2, 1), 1e-12));
        Eigen::Matrix<double, 2, 6> rows;
        for (int k = 0; k < 3; ++k) {
            const Eigen::RowVector2d side = (flat.row((k + 2) % 3) - flat.row((k + 1) % 3)) * scale;
            // Multiplies the corner's image by the opposite side as complex numbers. These three
            // products add up to zero exactly when the triangle is only moved, turned and scaled.
            rows.block<2, 2>(0, 2 * k) << side.x(), -side.y(), side.y(), side.x();
        }
        const Eigen::Matrix<double, 6, 6> square = rows.transpose() * rows;
        for (int r = 0; r < 6; ++r)
            for (int c = 0; c < 6; ++c) {
                const long row = 2 * ids[r / 2] + r % 2, column = 2 * ids[c / 2] + c % 2;
                if (is_known(row)) continue;
                // A pinned column moves to the right side. Of the others only the lower triangle
                // is stored, and setFromTriplets adds up what several triangles contribute to one
                // entry.
                if (is_known(column))
                    x(row) -= square(r, c) * known[column];
                else if (row >= column)
                    entries.emplace_back(row, column, square(r, c));
            }
    }
    Eigen::SparseMatrix<double> lower(2 * count, 2 * count);
    lower.setFromTriplets(entries.begin(), entries.end());
    sparse::cholesky solver;
    if (!solver.factor(lower, 2)) return {};
    solver.solve(x);
    Eigen::MatrixXd flat = Eigen::MatrixXd::Zero(count, 3);
    for (long i = 0; i < count; ++i) flat.row(i) << x(2 * i), x(2 * i + 1), 0;
    return flat;
}

// Alternates between turning each triangle's rest shape to fit the current map and solving for the
// points that agree best with all the turned triangles. The matrix depends on the rest shapes
// alone, so one factorization serves every step. `flat` needs a row for each point; on failure it
// holds the last finished step.
bool flatten_rigid(xPolyData* patch, int iterations, Eigen::MatrixXd& flat) {
    const auto triangles = patch->Triangles();
    std::vector<flat_triangle> rest;
    std::vector<Eigen::Triplet<double>> entries;
    for (long i = 0; i < flat.rows(); ++i) entries.emplace_back(i, i, 1e-9);  // holds the whole map in place
    for (const triangle_ids& ids : triangles) {
        rest.push_back(lay_flat(patch->Points(), ids));
        for (int k = 0; k < 3; ++k) {
            const long a = ids[(k + 1) % 3], b = ids[(k + 2) % 3];
            const double weight = rest.back().cotangents[k];
            entries.emplace_back(a, a, weight);
            entries.emplace_back(b, b, weight);
            entries.emplace_back(std::max(a, b), std::min(a, b), -weight);
        }
    }
    Eigen::SparseMatrix<double> lower(flat.rows(), flat.rows());
    lower.setFromTriplets(entries.begin(), entries.end());
    sparse::cholesky solver;
    if (!solver.factor(lower)) return false;
    for (int step = 0; step < iterations; ++step) {
        // Matches the 1e-9 on the diagonal, so this term pulls towards the present place and not
        // towards the origin.
        Eigen::MatrixXd next = 1e-9 * flat.leftCols(2);
        for (std::size_t t = 0; t < rest.size(); ++t) {
            const triangle_ids& ids = triangles[t];
            // The turn that fits the triangle best onto where it lies now.
            double cosine = 0, sine = 0;
            for (int k = 0; k < 3; ++k) {
                const int a = (k + 1) % 3, b = (k + 2) % 3;
                const Eigen::RowVector2d from = rest[t].corners.row(a) - rest[t].corners.row(b),
                                         to = (flat.row(ids[a]) - flat.row(ids[b])).head<2>();
                cosine += rest[t].cotangents[k] * from.dot(to);
                sine += rest[t].cotangents[k] * (from.x() * to.y() - from.y() * to.x());
            }
            // The two sums are the cosine and sine of the turn up to a common factor. A side (1,
            // 0) now lying at (0, 1) gives 0 and 1, and the matrix then takes the row (1, 0) to
            // (0, 1). If both are zero, the triangle stays unturned.
            const double size = std::hypot(cosine, sine);
            Eigen::Matrix2d turn = Eigen::Matrix2d::Identity();
            if (size > 0) turn << cosine / size, sine / size, -sine / size, cosine / size;
            for (int k = 0; k < 3; ++k) {
                const int a = (k + 1) % 3, b = (k + 2) % 3;
                const Eigen::RowVector2d way =
                    rest[t].cotangents[k] * (rest[t].corners.row(a) - rest[t].corners.row(b)) * turn;
                next.row(ids[a]) += way;
                next.row(ids[b]) -= way;
            }
        }
        solver.solve(next);
        // Checked before the copy, so that bad numbers never reach `flat`.
        if (!next.allFinite()) return false;
        flat.leftCols(2) = next;
    }
    return true;
}

}  // namespace ml::geom
