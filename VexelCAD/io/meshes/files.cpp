/*
 * Reads a mesh file with the reader that its suffix selects. Readers is the one table behind the
 * list of suffixes, the dialog's filter and the choice in ReadMeshFile, so a new format needs only
 * a row there. Most rows load the bytes through WithBytes and pass them to a parser, some after
 * deciphering or decompressing; cam5zip unpacks a container and joins its meshes. Inner failures
 * say only what is wrong, and ReadMeshFile adds the file's name.
 */
#include <QDir>
#include <QFile>

#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/io/meshes/enciphered.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "foundation/archive/CAM5.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/files/FileBytes.h"

namespace xFileUtils {
namespace {

// Refers to the caller's path, so it must not be kept beyond the call.
struct Request {
    const QString& path;
    bool weld;
    QString Folder() const { return QFileInfo(path).absolutePath(); }
};

/// Gives the reader the bytes of the file.
template <class Read>
Result<MeshFile> WithBytes(const QString& path, Read&& read) {
    // The bytes live only until `read` returns, so its result must not point into them.
    const auto file = FileBytes::Read(path);
    if (!file) return Fail(Failure::Kind::Io, "it can't be opened or read to its end");
    if (file->View().empty()) return Damaged("it is empty");
    return read(Bytes(file->View().data(), file->View().size()));
}

Result<MeshFile> ReadOwn(Bytes file, bool isCompressed, bool withColors) {
    // Stands outside the block because `file` is turned into a view of it, which is read further
    // down.
    xCompressionLibrary::Buffer plain;
    if (isCompressed) {
        try {
            plain = xCompressionLibrary::Decompress(std::as_bytes(file));
        } catch (const xCompressionLibrary::CompressionException& e) {
            return Damaged(e.what());
        }
        file = {reinterpret_cast<const char*>(plain.data()), plain.size()};
    }
    xPolyDataPtr mesh = MakePolyData();
    if (!LoadPolyDataFromStreamData(file, mesh.get(), withColors)) return Damaged("it ends too early or isn't sound");
    return Finish(std::move(mesh), false);
}

/// All meshes of a container as one.
Result<MeshFile> ReadCam5(const QString& path) {
    const TCAM5Decryptor container(path);
    if (container.stlFiles.isEmpty()) return Damaged("the container can't be unpacked");
    std::vector<MeshFile> files;
    std::vector<vtkPolyData*> meshes;
    for (const QString& part : container.stlFiles) {
        Result<MeshFile> file = WithBytes(part, LoadSTLFromStreamData);
        if (!file) return file;
        // The pointer stays good when the MeshFile moves into the list, as only the owning pointer
        // moves and not the mesh. The list keeps the meshes alive until they are joined.
        meshes.push_back(file->mesh.get());
        files.push_back(std::move(*file));
    }
    const QString job = LoadCAM5File(container.stlFiles);
    // A single mesh is returned as its reader left it, without joining or merging.
    if (files.size() == 1) {
        files[0].cam5File = job;
        return std::move(files[0]);
    }
    xPolyDataPtr all = MakePolyData();
    ml::vtk::poly::concat(meshes, all.get(), true);
    Result<MeshFile> result = Finish(std::move(all), true);
    if (!result) return result;
    result->cam5File = job;
    // Finish sees only the joined mesh, so what the parts lost while they were read is taken over
    // from them.
    result->invalidPointsRemoved =
        std::any_of(files.begin(), files.end(), [](const MeshFile& file) { return file.invalidPointsRemoved; });
    return result;
}

using Reader = std::function<Result<MeshFile>(const Request&)>;

// For parsers that need nothing but the bytes; a request to weld has no effect on them.
Reader Plain(Result<MeshFile> (*read)(Bytes)) {
    return [read](const Request& request) { return WithBytes(request.path, read); };
}
Reader Plain(Result<MeshFile> (*read)(Bytes, const QString&, bool)) {
    return [read](const Request& request) {
        return WithBytes(request.path, [&](Bytes file) { return read(file, request.Folder(), request.weld); });
    };
}
Reader Own(bool isCompressed, bool withColors) {
    return [=](const Request& request) {
        return WithBytes(request.path, [=](Bytes file) { return ReadOwn(file, isCompressed, withColors); });
    };
}
/// Deciphers the file first.
Reader Enciphered(Secret secret, std::function<Result<MeshFile>(Bytes, const Request&)> read) {
    // The deciphered bytes belong to the inner function, so `read` has to be done with them when
    // it returns.
    return [=](const Request& request) {
        return WithBytes(request.path, [&](Bytes file) -> Result<MeshFile> {
            const auto plain = Decipher(file, secret);
            if (!plain) return tl::unexpected(plain.error());
            return read({reinterpret_cast<const char*>(plain->data()), plain->size()}, request);
        });
    };
}

/// In the order in which a dialog should offer them.
const std::vector<std::pair<QString, Reader>>& Readers() {
    const auto stl = [](Bytes file, const Request&) { return LoadSTLFromStreamData(file); };
    const auto obj = [](Bytes file, const Request& request) {
        return LoadOBJFromStreamData(file, request.Folder(), request.weld);
    };
    const auto ply = [](Bytes file, const Request& request) {
        return LoadPLYFromStreamData(file, request.Folder(), request.weld);
    };
    // Built once, on the first call. Suffixes are in lower case because ReadMeshFile looks them up
    // that way.
    static const std::vector<std::pair<QString, Reader>> readers{
        {"stl", Plain(LoadSTLFromStreamData)},
        {"obj", Plain(LoadOBJFromStreamData)},
        {"off", Plain(LoadOFFFromStreamData)},
        {"ply", Plain(LoadPLYFromStreamData)},
        {"x3d", Enciphered(Secret::X3d, obj)},
        {"xstl", Enciphered(Secret::Cad, stl)},
        {"xobj", Enciphered(Secret::Cad, obj)},
        {"xply", Enciphered(Secret::Cad, ply)},
        {"estl", Enciphered(Secret::Mesh, stl)},
        {"eobj", Enciphered(Secret::Mesh, obj)},
        {"eply", Enciphered(Secret::Mesh, ply)},
        {"cam5zip", [](const Request& request) { return ReadCam5(request.path); }},
        {"xpd", Own(false, false)},
        {"expd", Own(true, false)},
        {"xpdc", Own(false, true)},
        {"expdc", Own(true, true)},
    };
    return readers;
}

}  // namespace

const QStringList& MeshFileSuffixes() {
    static const QStringList suffixes = [] {
        // Keeps the table's order, since ReadMeshFile uses a position in this list as an index
        // into Readers.
        QStringList all;
        for (const auto& [suffix, reader] : Readers()) all << suffix;
        return all;
    }();
    return suffixes;
}

QString MeshFileFilter(const QString& title) {
    QStringList patterns;
    // Both spellings, "*.stl *.STL", for systems whose file names tell capitals apart.
    for (const QString& suffix : MeshFileSuffixes()) patterns << "*." + suffix << "*." + suffix.toUpper();
    return title + " (" + patterns.join(' ') + ')';
}

Result<MeshFile> ReadMeshFile(const QString& path, bool weld, const QString& format) {
    // A given format overrules the suffix and is compared as it is, so it must be in lower case
    // and without a dot.
    const QString suffix = format.isEmpty() ? QFileInfo(path).suffix().toLower() : format;
    const int kind = MeshFileSuffixes().indexOf(suffix);
    Result<MeshFile> result = kind < 0 ? Damaged("it is no mesh file") : Readers()[kind].second({path, weld});
    if (result) return result;
    const std::string name = QFileInfo(path).fileName().toStdString();
    // Keeps the kind of failure and completes the sentence: "part.stl can't be read: it is empty."
    return Fail(result.error().kind, name + " can't be read: " + result.error().text + ".");
}

}  // namespace xFileUtils
