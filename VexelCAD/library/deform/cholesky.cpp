/*
 * Factors a symmetric sparse matrix, given by its lower half, into a triangle times its transpose,
 * and solves with that. Points are reordered by dissection into a binary tree of parts with the
 * root last. build first finds the rows that each part touches, then lays all panels into one
 * buffer and eliminates from the leaves up, each part leaving an update for its parent to add.
 * solve permutes the right-hand sides, goes up the tree with forward and down with backward, and
 * permutes back. Sibling subtrees write to separate rows, so they can run at the same time.
 */
#include "VexelCAD/library/deform/cholesky.h"

#include <Eigen/Dense>
#include <algorithm>
#include <atomic>
#include <mutex>

#include "VexelCAD/library/deform/dense_elimination.h"
#include "VexelCAD/library/deform/dissection.h"
#include "VexelCAD/library/deform/thin_products.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/per_thread.h"

namespace ml::sparse {

namespace {

using column_major = Eigen::SparseMatrix<double>;
using dense = Eigen::Map<Eigen::MatrixXd>;
using const_dense = Eigen::Map<const Eigen::MatrixXd>;

/// Which points share an entry of the matrix.
topology::id_lists neighbours(const column_major& lower, int block) {
    const int points = static_cast<int>(lower.cols()) / block;
    std::vector<std::pair<int, int>> pairs;
    pairs.reserve(lower.nonZeros() / (block * block));
    std::vector<int> last(points, -1);
    for (int p = 0; p < points; ++p)
        for (int k = p * block; k < (p + 1) * block; ++k)
            for (column_major::InnerIterator it(lower, k); it; ++it) {
                const int other = static_cast<int>(it.row()) / block;
                // A pair of points can show up in as many as block * block entries. `last` holds
                // the point that took `other` most recently, so the pair is added once; the
                // diagonal blocks are left out.
                if (other > p && std::exchange(last[other], p) != p) pairs.emplace_back(p, other);
            }
    topology::id_lists lists;
    lists.offsets.assign(points + 1, 0);
    for (const auto& [a, b] : pairs) ++lists.offsets[a], ++lists.offsets[b];
    // The counts become starts: pairs (0, 1) and (0, 2) count 2, 1, 1, 0, which turn into 0, 2, 3,
    // 4, with 4 ids in all.
    lists.ids.resize(alg::exclusive_sum(lists.offsets.data(), points + 1));
    std::vector<int> next(lists.offsets.begin(), lists.offsets.end() - 1);
    for (const auto& [a, b] : pairs) {
        lists.ids[next[a]++] = b;
        lists.ids[next[b]++] = a;
    }
    return lists;
}

/// The columns of one part: a dense triangle of its own rows, and below it the later rows that it touches.
struct panel {
    int first = 0, columns = 0;
    // Row numbers in the order of elimination, sorted and without duplicates; the merge in forward
    // and the lower triangles in eliminate rely on it.
    std::vector<int> below;
    // Stored column by column, height() apart. It points into factor_type::values, which must not
    // be resized once this is set.
    double* values = nullptr;

    int height() const { return columns + static_cast<int>(below.size()); }
    std::size_t size() const { return static_cast<std::size_t>(height()) * columns; }
    const_dense all() const { return {values, height(), columns}; }
};

/// Square matrices that come and go: new memory costs more than the work in most of them.
class matrix_pool {
public:
    buffer<double> take(std::size_t size) {
        buffer<double> matrix;
        {
            const std::lock_guard lock(m_mutex);
            if (!m_unused.empty()) {
                matrix.swap(m_unused.back());
                m_unused.pop_back();
            }
        }
        // Dropping a matrix that is too small spares copying its old numbers. Those of a reused
        // one may still be there, so the caller clears what it reads.
        if (matrix.capacity() < size) matrix = {};
        matrix.resize(size);
        return matrix;
    }
    void give(buffer<double> matrix) {
        const std::lock_guard lock(m_mutex);
        m_unused.push_back(std::move(matrix));
    }

private:
    std::mutex m_mutex;
    std::vector<buffer<double>> m_unused;
};

}  // namespace

struct cholesky::factor_type {
    int size = 0;
    std::vector<int> places;  ///< where each row stands in the order of elimination
    std::vector<graph::dissection_part> parts;
    std::vector<panel> panels;
    buffer<double> values;  ///< of all panels

