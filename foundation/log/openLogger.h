#pragma once

#include <memory>

#include "foundation/log/xLogger.h"

namespace logging {

/// A logger that writes to the console when its file can't be made: no window stays shut for a log.
std::unique_ptr<xLogger> OpenLogger(xLoggerParams params);

}  // namespace logging
