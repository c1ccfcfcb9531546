#include "VexelView/cad/workflows/AssetFiles.h"

#include <QDirIterator>
#include <QTemporaryFile>
#include <functional>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/assets/ImplantLibraryXml.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "foundation/crypto/CryptoUtil.h"

namespace {

const QStringList meshes{"stl", "obj", "ply"}, others{"xml", "csv", "dll", "exe", "config"};
const QStringList enciphered{"xstl", "estl", "eobj", "eply", "expdc", "xxml", "xcsv", "xdll", "xexe", "xconfig"};

/// `turn` gets each file, its path without the suffix, and the suffix.
QStringList Walk(const QString& folder, const QStringList& suffixes, Job& job,
                 const std::function<bool(const QString&, const QString&, const QString&)>& turn) {
    QStringList files, failed;
    for (QDirIterator it(folder, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories); it.hasNext();)
        if (const QString file = it.next(); suffixes.contains(QFileInfo(file).suffix(), Qt::CaseInsensitive))
            files << file;
    files.sort(Qt::CaseInsensitive);
    for (const QString& file : files) {
        if (job.IsCancelled()) break;
        const QFileInfo info(file);
        if (!turn(file, info.path() + '/' + info.completeBaseName(), info.suffix())) failed << file;
        job.Report(double(files.indexOf(file) + 1) / files.size());
    }
    return failed;
}

/// A mesh with colours for its points becomes a PLY file.
bool Unpack(const QString& file, const QString& base) {
    const auto read = xFileUtils::ReadMeshFile(file);
    if (!read) return false;
    const bool colours = read->mesh->GetPointData()->HasArray(xArrayNames::Colors);
    return bool(colours ? xFileUtils::PLYWrite(base + ".ply", read->mesh.get(), nullptr)
                        : xFileUtils::STLWrite(base + ".stl", read->mesh.get()));
}

}  // namespace

QStringList AssetFiles::Encrypt(const QString& folder, Form form, Job& job) {
    return Walk(folder, meshes + others, job, [form](const QString& file, const QString& base, const QString& suffix) {
        const bool mesh = meshes.contains(suffix, Qt::CaseInsensitive);
        if (mesh && form == Form::Expdc) {
            const auto read = xFileUtils::ReadMeshFile(file);
            return read && xFileUtils::PolyDataWrite(base + ".expdc", read->mesh.get(), true);
        }
        const bool own = mesh && form == Form::Estl;
        QTemporaryFile copy;
        const bool isXml = suffix.compare("xml", Qt::CaseInsensitive) == 0;
        const QString from = isXml ? xFileUtils::PrepareImplantLibraryXmlForEncryption(file, copy) : file;
        return CryptoUtil::encryptFileAes256(
            from.toStdString(), (base + (own ? ".e" : ".x") + suffix).toStdString(),
            own ? CryptoUtil::GetCADESTLEncryptionPassword() : CryptoUtil::GetCADEncryptionPassword(),
            CryptoUtil::GetCADEncryptionAlgorithm());
    });
}

QStringList AssetFiles::Decrypt(const QString& folder, Job& job) {
    return Walk(folder, enciphered, job, [](const QString& file, const QString& base, const QString& suffix) {
        if (suffix.toLower() == "expdc") return Unpack(file, base);
        const bool own = suffix.startsWith('e', Qt::CaseInsensitive);
        return CryptoUtil::decryptFileAes256(
            file.toStdString(), (base + '.' + suffix.mid(1)).toStdString(),
            own ? CryptoUtil::GetCADESTLEncryptionPassword() : CryptoUtil::GetCADEncryptionPassword(),
            CryptoUtil::GetCADEncryptionAlgorithm());
    });
}
