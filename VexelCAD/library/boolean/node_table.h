#pragma once

#include <vector>

#include "VexelCAD/library/boolean/space.h"

namespace ml::csg::exact {

/// Gives every place one node, however it was found.
class node_table {
public:
    node_table(const space& in, std::size_t expected);

    /// The node at this place, new or known.
    int insert(const node& p);
    const std::vector<node>& nodes() const { return m_nodes; }

private:
    std::size_t slot(double x, double y, double z) const;

    const space* m_in;
    std::vector<node> m_nodes;
    std::vector<int> m_first, m_next;  // chains of nodes whose cells share a slot
};

}  // namespace ml::csg::exact
