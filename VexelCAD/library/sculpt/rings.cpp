/*
 * Edits the triangle lists of single points: own copies a list out of the shared table on first
 * need, and add and remove change only that copy.
 */
#include "VexelCAD/library/sculpt/rings.h"

#include <algorithm>
#include <functional>

namespace ml::sculpt {

void rings::resize(int points) {
    // New points get a list at once, because the base table knows nothing of them.
    for (int i = static_cast<int>(m_own.size()); i < points; ++i) {
        m_own.push_back(static_cast<int>(m_lists.size()));
        m_lists.emplace_back();
    }
    m_own.resize(points);
}

std::vector<int>& rings::own(int point) {
    if (m_own[point] < 0) {
        const auto shared = (*m_base)[point];
        m_own[point] = static_cast<int>(m_lists.size());
        m_lists.emplace_back(shared.begin(), shared.end());
    }
    return m_lists[m_own[point]];
}

void rings::add(int point, int triangle) {
    auto& list = own(point);
    // Inserting at the bound keeps the descending order.
    list.insert(std::lower_bound(list.begin(), list.end(), triangle, std::greater<>()), triangle);
}

void rings::remove(int point, int triangle) {
    auto& list = own(point);
    const auto found = std::find(list.begin(), list.end(), triangle);
    if (found != list.end()) list.erase(found);
}

}  // namespace ml::sculpt
