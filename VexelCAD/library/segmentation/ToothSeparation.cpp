/*
 * Labels the points of a scan by solving one smooth field per tooth on an evenly remeshed copy.
 * Make does what doesn't depend on marks: it remeshes, measures how the copy bends, and notes
 * where each scan point lies on it. Separate fixes the points near the marks, solves a sparse
 * linear system for the others, and may solve again once papillae are fixed too. The fields are
 * then read at the scan's own points, where the strongest decides, and each tooth is reduced to
 * one piece.
 */
#include "VexelCAD/library/segmentation/ToothSeparation.h"

#include <algorithm>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelCAD/library/segmentation/ground.h"
#include "VexelCAD/library/segmentation/one_piece.h"

namespace {

/// Even triangles of this size show grooves, but neither noise nor the scanner's own grain. In mm.
constexpr float edgeLength = 0.35f;
/// The field fades over this distance, so that what nobody has marked belongs to no tooth.
constexpr double fading = 40;

/// Each tooth has a field that is 1 at its own marks, 0 at all others, and hardly passes grooves: the chance that who
/// walks about there at random comes to a mark of that tooth first.
struct Fields {
    std::vector<int> teeth;  ///< ascending
    std::vector<int> fixed;  ///< to whom points belong from the start; -1 for most
    std::vector<int> row;    ///< of the others, in `values`
    Eigen::MatrixXd values;

    // The binary search needs `teeth` sorted and the tooth among them. Separate sees to both,
    // since it collects every marked tooth before any point is fixed.
    long Column(int tooth) const { return std::ranges::lower_bound(teeth, tooth) - teeth.begin(); }
    double At(int id, std::size_t column) const {
        return row[id] < 0 ? double(fixed[id] == teeth[column]) : values(row[id], static_cast<Eigen::Index>(column));
    }
    /// The tooth with the strongest field, if that is stronger than what all fields together lack; else 0.
    int FindOwner(const std::array<int, 3>& corners, const std::array<float, 3>& shares) const {
        // What is missing to 1 stands for the gingiva and for the fading. Fields of 0.4 and 0.25
        // leave 0.35, so the first tooth owns the place; 0.3 and 0.3 leave 0.4, so none does.
        double strongest = 0, rest = 1;
        int owner = 0;
        for (std::size_t k = 0; k < teeth.size(); ++k) {
            double field = 0;
            for (int c = 0; c < 3; ++c) field += shares[c] * At(corners[c], k);
            rest -= field;
            if (field > strongest) strongest = field, owner = teeth[k];
        }
        return strongest > rest ? owner : 0;
    }
};

}  // namespace

ToothSeparation::ToothSeparation(std::unique_ptr<const ToothGround> ground) : m_ground(std::move(ground)) {}
// Defined here and not in the header, where ToothGround is incomplete and the unique_ptr couldn't
// delete it.
ToothSeparation::~ToothSeparation() = default;
ToothSeparation::ToothSeparation(ToothSeparation&&) noexcept = default;
ToothSeparation& ToothSeparation::operator=(ToothSeparation&&) noexcept = default;

