/*
 * Finds and reads a library's mesh by its name without the suffix. All suffixes are tried in order
 * for the name as given, then for the one with underscores. A file that exists but can't be read
 * is passed over for the next candidate.
 */
#include "VexelCAD/io/meshes/LibraryMesh.h"

#include <QFile>
#include <QFileInfo>

#include "VexelCAD/io/meshes/MeshFiles.h"

Result<std::shared_ptr<xPolyData>> xFileUtils::LibraryMeshLoad(const QString& path) {
    const QFileInfo file(path);
    const QString base = file.path() + '/' + file.completeBaseName();
    // Some makers write blanks where their files have underscores.
    for (const QString& name : {base, file.path() + '/' + file.completeBaseName().replace(' ', '_')})
        for (const char* const suffix : {".expdc", ".xpdc", ".expd", ".xpd", ".ply", ".eply", ".xply", ".obj", ".eobj",
                                         ".xobj", ".estl", ".xstl", ".stl"})
            if (QFile::exists(name + suffix))
                if (auto read = ReadMeshFile(name + suffix)) return std::move(read->mesh);
    return Fail(Failure::Kind::BadFile, "A mesh of the library can't be read: " + path.toStdString());
}
