#pragma once

#include <span>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::csg {

/// Cuts a mesh into pieces that threads can edit at the same time, one each. A thread may change what lies around the
/// inner points of its piece. The pieces depend on the mesh only, so results repeat on any number of threads.
class neighbourhoods {
public:
    /// Another `round` draws other borders, so that what lay on one has its turn.
    neighbourhoods(const edit_mesh& mesh, int round);

    /// Calls edit(piece number, its points in ascending order) for each piece.
    template <class Edit>
    void for_each(Edit&& edit) const {
        alg::parallel_for(
            size(),
            [&](long i) {
                if (!m_mesh.job->IsCancelled()) edit(static_cast<int>(i), (*this)[static_cast<int>(i)]);
            },
            1);
    }
    int size() const { return static_cast<int>(m_begin.size()) - 1; }
    std::span<const int> operator[](int piece) const {
        return {m_points.data() + m_begin[piece], m_points.data() + m_begin[piece + 1]};
    }
    /// Whether all neighbours belong to the point's own piece.
    bool is_inner(int point) const {
        bool inner = true;
        m_mesh.neighbours(point, [&](int other) { inner &= m_cells[other] == m_cells[point]; });
        return inner;
    }
    /// Whether the neighbours of both belong to one piece.
    bool is_inner(int a, int b) const { return share(a, b) && is_inner(a) && is_inner(b); }
    /// Whether both belong to one piece, so that its thread alone changes what is kept for them.
    bool share(int a, int b) const { return m_cells[a] == m_cells[b]; }

private:
    const edit_mesh& m_mesh;
    buffer<int> m_points, m_begin, m_cells;
};

}  // namespace ml::csg