Result<ToothSeparation> ToothSeparation::Make(xPolyData* scan, Job& job) {
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    using enum ml::csg::remesh_operation_t;
    constexpr ml::csg::remesh_operation_t steps[] = {split_long_edges, collapse_short_edges, flip_edges,
                                                     relax_area_normals};
    const xPolyDataPtr even = MakePolyData();
    std::vector<unsigned char> free;
    if (const Status done =
            ml::vtk::poly::remesh(scan, even.get(), free, steps, {.target_edge_length = edgeLength}, false, job);
        !done)
        return tl::unexpected(done.error());
    if (!even->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    auto ground = std::make_unique<ToothGround>();
    ground->Measure(*even);
    // Comes after Measure, whose points it needs to compute the shares. It also needs at least one
    // triangle, which the check above ensures.
    ground->Place(*even, scan->Points());
    ground->scan = *scan->point_point_connectivity();
    if (job.IsCancelled()) return Cancelled();
    return ToothSeparation(std::move(ground));
}

/// `beside`: marks points near papillae; may be empty.
static Status Solve(const ToothGround& ground, const std::vector<unsigned char>& beside, Fields& fields, Job& job) {
    const int count = static_cast<int>(fields.fixed.size());
    std::vector<int>& row = fields.row;
    // Free points get consecutive rows, fixed ones stay at -1. Numbered anew for each call, as
    // FixPapillae fixes more points between the two.
    row.assign(count, -1);
    int rows = 0;
    for (int i = 0; i < count; ++i)
        if (fields.fixed[i] < 0) row[i] = rows++;
    // Holds the right-hand sides first, one column per tooth; the solver then puts the fields in
    // their place.
    fields.values = Eigen::MatrixXd::Zero(rows, static_cast<Eigen::Index>(fields.teeth.size()));
    if (rows == 0) return {};
    std::vector<Eigen::Triplet<double>> entries;
    for (int i = 0; i < count; ++i) {
        if (row[i] < 0) continue;
        // The part with the area pulls the field towards 0 far from all marks. The tiny constant
        // keeps the diagonal above the sum of the weights even where the area is 0, so the matrix
        // stays positive definite.
        double own = 1e-9 + ground.areas[i] * std::sqrt(3.) / (fading * fading);
        for (const auto& next : ground.Around(i)) {
            const double weight = next.Weight(!beside.empty() && beside[i] && beside[next.id]);
            own += weight;
            // Only the lower half is entered, so a free neighbour with a higher number adds its
            // entry at its own turn. This needs a weight that is the same from both ends.
            // Neighbours fixed to the gingiva count in the diagonal alone, since their field is 0.
            if (row[next.id] >= 0 && next.id < i)
                entries.emplace_back(row[i], row[next.id], -weight);
            else if (fields.fixed[next.id] > 0)
                fields.values(row[i], fields.Column(fields.fixed[next.id])) += weight;
        }
        entries.emplace_back(row[i], row[i], own);
    }
    Eigen::SparseMatrix<double> matrix(rows, rows);
    matrix.setFromTriplets(entries.begin(), entries.end());
    ml::sparse::cholesky solver;
    if (job.IsCancelled()) return Cancelled();
    if (!solver.factor(matrix)) return Fail(Failure::Kind::NoResult, "The teeth of this scan can't be told apart.");
    solver.solve(fields.values);
    if (job.IsCancelled()) return Cancelled();
    return {};
}

Result<ToothLabels> ToothSeparation::Separate(std::span<const ToothMark> marks, Job& job) const {
    const ToothGround& ground = *m_ground;
    Fields fields;
    for (const ToothMark& mark : marks)
        if (mark.tooth) fields.teeth.push_back(mark.tooth);
    std::ranges::sort(fields.teeth);
    fields.teeth.erase(std::unique(fields.teeth.begin(), fields.teeth.end()), fields.teeth.end());
    ToothLabels labels(ground.places.size());
    if (fields.teeth.empty()) return labels;

    fields.fixed = ground.Fix(marks);
    if (const Status done = Solve(ground, {}, fields, job); !done) return tl::unexpected(done.error());
    std::vector<int> found(fields.fixed.size());
    ml::alg::parallel_for(static_cast<long>(found.size()), [&](long i) {
        // The point is its own first corner with the whole share; the other two corners count for
        // nothing and only have to be valid numbers.
        found[i] = fields.FindOwner({static_cast<int>(i), 0, 0}, {1, 0, 0});
    });
    if (const auto beside = ground.FixPapillae(marks, found, fields.fixed); !beside.empty())
        if (const Status done = Solve(ground, beside, fields, job); !done) return tl::unexpected(done.error());
    ml::alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
        labels[i] = static_cast<unsigned char>(fields.FindOwner(ground.places[i].corners, ground.places[i].shares));
    });
    MakeTeethOnePiece(labels, ground.scan);
    return labels;
}
