#pragma once

#include <memory>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

namespace ml::sculpt {

/// For each point the triangles that use it, in descending order, of a mesh whose triangles change here and there: a
/// table of the whole mesh, and lists of their own for the points around changes.
class rings {
public:
    rings(std::shared_ptr<const topology::point_poly_connectivity> base, int points)
        : m_base(std::move(base)), m_own(points, -1) {}

    std::span<const int> operator[](int point) const {
        const int own = m_own[point];
        return own < 0 ? (*m_base)[point] : std::span<const int>(m_lists[own]);
    }
    /// New points have no triangles. Those that go must have none any more.
    void resize(int points);
    void add(int point, int triangle);
    void remove(int point, int triangle);

private:
    std::vector<int>& own(int point);

    std::shared_ptr<const topology::point_poly_connectivity> m_base;
    std::vector<int> m_own;  // the place of a point's list, or -1
    std::vector<std::vector<int>> m_lists;
};

}  // namespace ml::sculpt
