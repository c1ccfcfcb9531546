#include "VexelCAD/library/matching/Differences.h"

#include <Eigen/Cholesky>
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace ml::matching {

namespace {

using Group = std::vector<const Difference*>;

/// Those that lie in one cell of a grid, and on request face the same way too.
std::vector<Group> InCells(std::span<const Difference> all, float size, bool facing) {
    using Key = std::array<int, 4>;
    std::vector<std::pair<Key, const Difference*>> keyed;
    for (const Difference& d : all) {
        Key key{};
        for (int axis = 0; axis < 3; ++axis) {
            key[axis] = static_cast<int>(std::floor(d.Place[axis] / size));
            if (facing) key[3] |= (d.Normal[axis] > 0) << axis;
        }
        keyed.emplace_back(key, &d);
    }
    std::ranges::stable_sort(keyed, {}, &std::pair<Key, const Difference*>::first);
    std::vector<Group> cells;
    for (std::size_t i = 0; i < keyed.size(); ++i) {
        if (i == 0 || keyed[i].first != keyed[i - 1].first) cells.emplace_back();
        cells.back().push_back(keyed[i].second);
    }
    return cells;
}

double Spread(const Group& group) {
    double mean = 0, sum = 0;
    for (const Difference* const d : group) mean += d->Way / static_cast<double>(group.size());
    for (const Difference* const d : group) sum += (d->Way - mean) * (d->Way - mean);
    return sum;
}

/// The mean square by which places differ from those right beside them.
double Noise(std::span<const Difference> all) {
    constexpr float Beside = 1;
    double sum = 0, count = 0;
    for (const Group& group : InCells(all, Beside, true)) {
        sum += Spread(group);
        count += static_cast<double>(group.size() - 1);
    }
    return count > 0 ? sum / count : 0;
}

/// What is left of the spread when the part is swollen, shifted and turned by itself as it fits best.
double SpreadWhenMoved(const Group& group, float size) {
    using Row = Eigen::Matrix<double, 7, 1>;
    vec3f middle;
    for (const Difference* const d : group) middle += d->Place / static_cast<float>(group.size());
    const auto row = [&](const Difference& d) {
        const vec3f turn = cross(d.Place - middle, d.Normal) / (size / 3);
        return Row(1, d.Normal.x, d.Normal.y, d.Normal.z, turn.x, turn.y, turn.z);
    };
    constexpr double Reluctance = 0.01;  // to go far where the surface doesn't hold
    Eigen::Matrix<double, 7, 7> squares =
        Eigen::Matrix<double, 7, 7>::Identity() * (Reluctance * static_cast<double>(group.size()));
    Row sides = Row::Zero();
    for (const Difference* const d : group) {
        squares += row(*d) * row(*d).transpose();
        sides += row(*d) * d->Way;
    }
    const Row move = squares.ldlt().solve(sides);
    double sum = 0;
    for (const Difference* const d : group) {
        const double left = d->Way - row(*d).dot(move);
        sum += left * left;
    }
    return sum;
}

}  // namespace

bool AreOfOneThing(std::span<const Difference> differences) {
    constexpr float Part = 8;  // mm, about a tooth
    constexpr std::size_t LeastPlaces = 30;
    constexpr int LeastParts = 24;  // single teeth of two people can be as alike as one that was made twice
    std::vector<float> ways;
    for (const Difference& d : differences) ways.push_back(std::abs(d.Way));
    if (ways.size() < LeastPlaces) return false;
    std::ranges::nth_element(ways, ways.begin() + static_cast<long>(ways.size() / 2));
    const float usual = std::max(0.1f, 3 * ways[ways.size() / 2]);
    std::vector<Difference> common;  // without what only one of them shows
    std::ranges::copy_if(differences, std::back_inserter(common),
                         [&](const Difference& d) { return std::abs(d.Way) < usual; });

    double spread = 0, left = 0, count = 0;
    int parts = 0;
    for (const Group& group : InCells(common, Part, false)) {
        if (group.size() < LeastPlaces) continue;
        spread += Spread(group);
        left += SpreadWhenMoved(group, Part);
        count += static_cast<double>(group.size());
        ++parts;
    }
    if (parts < LeastParts) return false;
    constexpr double Hardly = 0.02;  // mm
    // Of one jaw up to 0.70, of jaws that are much alike from 0.79 on.
    constexpr double Most = 0.74;
    const double moved = spread - left;
    return moved < Hardly * Hardly * count || moved < Most * (spread - Noise(common) * count);
}

}  // namespace ml::matching
