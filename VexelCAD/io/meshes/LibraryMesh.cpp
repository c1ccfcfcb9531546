#include "VexelCAD/io/meshes/LibraryMesh.h"

#include <QFile>
#include <QFileInfo>

#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "VexelCAD/library/mesh/xPolyData.h"

Result<std::shared_ptr<xPolyData>> xFileUtils::LibraryMeshLoad(const QString& path) {
    const QFileInfo file(path);
    const QString base = file.path() + '/' + file.completeBaseName();
    std::shared_ptr<xPolyData> mesh(MakePolyData());
    // Some makers write blanks where their files have underscores.
    for (const QString& name : {base, file.path() + '/' + file.completeBaseName().replace(' ', '_')}) {
        for (const char* suffix : {".expd", ".xpd"})
            if (QFile::exists(name + suffix) && PolyDataLoad(name + suffix, mesh.get(), false)) return mesh;
        if (QFile::exists(name + ".estl") && ESTLLoad(name + ".estl", mesh.get(), false)) return mesh;
        if (QFile::exists(name + ".stl") && STLLoad(name + ".stl", mesh.get(), false)) return mesh;
    }
    return Fail(Failure::Kind::BadFile, "A mesh of the library can't be read: " + path.toStdString());
}
