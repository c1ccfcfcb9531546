#pragma once

#include <tbb/parallel_sort.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <functional>
#include <limits>

namespace ml::alg {

/// Sorts on the task pool. Equal elements keep no order, so give `less` a last word where that matters.
template <class Iterator, class Less = std::less<>>
void parallel_sort(Iterator first, Iterator last, Less less = {}) {
#ifdef __SANITIZE_THREAD__
    constexpr auto Few = std::numeric_limits<std::ptrdiff_t>::max();  // it can't follow the pool's own loops
#else
    constexpr std::ptrdiff_t Few = 500;
#endif
    if (last - first < Few)
        std::sort(first, last, less);
    else
        tbb::this_task_arena::isolate([&] { tbb::parallel_sort(first, last, less); });
}

}  // namespace ml::alg
