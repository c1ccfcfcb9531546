/*
 * Finds the job description that belongs to a set of mesh files. It reads the .cam5 files in the
 * folder of the first mesh and returns the text of the one whose attachment list names the most of
 * them.
 */
#include <QDir>
#include <QFile>

#include "VexelCAD/io/meshes/MeshFiles.h"

namespace {

/// How many of its attachments are among the files.
int CountMatches(const QString& job, const QStringList& files) {
    const int start = job.indexOf("<Attachments>"), end = job.lastIndexOf("</Attachments>");
    // A missing closing tag gives -1 and ends here too.
    if (start < 0 || end < start) return 0;
    int matches = 0;
    const int begin = start + static_cast<int>(std::strlen("<Attachments>"));
    for (const QString& line : job.mid(begin, end - begin).split('\n')) {
        const QFileInfo attachment(line.trimmed());
        if (attachment.completeBaseName().isEmpty() || attachment.completeSuffix().isEmpty()) continue;
        matches += std::any_of(files.begin(), files.end(), [&](const QString& file) {
            // The files may be full paths, so the attachment's name need only occur in them.
            return file.contains(attachment.fileName(), Qt::CaseInsensitive);
        });
    }
    return matches;
}

}  // namespace

QString xFileUtils::LoadCAM5File(const QStringList& files) {
    if (files.isEmpty()) return {};
    QString best;
    int most = 0;
    for (const QFileInfo& entry : QFileInfo(files[0]).absoluteDir().entryInfoList(QDir::Files | QDir::Hidden)) {
        QFile file(entry.filePath());
        if (entry.completeSuffix().toLower() != "cam5" || !file.open(QFile::ReadOnly)) continue;
        const QString job = QString::fromUtf8(file.readAll().constData());
        // On a tie the earlier file stays, and one without matches is never taken, so the result
        // can be empty.
        if (const int matches = CountMatches(job, files); matches > most) {
            most = matches;
            best = job;
        }
    }
    return best;
}
