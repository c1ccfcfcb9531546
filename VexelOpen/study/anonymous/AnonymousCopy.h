#pragma once

#include "VexelOpen/study/anonymous/Identity.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Copies for others, which tell nobody whose they are. Neither do the names of their files.
namespace AnonymousCopy {

/// The planning project, as `newName` in an existing folder. Its pages of reports stay behind, since their pictures can
/// show the name, and so do the designs of CAD modules, which can bear it as a relief.
Status Project(const QString& folder, const QString& name, const Identity& whose, const QString& target,
               const QString& newName, Job& job = Job::Silent());
/// The images of a series, numbered, in an existing folder. Only what says how to read and place them stays beside the
/// pixels. Their identifiers become new ones, the same for all series that are copied with this `study`.
Status Series(const QString& folder, const QString& target, const QString& study, Job& job = Job::Silent());
/// A picture without what its file tells about it. The target's suffix says the format.
Status Picture(const QString& path, const QString& target);
/// A mesh without what its file tells about it.
Status Mesh(const QString& path, const QString& target);

}  // namespace AnonymousCopy
