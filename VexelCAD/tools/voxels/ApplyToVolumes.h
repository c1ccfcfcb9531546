#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "foundation/Job.h"

/// Computes other voxels for volumes behind the progress window, and records them as one step. `edit` gets copies.
/// After a failure nothing has changed, and the user knows why.
bool ApplyToVolumes(const std::vector<xVolumeLabel*>& labels, const QString& step,
                    const std::function<Status(vtkImageData& volume, Job& job)>& edit);

/// The selected volumes, without locked ones.
std::vector<xVolumeLabel*> GetSelectedVolumes(std::optional<TCADObjectType> type = {});
