/*
 * Passes log lines to one handler shared by the program, and drops them while none is set.
 */
#include "foundation/xDom/xDomLogger.h"

namespace {
constexpr char logPrefix[] = "VexelSerialization";
}

std::function<void(const std::string&, xDomLogger::LogLevel)> xDomLogger::logHandler;
// Above Error, so no level up to it passes before SetHandler.
int xDomLogger::level = Error + 1;
bool xDomLogger::enabled = false;

void xDomLogger::SetHandler(std::function<void(const std::string&, LogLevel)> handler, LogLevel lowest) {
    // Tested before the move, after which the handler's state is unspecified. An empty handler
    // turns logging off.
    enabled = static_cast<bool>(handler);
    logHandler = std::move(handler);
    level = lowest;
}

void xDomLogger::ClearHandler() {
    enabled = false;
    logHandler = nullptr;
}

void xDomLogger::Log(const std::string& message, const char* tag, LogLevel line) {
    if (enabled && line >= level) logHandler(logPrefix + (tag + message), line);
}
