#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"

/// Loops that give each element none, one or many results. Results stand in the order of their elements.
namespace ml::alg {

/// Concatenates lists in parallel. Offsets get one entry for each list and the total.
template <class Lists, class Values, class Offsets>
void flatten_jagged_range(const Lists& lists, Values& values, Offsets& offsets) {
    const long count = static_cast<long>(std::size(lists));
    offsets.resize(count + 1);
    offsets[0] = 0;
    for (long i = 0; i < count; ++i)
        offsets[i + 1] = offsets[i] + static_cast<typename Offsets::value_type>(lists[i].size());
    values.resize(offsets[count]);
    parallel_for(
        count, [&](long i) { std::copy(lists[i].begin(), lists[i].end(), values.begin() + offsets[i]); }, 1);
}

/// collect(i, out) appends any number of values for element i to `out`; returns them all.
template <class Value, class Collect>
buffer<Value> parallel_collect(long count, Collect&& collect, long piece = 4096) {
    std::vector<std::vector<Value>> parts((count + piece - 1) / piece);
    parallel_for(
        static_cast<long>(parts.size()),
        [&](long p) {
            for (long i = p * piece; i < std::min(count, (p + 1) * piece); ++i) collect(i, parts[p]);
        },
        1);
    buffer<Value> values;
    std::vector<std::size_t> offsets;
    flatten_jagged_range(parts, values, offsets);
    return values;
}

/// The values made of the elements that pass the test.
template <class Value, class Test, class Make>
buffer<Value> parallel_transform_if(long count, Test&& test, Make&& make) {
    return parallel_collect<Value>(count, [&](long i, std::vector<Value>& out) {
        if (test(i)) out.push_back(make(i));
    });
}

/// As parallel_collect, and keeps which values belong to which element: those of i start at offsets[i].
template <class Value, class Transform>
void parallel_transform_with_offsets(long count, Transform&& transform, buffer<Value>& values, buffer<int>& offsets) {
    constexpr long Piece = 2048;
    offsets.resize(count + 1);
    std::vector<std::vector<Value>> parts((count + Piece - 1) / Piece);
    parallel_for(
        static_cast<long>(parts.size()),
        [&](long p) {
            for (long i = p * Piece; i < std::min(count, (p + 1) * Piece); ++i) {
                offsets[i] = static_cast<int>(parts[p].size());
                transform(i, parts[p]);
            }
        },
        1);
    std::vector<int> starts;
    flatten_jagged_range(parts, values, starts);
    parallel_for(count, [&](long i) { offsets[i] += starts[i / Piece]; });
    offsets[count] = starts.back();
}

/// Groups element numbers by their keys 0..groups-1: those with key k are ids[offsets[k]] to ids[offsets[k+1]],
/// ascending.
template <class Key>
void gather_indices_of_equal_elements(std::span<const Key> keys, int groups, buffer<int>& ids, buffer<int>& offsets) {
    offsets.assign(groups + 1, 0);
    for (const Key key : keys) ++offsets[key];
    exclusive_sum(offsets.data(), groups + 1);
    ids.resize(keys.size());
    std::vector<int> next(offsets.begin(), offsets.end());
    for (std::size_t i = 0; i < keys.size(); ++i) ids[next[keys[i]]++] = static_cast<int>(i);
}

/// Unites sorted sets that share a member until none do. The sets keep the order of their first parts.
template <class T>
void merge_intersecting_ranges(std::vector<std::vector<T>>& sets) {
    const auto meet = [](const std::vector<T>& a, const std::vector<T>& b) {
        for (auto x = a.begin(), y = b.begin(); x != a.end() && y != b.end();) {
            if (*x < *y)
                ++x;
            else if (*y < *x)
                ++y;
            else
                return true;
        }
        return false;
    };
    std::vector<T> both;
    for (std::size_t i = 0; i < sets.size(); ++i) {
        for (std::size_t k = i + 1; k < sets.size();) {
            if (!meet(sets[i], sets[k])) {
                ++k;
                continue;
            }
            both.clear();
            std::set_union(sets[i].begin(), sets[i].end(), sets[k].begin(), sets[k].end(), std::back_inserter(both));
            sets[i].swap(both);
            sets.erase(sets.begin() + k);
            k = i + 1;  // the grown set may meet one that was passed before
        }
    }
}

}  // namespace ml::alg
