#include "foundation/dispatch/callback_dispatcher.h"

#include <QCoreApplication>
#include <QObject>

#include "foundation/dispatch/callback_event.h"

// The thread sanitizer can't see that Qt's event queue hands an event over safely.
#ifdef __SANITIZE_THREAD__
extern "C" void __tsan_acquire(void*);
extern "C" void __tsan_release(void*);
#else
#define __tsan_acquire(queue) static_cast<void>(queue)
#define __tsan_release(queue) static_cast<void>(queue)
#endif

namespace xQt {

class detail::callback_dispatcher_internal
    : public callback_respondable<detail::callback_dispatcher_internal, QObject> {
public:
    bool event(QEvent* event) override {
        __tsan_acquire(this);
        return QObject::event(event);
    }
};

callback_dispatcher::callback_dispatcher() : m_receiver(std::make_unique<detail::callback_dispatcher_internal>()) {}

callback_dispatcher::~callback_dispatcher() {
    close();
}

void callback_dispatcher::close() {
    // Destroyed outside the lock: a dropped call may post another as its captures die.
    std::unique_ptr<detail::callback_dispatcher_internal> receiver;
    const std::lock_guard lock(m_mutex);
    receiver.swap(m_receiver);
}

bool callback_dispatcher::post(std::function<void()> call, int priority) {
    const std::lock_guard lock(m_mutex);
    if (!m_receiver) return false;
    using event = callback_event<detail::callback_dispatcher_internal>;
    auto* posted = new event([call = std::move(call)](auto*) { call(); });
    __tsan_release(m_receiver.get());
    QCoreApplication::postEvent(m_receiver.get(), posted, priority);
    return true;
}

}  // namespace xQt
