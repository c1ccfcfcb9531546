#pragma once

#include <tbb/parallel_sort.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <functional>

namespace ml::alg {

/// Sorts on the task pool. Equal elements keep no order, so give `less` a last word where that matters.
template <class Iterator, class Less = std::less<>>
void parallel_sort(Iterator first, Iterator last, Less less = {}) {
    if (last - first < 500)
        std::sort(first, last, less);
    else
        tbb::this_task_arena::isolate([&] { tbb::parallel_sort(first, last, less); });
}

}  // namespace ml::alg
