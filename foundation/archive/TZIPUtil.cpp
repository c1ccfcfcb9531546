/*
 * Runs the ZIP jobs and turns their `ok` flag into a return code. The flag is a local variable
 * that the job writes through a reference, so the job has to be over before the function reads it
 * and returns.
 */
#include "foundation/archive/TZIPUtil.h"

#include <QCoreApplication>
#include <QDirIterator>

#include "foundation/archive/ArchiveProgress.h"
#include "foundation/jobs/xProgressBar.h"

namespace TZIPUtil {
namespace {
constexpr int kFailed = 2;
}

int compress(const QVector<QString>& paths, const QString& archivePath, bool) {
    std::vector<std::string> files;
    for (const QString& path : paths) files.push_back(path.toStdString());
    bool ok = false;
    xProgressBar::ExecuteProgress(ArchiveProgress::CreateCompress(files, archivePath.toStdString(), ok),
                                  QCoreApplication::translate("QObject", "Zipping..."), false, false, false);
    return ok ? 0 : kFailed;
}

int decompress(const QString& archivePath, const QString& folder, bool showProgress) {
    bool ok = false;
    auto job = ArchiveProgress::CreateExtract(archivePath.toStdString(), folder.toStdString(), ok);
    if (showProgress)
        xProgressBar::ExecuteProgress(std::move(job), QCoreApplication::translate("QObject", "Unzipping..."), false,
                                      false, false);
    else
        job->Execute();
    if (!ok) return kFailed;
    // The walk covers files that were in the folder before, too, and stays out of hidden ones.
    for (QDirIterator it(folder, QDir::Files, QDirIterator::Subdirectories); it.hasNext();) {
        const QString file = it.next();
        // The owner's rights are added to the present ones, so group and others keep theirs.
        QFile::setPermissions(file, QFile::permissions(file) | QFile::ReadOwner | QFile::WriteOwner);
    }
    return 0;
}

}  // namespace TZIPUtil
