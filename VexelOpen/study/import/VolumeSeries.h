#pragma once

#include <QString>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// Makes a series of CT images of a volume file that isn't DICOM, one for each slice, in an empty folder. Such files
/// name no patient: the images get an id that nobody else has.
Status WriteVolumeSeries(const QString& volume, const QString& folder, Job& job);
