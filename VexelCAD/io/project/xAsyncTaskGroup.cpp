/*
 * Runs tasks on a TBB task group and hands out a future for each.
 */
#include "VexelCAD/io/project/xAsyncTaskGroup.h"

#include <tbb/task_group.h>

struct xAsyncTaskGroup::Pool {
    tbb::task_group tasks;
};

xAsyncTaskGroup::xAsyncTaskGroup() : m_pool(std::make_unique<Pool>()) {}

xAsyncTaskGroup::~xAsyncTaskGroup() {
    m_pool->tasks.wait();
}

std::future<void> xAsyncTaskGroup::AddAsyncTask(std::function<void()> task) {
    m_added = true;
    // A packaged_task can't be copied, so the closure shares it; what the task throws goes to the
    // future, not to wait().
    const auto packed = std::make_shared<std::packaged_task<void()>>(std::move(task));
    m_pool->tasks.run([packed] { (*packed)(); });
    return packed->get_future();
}

void xAsyncTaskGroup::AwaitAsyncTasks() {
    m_pool->tasks.wait();
    m_awaited = true;
}
