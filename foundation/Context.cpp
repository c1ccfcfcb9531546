/*
 * Creates the shared services and publishes this object through an atomic pointer, so that threads
 * can look it up without a lock.
 */
#include "foundation/Context.h"

#include "foundation/dispatch/dispatch.h"
#include "foundation/log/ModuleLogs.h"
#include "foundation/paths/Paths.h"
#include "foundation/settings/Settings.h"

namespace {
std::atomic<Context*> current{nullptr};
}

Context::Context()
    : m_settings(std::make_unique<Settings>()),
      m_paths(std::make_unique<Paths>()),
      m_logs(std::make_unique<ModuleLogs>()) {
    Q_ASSERT(!current);
    qv::internals::OpenDispatcher();
    // Published last, so that whoever finds a context finds the dispatcher open.
    current = this;
}

Context::~Context() {
    qv::internals::CloseDispatcher();
    current = nullptr;
}

Context* Context::Current() noexcept {
    return current;
}
