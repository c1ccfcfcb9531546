#pragma once

#include <memory>
#include <mutex>

namespace ml {

/// Something computed from data that changes, built once for each state of the data and shared by all who read it.
/// A rebuild makes a new object, so it never pulls the old one from under a reader.
template <class T, class State = unsigned long long>
class snapshot {
public:
    /// `state` names the state of the data; build() returns a T. Threads that ask together build once. No lock is held
    /// while others can wait for it in a loop: only those who need this very object wait for its builder.
    template <class Build>
    std::shared_ptr<const T> get(const State& state, Build&& build) {
        std::shared_ptr<version> current;
        {
            const std::lock_guard lock(m_mutex);
            if (!m_current || m_current->state != state) m_current = std::make_shared<version>(state);
            current = m_current;
        }
        std::call_once(current->once, [&] { current->value = std::make_shared<const T>(build()); });
        return current->value;
    }

    /// Puts in what somebody else has brought up to date.
    void set(const State& state, std::shared_ptr<const T> value) {
        auto ready = std::make_shared<version>(state);
        std::call_once(ready->once, [&] { ready->value = std::move(value); });
        const std::lock_guard lock(m_mutex);
        m_current = std::move(ready);
    }

private:
    struct version {
        explicit version(const State& s) : state(s) {}
        const State state;
        std::once_flag once;
        std::shared_ptr<const T> value;
    };
    std::mutex m_mutex;
    std::shared_ptr<version> m_current;
};

}  // namespace ml
