/*
 * Marks copies of surfaces with a kind in brackets before the name and finds them again by that
 * mark. NameByKind returns the new paths in the order of `meshes` and stops with an error at the
 * first surface that can't be copied whole; copies made until then stay.
 */
#include "VexelOpen/browser/import/ImportObjects.h"

#include <QDir>
#include <QFileInfo>

#include "VexelOpen/study/import/MeshSideFiles.h"

Result<QStringList> NameByKind(const QStringList& meshes, const QString& kind, const QString& folder) {
    QStringList copies;
    for (const QString& mesh : meshes) {
        const QFileInfo info(mesh);
        const QString own = info.completeBaseName();
        QString name = '[' + kind + ']' + own;
        const QDir target(folder);
        // If "[Anatomy]lower.stl" is taken, "[Anatomy]lower 2.stl" is tried, then 3 and so on, so
        // an older surface is never overwritten.
        for (int n = 2; target.exists(name + '.' + info.suffix()); ++n)
            name = QString("[%1]%2 %3").arg(kind, own).arg(n);
        // A file that is there already counts as copied, which lets several surfaces share one
        // picture.
        const auto copy = [&](const QString& from, const QString& to) {
            return target.exists(to) || QFile::copy(from, target.filePath(to));
        };
        bool whole = copy(mesh, name + '.' + info.suffix());
        for (const QString& side : MeshSideFiles(mesh, info.path())) {
            const QFileInfo file(side);
            // Some find their pictures by their own name, others by the one that they were given.
            if (file.completeBaseName() == own) whole = copy(side, name + '.' + file.suffix()) && whole;
            // copy() stands before `&&` so that it runs even after an earlier failure, while
            // `whole` stays false.
            whole = copy(side, file.fileName()) && whole;
        }
        if (!whole) return Fail(Failure::Kind::Io, ("The file can't be read: " + mesh).toStdString());
        copies << target.filePath(name + '.' + info.suffix());
    }
    return copies;
}

QStringList FindByKind(const QString& kind, const QString& folder) {
    QStringList found;
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.stl", "*.ply", "*.obj", "*.off", "*.x3d"}, QDir::Files))
        if (file.fileName().startsWith('[' + kind + ']', Qt::CaseInsensitive)) found << file.filePath();
    return found;
}
