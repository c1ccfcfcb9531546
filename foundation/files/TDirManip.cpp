/*
 * Deletes and copies folder trees with Qt and replaces awkward characters in file names.
 */
#include "foundation/files/TDirManip.h"

#include <QDir>
#include <QDirIterator>

void TDirManip::rmDir(const QString& folder) {
    if (folder.isEmpty()) return;
    const QDir dir(folder);
    for (const QFileInfo& entry : dir.entryInfoList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot)) {
        // isDir also holds for a link to a folder; without the second test the linked folder would
        // be emptied.
        if (entry.isDir() && !entry.isSymLink())
            rmDir(entry.absoluteFilePath());
        else
            QFile::remove(entry.absoluteFilePath());
    }
    // Takes only an empty folder, so it does nothing while a hidden file is left.
    QDir().rmdir(dir.absolutePath());
}

bool TDirManip::copyDir(const QString& source, const QString& target) {
    const QDir from(source);
    const QDir to(target);
    // Listed first, so that a target below the source doesn't copy itself.
    QFileInfoList entries;
    QDirIterator walk(source, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (walk.hasNext()) {
        walk.next();
        entries.push_back(walk.fileInfo());
    }
    bool complete = to.mkpath(".");
    for (const QFileInfo& entry : entries) {
        // From "/a" to "/t", the entry "/a/b/c.txt" becomes "/t/b/c.txt".
        const QString path = to.absoluteFilePath(from.relativeFilePath(entry.filePath()));
        if (entry.isDir())
            complete &= to.mkpath(path);
        else if (!QFileInfo::exists(path))
            complete &= QFile::copy(entry.filePath(), path);
    }
    return complete;
}

void TDirManip::validateFileName(QString& name) {
    // One character for one, so the length stays, but different names can become equal: "a.b" and
    // "a:b" both end as "a_b".
    for (QChar& character : name)
        if (QStringLiteral(".<>:|?!*\\/\"").contains(character)) character = '_';
}