    /// Runs a task for both children of a part, at the same time when they are worth it.
    template <class Task>
    void for_children(int at, Task&& task) const {
        const graph::dissection_part& part = parts[at];
        if (part.left < 0) return;
        // Counted in points of the dissection, not in rows. A part with a left child must have a
        // right one, too, since only the left is tested.
        if (part.end - part.first > 400) {
            thread::invoke([&] { task(part.left); }, [&] { task(part.right); });
        } else {
            task(part.left);
            task(part.right);
        }
    }

    bool build(const column_major& lower, int block);
    /// What the eliminated rows take off the right-hand sides of the rows below them.
    Eigen::MatrixXd forward(int at, Eigen::MatrixXd& x) const;
    void backward(int at, Eigen::MatrixXd& x) const;
};

namespace {

/// Eliminates part by part, from the leaves to the root.
class elimination {
public:
    elimination(const column_major& permuted, std::vector<panel>& panels,
                const std::vector<graph::dissection_part>& parts)
        : m_matrix(permuted), m_panels(panels), m_parts(parts), m_updates(parts.size()), m_places([&] {
              return std::vector<int>(permuted.rows());
          }) {}

    /// Finds the rows that a part touches; its children's must be known.
    void find_rows(int at) {
        panel& p = m_panels[at];
        const int end = p.first + p.columns;
        for (int c = p.first; c < end; ++c)
            for (column_major::InnerIterator it(m_matrix, c); it; ++it)
                if (it.row() >= end) p.below.push_back(static_cast<int>(it.row()));
        // Rows of a child that lie before `end` are this part's own columns and go no further up.
        // The others must be passed on, as eliminating the child ties them together.
        for (const int child : {m_parts[at].left, m_parts[at].right})
            if (child >= 0)
                for (const int row : m_panels[child].below)
                    if (row >= end) p.below.push_back(row);
        std::sort(p.below.begin(), p.below.end());
        p.below.erase(std::unique(p.below.begin(), p.below.end()), p.below.end());
    }

    void eliminate(int at) {
        panel& p = m_panels[at];
        std::vector<int>& places = m_places.local();
        // Entries of other parts are left in `places`; only rows that are set here get looked up.
        for (int i = 0; i < p.columns; ++i) places[p.first + i] = i;
        for (std::size_t i = 0; i < p.below.size(); ++i) places[p.below[i]] = p.columns + static_cast<int>(i);

        const int height = p.height(), below = height - p.columns;
        std::fill_n(p.values, p.size(), 0);
        buffer<double> rest = m_pool.take(static_cast<std::size_t>(below) * below);
        for (long c = 0; c < below; ++c) std::fill_n(rest.data() + c * below + c, below - c, 0);
        // Where the column of a row that both know begins.
        const auto column_of = [&](int place) {
            // Taking off p.columns lets both cases be indexed by place. With 3 own columns and 4
            // rows below, place 5 begins at 2 * 4 - 3 = 5, and its diagonal is at 5 + 5 = 10,
            // which is row 2 of column 2 in `rest`.
            return place < p.columns ? p.values + static_cast<long>(place) * height
                                     : rest.data() + static_cast<long>(place - p.columns) * below - p.columns;
        };
        for (int c = 0; c < p.columns; ++c)
            for (column_major::InnerIterator it(m_matrix, p.first + c); it; ++it)
                column_of(c)[places[it.row()]] += it.value();
        for (const int child : {m_parts[at].left, m_parts[at].right}) {
            if (child < 0) continue;
            const std::vector<int>& rows = m_panels[child].below;
            const long count = static_cast<long>(rows.size());
            for (long c = 0; c < count; ++c) {
                double* const to = column_of(places[rows[c]]);
                const double* const from = m_updates[child].data() + c * count;
                // Sorted rows keep their order in `places`, so starting at c stays within the
                // lower triangle.
                for (long r = c; r < count; ++r) to[places[rows[r]]] += from[r];
            }
            m_pool.give(std::move(m_updates[child]));
        }
        // What is left in `rest` is for the parent to add. A failure is only noted, since a
        // sibling may be running; build then skips the parts that haven't started.
        if (!ml::sparse::eliminate(p.values, height, p.columns, rest.data())) m_failed = true;
        m_updates[at] = std::move(rest);
    }

