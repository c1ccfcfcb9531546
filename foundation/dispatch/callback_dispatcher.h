#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <utility>

namespace xQt {

namespace detail {
class callback_dispatcher_internal;
}

/// Runs callables later on the thread that made it. Any thread may post; calls still pending when it
/// is closed or destroyed are dropped.
class callback_dispatcher {
public:
    callback_dispatcher();
    ~callback_dispatcher();
    callback_dispatcher(const callback_dispatcher&) = delete;
    callback_dispatcher& operator=(const callback_dispatcher&) = delete;

    /// `priority` is Qt's event priority. False when the dispatcher is closed.
    template <class F>
    bool dispatch(F&& f, int priority = 0) {
        // Shared, because std::function wants to copy what may only be movable.
        auto held = std::make_shared<std::decay_t<F>>(std::forward<F>(f));
        return post([held = std::move(held)] { (*held)(); }, priority);
    }

    /// Only on the thread that made it.
    void close();

private:
    bool post(std::function<void()> call, int priority);

    std::mutex m_mutex;
    std::unique_ptr<detail::callback_dispatcher_internal> m_receiver;
};

}  // namespace xQt
