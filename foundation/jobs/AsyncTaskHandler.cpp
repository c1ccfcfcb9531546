/*
 * Worker threads take tasks from one queue, guarded by m_mutex. addTask packs a task and its
 * follow-up into one entry and wakes a worker. The destructor sets m_stop, but Work returns only
 * once the queue is empty too.
 */
#include "foundation/jobs/AsyncTaskHandler.h"

#include <QtGlobal>
#include <algorithm>
#include <exception>

AsyncTaskHandler::AsyncTaskHandler(int concurrency) {
    for (int i = 0; i < std::max(1, concurrency); ++i) m_workers.emplace_back([this] { Work(); });
}

AsyncTaskHandler::~AsyncTaskHandler() {
    {
        const std::lock_guard lock(m_mutex);
        // Set under the mutex, or a worker between its test and its sleep would miss the wake-up.
        m_stop = true;
    }
    m_wakeUp.notify_all();
    for (std::thread& worker : m_workers) worker.join();
}

void AsyncTaskHandler::addTask(std::function<void()> task, std::function<void()> done) {
    {
        const std::lock_guard lock(m_mutex);
        m_tasks.push([task = std::move(task), done = std::move(done)] {
            task();
            if (done) done();
        });
    }
    m_wakeUp.notify_one();
}

void AsyncTaskHandler::Work() {
    for (;;) {
        std::function<void()> task;
        {
            std::unique_lock lock(m_mutex);
            m_wakeUp.wait(lock, [this] { return m_stop || !m_tasks.empty(); });
            if (m_tasks.empty()) return;
            task = std::move(m_tasks.front());
            m_tasks.pop();
        }
        // Runs unlocked, so that other workers can fetch tasks and a task can add more.
        try {
            task();
        } catch (const std::exception& error) {
            qCritical("A background task failed: %s", error.what());
        }
    }
}