    bool failed() const { return m_failed; }

private:
    const column_major& m_matrix;
    std::vector<panel>& m_panels;
    const std::vector<graph::dissection_part>& m_parts;
    std::vector<buffer<double>> m_updates;  ///< what each part's elimination leaves of the rows below it
    matrix_pool m_pool;
    thread::per_thread<std::vector<int>> m_places;
    std::atomic<bool> m_failed{false};
};

}  // namespace

bool cholesky::factor_type::build(const column_major& lower, int block) {
    constexpr int SmallestPart = 48;
    size = static_cast<int>(lower.cols());
    // The limit is given in points: block 1 gets 48, while block 3 gets max(40, 16) = 40 points,
    // or 120 rows.
    graph::dissection cuts = graph::dissect(neighbours(lower, block), std::max(40, SmallestPart / block));
    parts = std::move(cuts.parts);
    places.resize(size);
    // Inverts the order, from old row to new, and keeps blocks together: with block 3 and order[2]
    // = 7, rows 21 to 23 get places 6 to 8.
    for (int i = 0; i < size; ++i) places[cuts.order[i / block] * block + i % block] = i;
    panels.resize(parts.size());
    for (std::size_t i = 0; i < parts.size(); ++i) {
        panels[i].first = parts[i].begin * block;
        panels[i].columns = (parts[i].end - parts[i].begin) * block;
    }

    const Eigen::PermutationMatrix<Eigen::Dynamic> permutation(Eigen::Map<Eigen::VectorXi>(places.data(), size));
    column_major permuted(size, size);
    permuted.selfadjointView<Eigen::Lower>() = lower.selfadjointView<Eigen::Lower>().twistedBy(permutation);

    elimination steps(permuted, panels, parts);
    // Takes itself as an argument because a lambda can't call itself by name. Children are done
    // when the task of their parent starts.
    const auto from_leaves = [&](const auto& self, int at, const auto& task) -> void {
        for_children(at, [&](int child) { self(self, child, task); });
        task(at);
    };
    const int root = static_cast<int>(parts.size()) - 1;
    // Needs a pass of its own, for the sizes of all panels must be known before one buffer can
    // hold them.
    from_leaves(from_leaves, root, [&](int at) { steps.find_rows(at); });
    std::size_t all = 0;
    for (const panel& p : panels) all += p.size();
    values.resize(all);
    all = 0;
    for (panel& p : panels) {
        p.values = values.data() + all;
        all += p.size();
    }
    from_leaves(from_leaves, root, [&](int at) {
        if (!steps.failed()) steps.eliminate(at);
    });
    return !steps.failed();
}

Eigen::MatrixXd cholesky::factor_type::forward(int at, Eigen::MatrixXd& x) const {
    const panel& p = panels[at];
    const int below = p.height() - p.columns;
    Eigen::MatrixXd change = Eigen::MatrixXd::Zero(below, x.cols());
    Eigen::MatrixXd changes[2];
    // Children return their changes to later rows instead of adding them to x, since both may
    // touch the same rows at the same time.
    for_children(at, [&](int child) { changes[child == parts[at].right] = forward(child, x); });
    for (const int child : {parts[at].left, parts[at].right}) {
        if (child < 0) continue;
        const std::vector<int>& rows = panels[child].below;
        const Eigen::MatrixXd& from = changes[child == parts[at].right];
        // Both lists are sorted, and find_rows put each of the child's later rows into p.below, so
        // a single walk finds them all and can't run past the end.
        auto next = p.below.begin();
        for (std::size_t r = 0; r < rows.size(); ++r) {
            if (rows[r] < p.first + p.columns) {
                x.row(rows[r]) += from.row(r);
                continue;
            }
            while (*next < rows[r]) ++next;
            change.row(next - p.below.begin()) += from.row(r);
        }
    }
    if (p.columns == 0) return change;
    auto own = x.middleRows(p.first, p.columns);
    if (x.cols() == 3)
        solve_lower(p.values, p.height(), p.columns, own.data(), x.rows());
    else
        p.all().topRows(p.columns).triangularView<Eigen::Lower>().solveInPlace(own);
    if (below > 0 && x.cols() == 3)
        subtract_product(p.values + p.columns, p.height(), below, p.columns, own.data(), x.rows(), change.data(),
                         below);
    else if (below > 0)
        change.noalias() -= p.all().bottomRows(below) * own;
    return change;
}

void cholesky::factor_type::backward(int at, Eigen::MatrixXd& x) const {
    const panel& p = panels[at];
    if (p.columns > 0) {
        auto own = x.middleRows(p.first, p.columns);
        if (!p.below.empty()) {
            Eigen::MatrixXd known(p.below.size(), x.cols());
            // The rows below belong to parts further up, which are solved by now. They lie
            // scattered in x, so they are gathered for one dense product.
            for (std::size_t r = 0; r < p.below.size(); ++r) known.row(r) = x.row(p.below[r]);
            if (x.cols() == 3)
                subtract_transposed_product(p.values + p.columns, p.height(), static_cast<int>(known.rows()), p.columns,
                                            known.data(), known.rows(), own.data(), x.rows());
            else
                own.noalias() -= p.all().bottomRows(known.rows()).transpose() * known;
        }
        if (x.cols() == 3)
            solve_lower_transposed(p.values, p.height(), p.columns, own.data(), x.rows());
        else
            p.all().topRows(p.columns).transpose().triangularView<Eigen::Upper>().solveInPlace(own);
    }
    // Comes last, because the children read this part's rows. They write only to rows of their own
    // subtrees, so both can run at once.
    for_children(at, [&](int child) { backward(child, x); });
}

cholesky::cholesky() = default;
cholesky::~cholesky() = default;
cholesky::cholesky(cholesky&&) noexcept = default;
cholesky& cholesky::operator=(cholesky&&) noexcept = default;

int cholesky::rows() const {
    return m_factor ? m_factor->size : 0;
}

bool cholesky::factor(const Eigen::SparseMatrix<double>& lower, int block) {
    // The old factor goes first, so that a failure leaves none and rows() gives 0.
    m_factor.reset();
    auto factor = std::make_unique<factor_type>();
    if (lower.cols() == 0 || !factor->build(lower, block)) return false;
    m_factor = std::move(factor);
    return true;
}

void cholesky::solve(Eigen::MatrixXd& columns) const {
    // Needs a call of factor that succeeded, and as many rows in `columns` as that matrix had.
    const std::vector<int>& places = m_factor->places;
    Eigen::MatrixXd x(columns.rows(), columns.cols());
    for (int k = 0; k < columns.cols(); ++k)
        for (int i = 0; i < columns.rows(); ++i) x(places[i], k) = columns(i, k);
    const int root = static_cast<int>(m_factor->parts.size()) - 1;
    m_factor->forward(root, x);
    m_factor->backward(root, x);
    for (int k = 0; k < columns.cols(); ++k)
        for (int i = 0; i < columns.rows(); ++i) columns(i, k) = x(places[i], k);
}

}  // namespace ml::sparse
