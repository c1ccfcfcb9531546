#pragma once

#include "foundation/log/TSimpleLogger.h"

/// The log of the window opened last: `tLog->writeStringToLog("...")`. Without one, lines are dropped.
struct CurrentLogName {
    explicit operator bool() const;
    std::shared_ptr<TSimpleLogger> operator->() const;
};
inline constexpr CurrentLogName tLog;

/// Opens a window's log, if the settings want one, beside those of other windows.
void InitLog(const QString& fileName);
/// Ends the named window's log, or the newest one.
void EndLog(const QString& fileName = {});
