#pragma once

#include <QString>

#include "foundation/Result.h"

/// Bytes of all files below the folder.
qint64 dirSize(const QString& folder);

/// Deletes the folder and everything in it; links go, what they lead to stays. Fails with the names of what is
/// left. A folder that doesn't exist is no failure.
Status rmDir(const QString& folder);

/// Copies everything below `source`. With `overwrite` the target is replaced, otherwise it must exist and its
/// files stay.
Status copyDirectory(const QString& source, const QString& target, bool overwrite);
/// Replaces the target, leaving out the files that lie directly in `skipped`.
Status copyDirectorySkip(const QString& source, const QString& target, const QString& skipped);
