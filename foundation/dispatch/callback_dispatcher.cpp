#include "foundation/dispatch/callback_dispatcher.h"

#include <QCoreApplication>
#include <QObject>

#include "foundation/dispatch/callback_event.h"

namespace xQt {

class detail::callback_dispatcher_internal
    : public callback_respondable<detail::callback_dispatcher_internal, QObject> {};

callback_dispatcher::callback_dispatcher() : m_receiver(std::make_unique<detail::callback_dispatcher_internal>()) {}

callback_dispatcher::~callback_dispatcher() {
    close();
}

void callback_dispatcher::close() {
    // Destroyed outside the lock: a dropped call may post another as its captures die.
    std::unique_ptr<detail::callback_dispatcher_internal> receiver;
    const std::unique_lock lock(m_mutex);
    receiver.swap(m_receiver);
}

bool callback_dispatcher::post(std::function<void()> call, int priority) {
    const std::lock_guard lock(m_mutex);
    if (!m_receiver) return false;
    using event = callback_event<detail::callback_dispatcher_internal>;
    QCoreApplication::postEvent(m_receiver.get(), new event([call = std::move(call)](auto*) { call(); }), priority);
    return true;
}

}  // namespace xQt
