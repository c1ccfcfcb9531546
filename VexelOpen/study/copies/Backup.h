#pragma once

#include <QString>

#include "foundation/Job.h"
#include "foundation/Result.h"

class TDatabase;

/// ZIP archives of what the user must not lose. Each is written whole or not at all, and put back whole or not at
/// all.
namespace Backup {

/// Begins the names of settings archives, which tells them from those of the database.
inline constexpr char settingsPrefix[] = "settings_objects_backup_";

/// The settings of this user, their own libraries and templates.
Status SaveSettings(const QString& home, const QString& archive, Job& job);
Status RestoreSettings(const QString& archive, const QString& home, Job& job);

/// The lists and everything they name.
Status SaveDatabase(TDatabase& database, const QString& archive, Job& job);
/// Puts an archive in the place of the open database, which stays in a folder beside it. Returns that folder.
Result<QString> RestoreDatabase(const QString& archive, TDatabase& database, Job& job);

}  // namespace Backup
