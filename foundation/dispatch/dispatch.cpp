#include "foundation/dispatch/dispatch.h"

namespace {
std::mutex holderMutex;
std::shared_ptr<xQt::callback_dispatcher> holder;
}  // namespace

std::shared_ptr<xQt::callback_dispatcher> qv::dispatcher() {
    const std::lock_guard lock(holderMutex);
    return holder;
}

void qv::internals::OpenDispatcher() {
    auto created = std::make_shared<xQt::callback_dispatcher>();
    const std::lock_guard lock(holderMutex);
    holder = std::move(created);
}

void qv::internals::CloseDispatcher() {
    std::shared_ptr<xQt::callback_dispatcher> last;
    {
        const std::lock_guard lock(holderMutex);
        last.swap(holder);
    }
    // A worker may hold it a moment longer, but its receiver has to die on this thread.
    if (last) last->close();
}
