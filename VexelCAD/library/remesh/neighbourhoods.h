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
            size(), [&](long i) { edit(static_cast<int>(i), (*this)[static_cast<int>(i)]); }, 1);
    }
    int size() const { return static_cast<int>(m_begin.size()) - 1; }
    std::span<const int> operator[](int piece) const {
        return {m_points.data() + m_begin[piece], m_points.data() + m_begin[piece + 1]};
    }
    /// Whether all neighbours belong to the point's own piece.
    bool is_inner(int point) const { return m_inner[point]; }

private:
    buffer<int> m_points, m_begin;
    buffer<unsigned char> m_inner;
};

}  // namespace ml::csg
