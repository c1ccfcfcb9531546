/*
 * Loads meshes, point lists and enciphered files into objects that the caller owns. The mesh
 * loaders differ only in the format they hand to Load, which reads through ReadMeshFile. The
 * enciphered ones build on each other: LoadData fetches the bytes, one LoadEncryptedData deciphers
 * them, and the other copies the result into a QByteArray. A failure leaves the caller's object as
 * it was, because each loader writes to it only after reading has succeeded.
 */
#include "VexelCAD/io/meshes/MeshLoaders.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/xFileUtilsCommon.h"

namespace xFileUtils {
namespace {

// `format` overrides the file's own suffix. Without `clean` the target shares the arrays of the
// mesh just read, which spares a copy; with it the cleaned polygons are written into the target.
Status Load(const QString& path, const char* format, xPolyData* mesh, bool clean) {
    const Result<MeshFile> file = ReadMeshFile(path, true, format);
    if (!file) return tl::unexpected(file.error());
    if (clean)
        xMeshLibrary::CleanPolysWithoutTolerance(file->mesh.get(), mesh, true);
    else
        mesh->ShallowCopy(file->mesh.get());
    return {};
}

/// Anything that isn't a number is 0, as in the tables that people export.
float Coordinate(QString field) {
    // The quotes go first, so that blanks inside them are trimmed too. The parameter is a copy
    // because remove() alters it.
    return field.remove('"').trimmed().toFloat();
}

}  // namespace

Status STLLoad(const QString& path, xPolyData* mesh, bool clean) {
    return Load(path, "stl", mesh, clean);
}
Status OFFLoad(const QString& path, xPolyData* mesh, bool clean) {
    return Load(path, "off", mesh, clean);
}
Status XSTLLoad(const QString& path, xPolyData* mesh, bool clean) {
    return Load(path, "xstl", mesh, clean);
}
Status ESTLLoad(const QString& path, xPolyData* mesh, bool clean) {
    return Load(path, "estl", mesh, clean);
}
// `name` has no suffix and is taken from the folder of the executable, not from the working
// directory.
Status RootSTLLoad(const QString& name, xPolyData* mesh) {
    return STLLoad(QCoreApplication::applicationDirPath() + "/" + name + ".stl", mesh, false);
}

Status PolyDataLoad(const QString& path, xPolyData* mesh, bool withColors) {
    // The file's suffix decides only between the two families, and `withColors` picks the variant:
    // "a.expdc" without colours is read as "expd". Any other suffix leads to "xpdc" or "xpd".
    const bool compressed = QFileInfo(path).suffix().startsWith("expd", Qt::CaseInsensitive);
    return Load(path, compressed ? (withColors ? "expdc" : "expd") : (withColors ? "xpdc" : "xpd"), mesh, false);
}

Status TXTPointsLoad(const QString& path, vtkPoints* points) {
    QFile file(path);
    if (QFileInfo(path).suffix().toLower() != "txt" || !file.open(QFile::ReadOnly | QFile::Text))
        return Fail(Failure::Kind::Io, path.toStdString() + " can't be read.");
    std::vector<float> coordinates;
    while (!file.atEnd()) {
        const QStringList fields = QString::fromUtf8(file.readLine()).split(',');
        // Lines with fewer than three fields are skipped and further fields ignored: "1,2,3,9"
        // gives the point 1, 2, 3. So the list always holds whole triples.
        for (int i = 0; i < 3 && fields.size() >= 3; ++i) coordinates.push_back(Coordinate(fields[i]));
    }
    if (coordinates.empty()) return Fail(Failure::Kind::BadFile, path.toStdString() + " holds no points.");
    xMeshLibrary::CopyPoints(coordinates, points);
    xMeshLibrary::RemoveLastPointIfDuplicated(points);
    return {};
}

// Nothing is returned for a file that is absent, unreadable or empty. An empty password selects
// the program's general one.
std::optional<std::vector<unsigned char>> LoadEncryptedData(const QString& path, const std::string& password) {
    QByteArray file;
    if (!LoadData(path, file) || file.isEmpty()) return {};
    return CryptoUtil::decryptBytesAes256(
        reinterpret_cast<const unsigned char*>(file.constData()), static_cast<unsigned long>(file.size()),
        password.empty() ? CryptoUtil::GetCADEncryptionPassword() : password, CryptoUtil::GetCADEncryptionAlgorithm());
}

bool LoadEncryptedData(const QString& path, QByteArray& data, const std::string& password) {
    const auto plain = LoadEncryptedData(path, password);
    if (!plain) return false;
    // `data` is written only when deciphering gave some bytes.
    if (!plain->empty())
        data = QByteArray(reinterpret_cast<const char*>(plain->data()), static_cast<int>(plain->size()));
    return true;
}

// These files have a password of their own, so the general one must not be left to step in.
bool LoadESTLEncryptedData(const QString& path, QByteArray& data) {
    return LoadEncryptedData(path, data, CryptoUtil::GetCADESTLEncryptionPassword());
}

bool LoadData(const QString& path, QByteArray& data) {
    QByteArray content;
    // Folders are refused before reading, and the local buffer keeps a failed read from touching
    // `data`.
    if (!QFileInfo(path).isFile() || !xFileUtilsCommon::ReadFile(path, content)) return false;
    data = content;
    return true;
}

}  // namespace xFileUtils
