#pragma once

#include <QStringList>
#include <functional>
#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class TDatabase;

struct ImportRequest {
    QStringList sources;  ///< files and folders; folders with all that is below them
    /// Study that receives everything. Empty: images go where their headers say, other files to the study of
    /// the images beside them.
    QString targetStudy;
    /// Images of another patient may enter `targetStudy`. Otherwise they are refused and `otherPatients` names them.
    bool acceptOtherPatient = false;
    /// Of the images take only those that lie across the patient's axis.
    bool onlyAxial = false;
    QString scanType;  ///< of a double scan: "Upper jaw", "Lower jaw" or "Anatomy DICOM"

    /// Leaves out files in whose folder no images lie, as they may be another patient's. Otherwise they go to the one
    /// whose images lie nearest.
    bool leavesUnsure = false;

    enum class Clash { Overwrite, Rename, Skip };
    struct ClashAnswer {
        Clash clash = Clash::Skip;
        QString newName;
    };
    /// Asked once for each project whose name the study has already; called on the thread of the import.
    std::function<ClashAnswer(const QString& project)> onClash;
};

struct ImportReport {
    int images = 0;       ///< image files added
    int known = 0;        ///< image files that were there already
    int projects = 0;     ///< planning projects filed
    int filesCopied = 0;  ///< files of projects, pictures and documents

    struct Refused {
        QString file;
        QString reason;  ///< a plain sentence
    };
    std::vector<Refused> refused;
    QStringList otherPatients;

    /// What `leavesUnsure` has left out, and whose it may be.
    struct Unsure {
        QString study, patientName;
        QStringList folders;  ///< import these into the study when they are this patient's
        QStringList files;
    };
    std::vector<Unsure> unsure;

    QStringList studies;  ///< ids of those that received something
    /// Where the last image went, to select it.
    QString studyId, seriesId, patientName;
};

/// Files images, projects, pictures and documents into the patient lists and their storage. Runs on a worker.
/// What can't be used is refused file by file; after a failure or a cancel nothing has been added.
Result<ImportReport> importDir(TDatabase& database, const ImportRequest& request, Job& job = Job::Silent());
