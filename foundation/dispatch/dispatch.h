#pragma once

#include "foundation/dispatch/callback_dispatcher.h"
#include "foundation/dispatch/lifetime.h"

namespace qv {

/// The program's queue to the GUI thread; empty before `main` has made its context and after it.
std::shared_ptr<xQt::callback_dispatcher> dispatcher();

/// Runs `f` later on the GUI thread, unless the tracked object has died by then. False, and `f` is
/// dropped, when the program has no queue.
template <class F>
bool dispatch(const lifetime_tracker_t* tracker, F&& f, int priority = 0) {
    const auto queue = dispatcher();
    if (!queue) return false;
    return queue->dispatch(
        [live = tracker->track_lifetime(), f = std::forward<F>(f)]() mutable {
            if (live) f();
        },
        priority);
}

/// Base of objects that receive queued calls. They are destroyed on the GUI thread.
class enable_dispatch_t : public lifetime_tracker_t {
public:
    template <class F>
    bool dispatch(F&& f, int priority = 0) const {
        return qv::dispatch(this, std::forward<F>(f), priority);
    }
};

namespace internals {
void OpenDispatcher();
void CloseDispatcher();
}  // namespace internals

}  // namespace qv
