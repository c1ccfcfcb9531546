/*
 * Sends each line to up to three spdlog loggers, kept together in a constant Outputs. `log` takes
 * the current set and writes without holding m_mutex, while Change swaps in an altered copy. Each
 * xLogger is also listed in the globals, under their mutex, until it is destroyed.
 */
#include "foundation/log/xLogger.h"

#include <spdlog/logger.h>

#include "foundation/log/xLoggerGlobals.h"

namespace logging {

xLogger::xLogger(const xLoggerParams& params) : m_params(params) {
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    auto& globals = xLoggerGlobals::GetInstance();
    // May throw, and comes before the listing, so that a failed logger doesn't get into the list.
    m_outputs = std::make_shared<const Outputs>(globals.MakeOutputs(params));
    globals.loggers.push_back(this);
}

xLogger::~xLogger() {
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    m_outputs->logger->flush();
    std::erase(xLoggerGlobals::GetInstance().loggers, this);
}

std::shared_ptr<const xLogger::Outputs> xLogger::Current() const {
    const std::lock_guard lock(m_mutex);
    return m_outputs;
}

void xLogger::Change(const std::function<void(Outputs&)>& change) {
    // Copying and replacing lock separately: two changes to one logger at once would lose one, so
    // callers have to take turns.
    auto changed = std::make_shared<Outputs>(*Current());
    change(*changed);
    const std::lock_guard lock(m_mutex);
    m_outputs = std::move(changed);
}

void xLogger::log(spdlog::level::level_enum level, const std::string& text, bool) {
    const auto outputs = Current();
    // As a string view the text is written as it stands, so "{}" in it isn't taken for a format.
    for (const auto& logger : {outputs->logger, outputs->lokiLogger, outputs->serverLogger})
        if (logger) logger->log(level, spdlog::string_view_t(text));
}

void xLogger::trace(const std::string& text, bool) {
    log(spdlog::level::trace, text);
}
void xLogger::debug(const std::string& text, bool) {
    log(spdlog::level::debug, text);
}
void xLogger::info(const std::string& text, bool) {
    log(spdlog::level::info, text);
}
void xLogger::warn(const std::string& text, bool) {
    log(spdlog::level::warn, text);
}
void xLogger::error(const std::string& text, bool) {
    log(spdlog::level::err, text);
}
void xLogger::critical(const std::string& text, bool) {
    log(spdlog::level::critical, text);
}

std::string_view util::GetLevelString(spdlog::level::level_enum level) {
    static constexpr std::string_view names[] = {"trace", "debug", "info", "warn", "error", "critical"};
    // `err` is 4 and gives "error"; `off`, 6, is past the table and gives "info".
    return level >= spdlog::level::trace && level <= spdlog::level::critical ? names[level] : "info";
}

}  // namespace logging
