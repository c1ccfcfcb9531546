#pragma once

#include <functional>

#include "foundation/Job.h"
#include "foundation/Result.h"

class QString;

/// Sends a plan's implants, as a file, to the cloud server. Whoever holds the connection installs it here. Called on
/// workers.
struct DrillReports {
    std::function<bool()> isOnline = [] { return false; };
    std::function<Status(const QString& file, const QString& patient, Job&)> send;

    static DrillReports& installed();
};
