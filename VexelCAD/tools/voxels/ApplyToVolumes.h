#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "foundation/Job.h"

class xMeshLabel;

/// Computes other voxels for volumes behind the progress window, and records them as one step. `edit` gets copies.
/// After a failure nothing has changed, and the user knows why.
bool ApplyToVolumes(const std::vector<xVolumeLabel*>& labels, const QString& step,
                    const std::function<Status(vtkImageData& volume, Job& job)>& edit);

/// Joins the selected volumes with meshes, and records that as a part of the open step. False when nothing was changed,
/// and the user knows why. `title` is that of the progress window.
bool MergeIntoVolumes(const std::vector<xVolumeLabel*>& labels, const std::vector<xMeshLabel*>& meshes,
                      const QString& title);

/// The selected volumes, without locked ones.
std::vector<xVolumeLabel*> GetSelectedVolumes(std::optional<TCADObjectType> type = {});
/// The same for a button of a tool. When there are none, the user is told to select some.
std::vector<xVolumeLabel*> RequireSelectedVolumes();
/// What a tool may draw on: the volume with this number, or with -1 the selected ones. Neither locked nor hidden ones.
std::vector<xVolumeLabel*> GetVolumesToDraw(int only);
/// Of several volumes the one that a place of the world is deepest in, or nearest to. Null beside all of them.
xVolumeLabel* FindVolumeAt(const std::vector<xVolumeLabel*>& volumes, const ml::vec3d& place);
