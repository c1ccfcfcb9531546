/*
 * Finds and reads small files beside a scan, with empty or zero results instead of errors.
 */
#include "VexelCAD/tools/margins/FolderFiles.h"

#include <QDir>
#include <QRegularExpression>
#include <algorithm>

QFileInfoList FilesOfKind(const QString& folder, const QString& kind) {
    QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Name);
    // The complete suffix counts: "a.b.xml" has "b.xml" and drops out.
    files.erase(std::remove_if(files.begin(), files.end(),
                               [&](const QFileInfo& f) { return f.completeSuffix().toLower() != kind; }),
                files.end());
    return files;
}

QByteArray ReadWhole(const QString& path) {
    constexpr qint64 Largest = 64 << 20;
    QFile file(path);
    return file.size() <= Largest && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

int LastNumber(const QString& name) {
    // A number with a digit anywhere after it is refused: "v2_36" gives 36.
    static const QRegularExpression last(R"((\d+)(?!.*\d))");
    return last.match(name).captured(1).toInt();
}
