/*
 * Spreads a fallible task over an index range with TBB, sharing one progress counter and one
 * result between the threads.
 */
#include "VexelOpen/study/ForEach.h"

#include "foundation/archive/ParallelFor.h"

Status ForEach(std::size_t count, const std::function<Status(std::size_t)>& work, Job& job) {
    std::atomic<std::size_t> done = 0;
    std::mutex mutex;
    Status result;
    tbb::task_group_context context;
    tbb::parallel_for(
        std::size_t{0}, count,
        [&](std::size_t i) {
            Status worked = job.IsCancelled() ? Status(Cancelled()) : work(i);
            if (!worked) {
                const std::lock_guard guard(mutex);
                // Tasks already running may fail too; the first to take the lock wins, whatever
                // its index.
                if (result) result = std::move(worked);
                context.cancel_group_execution();
            }
            job.Report(static_cast<double>(++done) / static_cast<double>(count));
        },
        context);
    return result;
}
