#pragma once

#include <functional>

#include "VexelOpen/study/SeriesReader.h"

/// Reads the volume of a saved project. `path` has no extension; `files` are the images of its series, read
/// when the project was saved without its voxels. A project without a study has one voxel.
Result<StudyVolume> ReadProject(const QString& path, const QStringList& files, Job& job = Job::Silent());

/// Whether the project's teeth are numbered in the US way; nothing when it doesn't say.
std::optional<bool> UsesUsNumbers(const QString& path);
