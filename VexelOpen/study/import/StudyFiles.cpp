/*
 * Copies files into a folder of one study through `StorageFiles`, whose destructor removes the
 * copies made so far when the function returns early. `Keep` comes last and makes them stay.
 */
#include "VexelOpen/study/import/StudyFiles.h"

#include <QFileInfo>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/studyNames.h"
#include "foundation/crypto/CryptoUtil.h"

namespace {

// The sizes are compared first, so files of different length needn't be read for their hash.
bool AreSame(const QFileInfo& a, const QFileInfo& b) {
    const auto hash = [](const QFileInfo& file) { return CryptoUtil::getFileHash(file.filePath().toStdString()).hash; };
    return a.size() == b.size() && hash(a) == hash(b);
}

}  // namespace

Status AddStudyFiles(const TDatabase& database, const QString& studyId, const QString& folder, const QStringList& files,
                     Job& job) {
    if (Status may = database.checkWritable(); !may) return may;
    if (!isFolderName(studyId)) return Fail(Failure::Kind::BadInput, "Select a patient first.");
    const QString target = database.folder() + "/Storage/" + studyId + '/' + folder;
    if (Status made = StorageFiles::MakeFolder(target); !made) return made;
    StorageFiles storage(database.folder());
    for (int i = 0; i < files.size(); ++i) {
        if (job.IsCancelled()) return Cancelled();
        const QFileInfo source(files[i]);
        QFileInfo copy(target + '/' + source.fileName());
        // Ends at a free name or at a file with the same content. If "a.pdf" and "a 2.pdf" both
        // hold something else, the copy becomes "a 3.pdf". Sources of the same name within one
        // call are told apart too, as the earlier copy is in place by then.
        for (int n = 2; copy.exists() && !AreSame(source, copy); ++n)
            copy.setFile(QString("%1/%2 %3.%4").arg(target, source.completeBaseName()).arg(n).arg(source.suffix()));
        if (!copy.exists())
            if (Status copied = storage.Copy(source.filePath(), copy.filePath()); !copied) return copied;
        job.Report((i + 1.0) / files.size());
    }
    if (Status flushed = storage.Flush(); !flushed) return flushed;
    return storage.Keep();
}
