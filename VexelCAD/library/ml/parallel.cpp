#include "VexelCAD/library/ml/parallel.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#include <tbb/task_arena.h>

namespace ml::thread {

int concurrency() {
    return tbb::this_task_arena::max_concurrency();
}

namespace detail {

void run_blocks(long count, long grain, void* body, block_call call) {
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(tbb::blocked_range<long>(0, count, std::max(grain, 1L)),
                          [&](const tbb::blocked_range<long>& range) { call(body, range.begin(), range.end()); });
    });
}

void run_pair(void* first, task_call callFirst, void* second, task_call callSecond) {
    tbb::this_task_arena::isolate(
        [&] { tbb::parallel_invoke([&] { callFirst(first); }, [&] { callSecond(second); }); });
}

}  // namespace detail
}  // namespace ml::thread
