#pragma once

#include <QStringList>

#include "foundation/Job.h"
#include "foundation/Result.h"

class QTemporaryDir;
class TDatabase;

/// What of a folder is the patient database. The user may keep other things beside it, which stay untouched.
namespace DatabaseFolder {

/// Its files and folders by name, the lists last: a folder without them is no database.
QStringList Entries(const QString& folder);
bool IsOne(const QString& folder);

/// A folder in `folder` for what isn't complete yet. It goes with the object, or the next time when the program ended
/// before.
QTemporaryDir Unfinished(const QString& folder);
/// Copies these entries with all below them and waits until the disk has them. What a failure leaves in `to` is
/// the caller's.
Status Copy(const QStringList& entries, const QString& from, const QString& to, Job& job);
/// Moves all of them within one disk, or none.
Status Move(const QStringList& entries, const QString& from, const QString& to);
/// Deletes the database, and the folder when nothing else is in it.
Status Remove(const QString& folder);

/// Copies the open database into another folder, which gets all of it or nothing. The old one stays.
Status moveExistingDB(TDatabase& database, const QString& to, Job& job);

}  // namespace DatabaseFolder
