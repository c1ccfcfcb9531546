#pragma once

#include <QSettings>
#include <QStringList>
#include <optional>

#include "foundation/Result.h"

class TDatabase;
class QWidget;

/// What the user does with the patient database as a whole, each with its questions, its progress and its end told.
/// They return true when the lists show something else now.
namespace DatabaseTasks {

/// Where the database and its backups are.
QSettings Places();
QString BackupFolder();
/// Whether the user wants backups every few days, and with the patients or the settings alone.
bool IsPeriodic();
bool SavesPatients();
/// When the last one was made, or "never".
QString LastBackup();

/// Opens the database that was used last. When it isn't where it was, the user is asked before anything is made there;
/// nothing when he wants to end the program.
std::optional<Status> open(TDatabase& database);
/// Uses the database of another folder, or moves this one there.
bool changeFolder(TDatabase& database, QWidget* parent);
void chooseBackupFolder(QWidget* parent);
void backupNow(TDatabase& database, QWidget* parent);
/// The same when the user wants backups every few days and one is due.
void backupWhenDue(TDatabase& database, QWidget* parent);
enum class Restored { Nothing, Database, Settings };
Restored restore(TDatabase& database, QWidget* parent);
/// Every patient as a ZIP archive of their own.
void exportEachPatient(const TDatabase& database, QWidget* parent);
bool deleteAll(TDatabase& database, QWidget* parent);

}  // namespace DatabaseTasks
