#pragma once

#include <limits>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::alg {

template <class T>
struct best_element {
    T score = std::numeric_limits<T>::max();
    long id = -1;  ///< -1: no element has a score below the largest number
};

/// The element with the lowest score; the first of equal ones, however the work was divided.
template <class T, class Score>
best_element<T> lowest_score(long count, Score&& score) {
    return parallel_reduce(
        count, best_element<T>(),
        [&](long begin, long end, best_element<T> best) {
            for (long i = begin; i < end; ++i)
                if (const T s = score(i); s < best.score) best = {s, i};
            return best;
        },
        [](const best_element<T>& a, const best_element<T>& b) { return b.score < a.score ? b : a; });
}

/// The sum of value(i) over all elements.
template <class T, class Value>
T sum_of(long count, Value&& value) {
    return parallel_reduce(
        count, T(),
        [&](long begin, long end, T sum) {
            for (long i = begin; i < end; ++i) sum += value(i);
            return sum;
        },
        [](const T& a, const T& b) { return a + b; });
}

}  // namespace ml::alg
