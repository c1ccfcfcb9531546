/*
 * Checks that meshes and tables in a folder can be enciphered, loaded by the mesh library while
 * enciphered, and turned back. Encrypt and Decrypt take a folder and return the paths they could
 * not deal with, so an empty list means success. Plain files are written into a temporary folder,
 * one or both calls are run, and names, bytes or polygon counts are compared.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "VexelCAD/io/meshes/LibraryMesh.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelView/cad/workflows/AssetFiles.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

// An ASSERT in a helper leaves only the helper, and the calling test goes on. The text is flushed
// when the file closes at the end of the scope.
void Write(const QString& path, const QByteArray& text) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
}

QByteArray Read(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("missing");
}

}  // namespace

TEST(AssetFiles, OfOneNameDontReplaceEachOther) {
    const Program program;
    const QTemporaryDir folder;
    ASSERT_TRUE(xFileUtils::STLWrite(folder.filePath("a.stl"), MakeCube().get()));
    ASSERT_TRUE(xFileUtils::PLYWrite(folder.filePath("a.ply"), MakeCube().get(), nullptr));
    // Expdc doesn't keep the source's suffix, so both files would end under one name. The STL file
    // is the one reported.
    EXPECT_EQ(AssetFiles::Encrypt(folder.path(), AssetFiles::Form::Expdc), QStringList{folder.filePath("a.stl")});
}

TEST(AssetFiles, AreEncipheredAndComeBackAndBadOnesAreNamed) {
    const Program program;
    const QTemporaryDir folder;
    const QString below = folder.filePath("b/c");
    QDir().mkpath(below);
    const xPolyDataPtr body = MakeCube();
    ASSERT_TRUE(xFileUtils::STLWrite(folder.filePath("body.STL"), body.get()));
    Write(below + "/list.csv", "a;b");
    Write(below + "/bad.obj", "nothing");
    const QByteArray stl = Read(folder.filePath("body.STL"));

    EXPECT_TRUE(AssetFiles::Encrypt(folder.path(), AssetFiles::Form::Estl).isEmpty());
    // Estl accepts bad.obj as it is, while Expdc has to find a mesh in it and so names it.
    EXPECT_EQ(AssetFiles::Encrypt(folder.path(), AssetFiles::Form::Expdc), QStringList{below + "/bad.obj"});
    // With the originals gone, what Decrypt brings back can't be mistaken for them.
    for (const QString& name : {folder.filePath("body.STL"), below + "/list.csv", below + "/bad.obj"})
        ASSERT_TRUE(QFile::remove(name));
    EXPECT_NE(Read(below + "/list.xcsv"), "a;b");
    EXPECT_TRUE(AssetFiles::Decrypt(folder.path()).isEmpty());
    EXPECT_EQ(Read(below + "/list.csv"), "a;b");
    EXPECT_EQ(Read(folder.filePath("body.STL")), stl);
    const auto unpacked = xFileUtils::ReadMeshFile(folder.filePath("body.stl"));
    ASSERT_TRUE(unpacked);
    EXPECT_EQ(unpacked->mesh->GetNumberOfPolys(), body->GetNumberOfPolys());

    Write(below + "/list.xcsv", "not enciphered");
    EXPECT_EQ(AssetFiles::Decrypt(folder.path()), QStringList{below + "/list.xcsv"});
}

TEST(AssetFiles, AreReadByLibrariesInEachForm) {
    const Program program;
    using AssetFiles::Form;
    for (const char* const suffix : {"stl", "obj", "ply"})
        for (const Form form : {Form::Xstl, Form::Estl, Form::Expdc}) {
            const QTemporaryDir folder;
            const QString path = folder.filePath("body.") + suffix;
            const auto write = [&](xPolyData* mesh) {
                return path.endsWith("stl")   ? xFileUtils::STLWrite(path, mesh)
                       : path.endsWith("obj") ? xFileUtils::OBJWrite(path, mesh)
                                              : xFileUtils::PLYWrite(path, mesh, nullptr);
            };
            ASSERT_TRUE(write(MakeCube().get()));
            ASSERT_TRUE(AssetFiles::Encrypt(folder.path(), form).isEmpty());
            ASSERT_TRUE(QFile::remove(path));
            // The loader is asked for body.stl whichever suffix and form lie in the folder. The
            // cube has six faces of two triangles, hence 12.
            const auto read = xFileUtils::LibraryMeshLoad(folder.filePath("body.stl"));
            ASSERT_TRUE(read) << suffix << ' ' << int(form);
            EXPECT_EQ((*read)->GetNumberOfPolys(), 12);
            EXPECT_TRUE(AssetFiles::Decrypt(folder.path()).isEmpty());
            EXPECT_TRUE(QFile::exists(form == Form::Expdc ? folder.filePath("body.stl") : path)) << suffix;
        }
}
