#pragma once

#include <cstddef>
#include <functional>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// Calls `work(i)` for every i below `count` on all cores and reports to the job. Stops early at the first
/// failure, which is returned, or when the job is cancelled.
Status ForEach(std::size_t count, const std::function<Status(std::size_t)>& work, Job& job);
