#pragma once

#include <QString>

#include "VexelView/core/VolumeSource.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// The largest series among the images in a folder and those below it.
Result<VolumeSource> ReadSeriesFolder(const QString& folder, Job& job);
