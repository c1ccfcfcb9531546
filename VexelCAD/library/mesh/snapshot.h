#pragma once

#include <memory>
#include <mutex>

namespace ml {

/// Something computed from data that changes, built once for each state of the data and shared by all who read it.
/// A rebuild makes a new object, so it never pulls the old one from under a reader.
template <class T>
class snapshot {
public:
    /// `time` names the state of the data; build() returns a T. Threads that ask together build once. No lock is held
    /// while others can wait for it in a loop: only those who need this very object wait for its builder.
    template <class Build>
    std::shared_ptr<const T> get(unsigned long long time, Build&& build) {
        std::shared_ptr<version> current;
        {
            const std::lock_guard lock(m_mutex);
            if (!m_current || m_current->time < time) m_current = std::make_shared<version>(time);
            current = m_current;
        }
        std::call_once(current->once, [&] { current->value = std::make_shared<const T>(build()); });
        return current->value;
    }

    /// Puts in what somebody else has brought up to date.
    void set(unsigned long long time, std::shared_ptr<const T> value) {
        auto ready = std::make_shared<version>(time);
        std::call_once(ready->once, [&] { ready->value = std::move(value); });
        const std::lock_guard lock(m_mutex);
        m_current = std::move(ready);
    }

private:
    struct version {
        explicit version(unsigned long long t) : time(t) {}
        const unsigned long long time;
        std::once_flag once;
        std::shared_ptr<const T> value;
    };
    std::mutex m_mutex;
    std::shared_ptr<version> m_current;
};

}  // namespace ml
