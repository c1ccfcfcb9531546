#include "VexelCAD/library/ml/parallel.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#include <tbb/task_arena.h>

#ifdef QUVERO_TSAN
extern "C" void __tsan_acquire(void*);
extern "C" void __tsan_release(void*);
#endif

namespace ml::thread {

int concurrency() {
    return tbb::this_task_arena::max_concurrency();
}

namespace {

/// The thread sanitizer can't see how the task pool hands work over, so this tells it: what was done before the loop
/// is known to every task, and what tasks did is known after it.
class handover {
public:
    handover() { tell(&m_begin); }
    ~handover() { hear(&m_end); }
    template <class Task>
    void run(Task&& task) {
        hear(&m_begin);
        task();
        tell(&m_end);
    }

private:
#ifdef QUVERO_TSAN
    static void tell(void* place) {
        __tsan_release(place);
    }
    static void hear(void* place) {
        __tsan_acquire(place);
    }
#else
    static void tell(void*) {}
    static void hear(void*) {}
#endif
    char m_begin = 0, m_end = 0;
};

}  // namespace

namespace detail {

void run_blocks(long count, long grain, void* body, block_call call) {
    handover work;
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(
            tbb::blocked_range<long>(0, count, std::max(grain, 1L)),
            [&](const tbb::blocked_range<long>& range) { work.run([&] { call(body, range.begin(), range.end()); }); });
    });
}

void run_pair(void* first, task_call callFirst, void* second, task_call callSecond) {
    handover work;
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_invoke([&] { work.run([&] { callFirst(first); }); },
                             [&] { work.run([&] { callSecond(second); }); });
    });
}

}  // namespace detail
}  // namespace ml::thread
