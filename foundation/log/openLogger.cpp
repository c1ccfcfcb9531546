/*
 * Makes a logger and, when spdlog can't set it up, a second one that writes to the console and
 * first warns why; a failure of that one reaches the caller.
 */
#include "foundation/log/openLogger.h"

#include <spdlog/common.h>

std::unique_ptr<logging::xLogger> logging::OpenLogger(xLoggerParams params) {
    try {
        return std::make_unique<xLogger>(params);
    } catch (const spdlog::spdlog_ex& error) {
        params.file.reset();
        params.console = true;
        auto logger = std::make_unique<xLogger>(params);
        logger->warn(error.what());
        return logger;
    }
}
