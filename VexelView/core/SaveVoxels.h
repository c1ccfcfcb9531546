#pragma once

#include <QString>
#include <span>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// Writes voxels without a header, whole or not at all.
Status SaveVoxels(const QString& path, std::span<const short> voxels, Job& job = Job::Silent());
