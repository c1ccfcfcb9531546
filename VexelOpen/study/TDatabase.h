#pragma once

#include <QList>
#include <QStringList>
#include <memory>

#include "VexelOpen/study/DatabaseChange.h"
#include "foundation/Result.h"

struct TStudy;
struct TSeries;
struct TDoctorInfo;

/// Occasion of a backup. Only the copies of `BackupPreImport` can be restored by the program.
enum TBackupPoint { BackupPreImport = 0, BackupAddFiles = 1, BackupRegular = 2 };

/// The patient lists of one database folder: studies, series, images and doctors. The program has one
/// instance; any thread may use it.
///
/// A change is on the disk when `writeDom` returns, whatever happens to the program afterwards. A list
/// that can't be read is reported and never written, so nothing in it is lost.
class TDatabase {
public:
    TDatabase();
    ~TDatabase();
    TDatabase(const TDatabase&) = delete;
    TDatabase& operator=(const TDatabase&) = delete;

    enum class Access {
        ReadWrite,  ///< makes a new database where there is none
        Existing,   ///< the same, but fails where there is none
        Seized,     ///< also when `leftBy` names a computer: the user knows that the program doesn't run there
        ReadOnly,
    };
    /// Opens the lists of the folder; missing ones begin empty. On a failure the lists that could be read
    /// are there to be looked at, but `writeDom` refuses. A second program can open a folder only to read.
    Status initDom(const QString& folder, Access access = Access::ReadWrite);
    /// The computer on which the database was opened and, as it seems, not closed. Empty when nothing is in the way.
    QString leftBy() const;
    /// Tells this database from all others, wherever its disk is mounted. Empty when there is none in the folder.
    static QString idOf(const QString& folder);
    /// Writes the lists and lets go of the folder, so that it can be moved. Nothing can be changed until the next
    /// `initDom`.
    void close();
    /// Applies the whole change, or nothing of it.
    Status writeDom(const DatabaseChange& change);

    QString folder() const;
    /// Fails with the reason why nothing can be changed.
    Status checkWritable() const;
    bool isWritable() const { return checkWritable().has_value(); }
    /// It was opened only to be looked at.
    bool isDisc() const;
    /// Start flags of the planner; bit 0: the database can only be looked at.
    int modeWord() const;

    /// "*" as an id takes every study or series. Rows come in the order in which they were added.
    QList<TStudy> loadStudyData(const QString& study) const;
    QList<TSeries> loadSeriesData(const QString& study, const QString& series) const;
    QList<TDoctorInfo> loadDoctorData() const;
    /// Names of the image files, each behind `prefix`, ordered by image number, then name.
    QStringList loadImageData(const QString& study, const QString& series, const QString& prefix = {}) const;
    /// Fails when the study's list of images is damaged; until it is restored the study shows none.
    Status checkImages(const QString& study) const;

    bool loadStudiesDom(const QString& study) const;
    bool loadSeriesDom(const QString& study, const QString& series) const;
    bool loadDataDom(const QString& study, const QString& series, const QString& fileName) const;
    /// A copy of the row, empty when there is none.
    DatabaseRow returnStudyDom(const QString& study) const;
    DatabaseRow returnSeriesDom(const QString& study, const QString& series) const;

    /// Copies the lists into the folder "backup".
    Status backupDBFiles(TBackupPoint point);
    /// Puts the copies of the last `BackupPreImport` in place of the lists and opens them. What was there
    /// stays beside them with the suffix ".replaced".
    Status restoreDBFiles(const QString& path);

private:
    struct Data;
    std::unique_ptr<Data> m;
};
