#pragma once

#include <QString>

namespace platform {

/// Where programs keep a user's settings, without a separator at its end.
QString ConfigFolder();

/// Makes a folder, with its missing parents, that only this user can open. False when it can't.
bool MakePrivateFolder(const QString& folder);

/// Deletes what crashed runs of this program have left in the temporary folder, unless another one is running.
void RemoveLeftTemporaryFiles();

}  // namespace platform
