/*
 * Names the calling thread through pthreads, and lets a TBB observer do the same for threads as
 * they enter the scheduler, on the entering thread itself.
 */
#include "VexelCAD/library/common/ThreadNames.h"

#include <pthread.h>
#include <tbb/task_scheduler_observer.h>

#include <atomic>

namespace xUtils {

int SetThreadName(const char* name) {
    // Linux takes at most 15 characters; a longer name gives ERANGE and changes nothing.
    return name ? pthread_setname_np(pthread_self(), name) : -1;
}

class SetThreadNameTBB::Observer : public tbb::task_scheduler_observer {
public:
    Observer(std::string mainName, std::string workerPrefix)
        : m_mainName(std::move(mainName)), m_workerPrefix(std::move(workerPrefix)) {
        observe(true);
    }
    // Has to happen before the strings are destroyed, as threads may still be entering; TBB waits
    // here for calls under way.
    ~Observer() override { observe(false); }

    void on_scheduler_entry(bool isWorker) override {
        static std::atomic<int> workers{0};
        // Kept per thread, not per observer: a thread keeps the first name it got, whichever
        // observer gave it.
        thread_local bool named = false;
        if (std::exchange(named, true)) return;
        SetThreadName(isWorker ? (m_workerPrefix + std::to_string(workers++)).c_str() : m_mainName.c_str());
    }

private:
    const std::string m_mainName, m_workerPrefix;
};

SetThreadNameTBB::SetThreadNameTBB(const std::string& mainName, const std::string& workerPrefix)
    : m_observer(std::make_unique<Observer>(mainName, workerPrefix)) {}

SetThreadNameTBB::~SetThreadNameTBB() = default;

}  // namespace xUtils
