#pragma once

#include <memory>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "foundation/Job.h"

/// A body that was marked elsewhere, from a volume file (see VolumeFile.h): all voxels above 0, in its place in the
/// patient, with room to grow. Give it its number before it enters the document. Any thread.
Result<std::shared_ptr<xVolumeLabel>> ImportVolumeLabelFromFile(const QString& path, TCADObjectType type,
                                                                Job& job = Job::Silent());
