#pragma once

#include <array>

namespace ml::csg {

/// The triangles that take the place of one with halved edges. Numbers 0 to 2 are its corners, 3 to 5 the middles of
/// the edges 0-1, 1-2 and 2-0.
struct split_triangles {
    int count;
    std::array<std::array<int, 3>, 4> corners;
};

inline constexpr split_triangles SplitPatterns[] = {
    {1, {{{0, 1, 2}}}},
    {2, {{{0, 3, 2}, {3, 1, 2}}}},
    {2, {{{0, 1, 4}, {4, 2, 0}}}},
    {3, {{{3, 1, 4}, {3, 4, 2}, {2, 0, 3}}}},
    {2, {{{0, 1, 5}, {5, 1, 2}}}},
    {3, {{{0, 3, 5}, {5, 3, 1}, {1, 2, 5}}}},
    {3, {{{5, 4, 2}, {0, 1, 4}, {4, 5, 0}}}},
    {4, {{{0, 3, 5}, {3, 1, 4}, {5, 3, 4}, {5, 4, 2}}}},
};

/// `edges`: 1, 2 and 4 for the three edges, added up. Two halved edges leave a quadrilateral; `turned` cuts it along
/// the other diagonal.
inline const split_triangles& split_pattern(int edges, bool turned = false) {
    static constexpr split_triangles Turned[] = {
        {3, {{{3, 1, 4}, {0, 3, 4}, {4, 2, 0}}}},
        {3, {{{0, 3, 5}, {3, 1, 2}, {2, 5, 3}}}},
        {3, {{{4, 2, 5}, {5, 0, 1}, {1, 4, 5}}}},
    };
    if (turned && (edges == 3 || edges >= 5) && edges != 7) return Turned[edges == 3 ? 0 : edges - 4];
    return SplitPatterns[edges];
}

/// The old edge, 0 to 2, that the one between two of these numbers is part of; -1 when it is new.
inline int split_side(int a, int b) {
    for (int k = 0; k < 3; ++k) {
        const auto on = [k](int i) { return i == k || i == (k + 1) % 3 || i == 3 + k; };
        if (on(a) && on(b)) return k;
    }
    return -1;
}

/// Where a pattern has the side between two numbers, as 3 * triangle + side; -1 where it has none.
inline int find_split_side(int pattern, int from, int to) {
    static constexpr auto Sides = [] {
        std::array<std::array<std::array<signed char, 6>, 6>, 8> sides{};
        for (int p = 0; p < 8; ++p) {
            for (auto& row : sides[p]) row.fill(-1);
            for (int i = 0; i < SplitPatterns[p].count; ++i)
                for (int k = 0; k < 3; ++k)
                    sides[p][SplitPatterns[p].corners[i][k]][SplitPatterns[p].corners[i][(k + 1) % 3]] =
                        static_cast<signed char>(3 * i + k);
        }
        return sides;
    }();
    return Sides[pattern][from][to];
}

}  // namespace ml::csg
