/*
 * Finds a node by its place in a hashed grid of unit cells, so that one place found in several
 * ways keeps one id. insert searches the cells that the point may lie in, and adds the point to
 * its own cell if none matches.
 */
#include "VexelCAD/library/boolean/node_table.h"

#include <bit>
#include <cmath>
#include <cstdint>

namespace ml::csg::exact {

// A power of two, so slot can mask the hash; 100 expected nodes give 128 slots. Beyond that,
// chains just grow longer.
node_table::node_table(const space& in, std::size_t expected) : m_in(&in), m_first(std::bit_ceil(expected + 16), -1) {
    m_nodes.reserve(expected);
    m_next.reserve(expected);
}

std::size_t node_table::slot(double x, double y, double z) const {
    std::uint64_t hash = 0;
    for (const double c : {x, y, z}) {
        hash = (hash ^ static_cast<std::uint64_t>(static_cast<std::int64_t>(c))) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 29;
    }
    return hash & (m_first.size() - 1);
}

int node_table::insert(const node& p) {
    // Corners lie in the middle of their cells. A point near a wall may have been put behind it.
    const auto low = [&](int axis) { return std::rint(p.at[axis] - 2 * space::Off); };
    const auto high = [&](int axis) { return std::rint(p.at[axis] + 2 * space::Off); };
    for (double x = low(0); x <= high(0); ++x)
        for (double y = low(1); y <= high(1); ++y)
            for (double z = low(2); z <= high(2); ++z)
                for (int i = m_first[slot(x, y, z)]; i >= 0; i = m_next[i]) {
                    const node& known = m_nodes[i];
                    if ((known.made == p.made && known.of == p.of) || m_in->same(known, p)) return i;
                }
    // One cell is enough here, because the search above covers neighbours too.
    const std::size_t own = slot(std::rint(p.at.x), std::rint(p.at.y), std::rint(p.at.z));
    const int id = static_cast<int>(m_nodes.size());
    m_nodes.push_back(p);
    m_next.push_back(m_first[own]);
    m_first[own] = id;
    return id;
}

}  // namespace ml::csg::exact
