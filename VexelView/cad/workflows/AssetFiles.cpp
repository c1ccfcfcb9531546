/*
 * Enciphers and deciphers asset files through one shared walk over a folder and its subfolders.
 * Walk collects and sorts the matching files, hands them one by one to a callback that writes the
 * result beside the source, and returns those for which the callback gave false. Encrypt and
 * Decrypt supply that callback, and each run has its own Results, which refuses a name that the
 * run has already used.
 */
#include "VexelView/cad/workflows/AssetFiles.h"

#include <QDirIterator>
#include <QSet>
#include <QTemporaryFile>
#include <functional>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/assets/ImplantLibraryXml.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "foundation/crypto/CryptoUtil.h"

namespace {

const QStringList meshes{"stl", "obj", "ply"}, others{"xml", "csv", "dll", "exe", "config"};
const QStringList enciphered{"xstl",  "xobj", "xply", "estl", "eobj", "eply",
                             "expdc", "xxml", "xcsv", "xdll", "xexe", "xconfig"};

/// `turn` gets each file, its path without the suffix, and the suffix.
QStringList Walk(const QString& folder, const QStringList& suffixes, Job& job,
                 const std::function<bool(const QString&, const QString&, const QString&)>& turn) {
    QStringList files, failed;
    // The list is complete before the first file is turned, as results land in the same folders
    // and must not be walked over too.
    for (QDirIterator it(folder, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories); it.hasNext();)
        if (const QString file = it.next(); suffixes.contains(QFileInfo(file).suffix(), Qt::CaseInsensitive))
            files << file;
    files.sort(Qt::CaseInsensitive);
    for (const QString& file : files) {
        // Files not reached after cancelling aren't returned as failed.
        if (job.IsCancelled()) break;
        const QFileInfo info(file);
        // For a/b.c.stl the callback gets the base a/b.c and the suffix stl.
        if (!turn(file, info.path() + '/' + info.completeBaseName(), info.suffix())) failed << file;
        job.Report(double(files.indexOf(file) + 1) / files.size());
    }
    return failed;
}

/// What one run has written. Files whose results would have the same name must not replace each other.
class Results {
public:
    bool Take(const QString& path) {
        if (m_taken.contains(path)) return false;
        m_taken.insert(path);
        return true;
    }

private:
    QSet<QString> m_taken;
};

/// A mesh with colours for its points becomes a PLY file.
bool Unpack(const QString& file, const QString& base, Results& results) {
    const auto read = xFileUtils::ReadMeshFile(file);
    if (!read) return false;
    const bool colours = read->mesh->GetPointData()->HasArray(xArrayNames::Colors);
    const QString path = base + (colours ? ".ply" : ".stl");
    return results.Take(path) && (colours ? xFileUtils::PLYWrite(path, read->mesh.get(), nullptr)
                                          : xFileUtils::STLWrite(path, read->mesh.get()));
}

}  // namespace

QStringList AssetFiles::Encrypt(const QString& folder, Form form, Job& job) {
    Results results;
    return Walk(folder, meshes + others, job, [&](const QString& file, const QString& base, const QString& suffix) {
        const bool mesh = meshes.contains(suffix, Qt::CaseInsensitive);
        if (mesh && form == Form::Expdc) {
            const auto read = xFileUtils::ReadMeshFile(file);
            // The old suffix is dropped here, so crown.stl and crown.obj both want crown.expdc and
            // the second one fails. The other forms keep the suffix, giving crown.xstl and
            // crown.xobj, and need no such check.
            return read && results.Take(base) && xFileUtils::PolyDataWrite(base + ".expdc", read->mesh.get(), true);
        }
        const bool own = mesh && form == Form::Estl;
        // Lives until the encryption is done, since the path used may be that of this file, which
        // is removed with the object.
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
    Results results;
    return Walk(folder, enciphered, job, [&](const QString& file, const QString& base, const QString& suffix) {
        // Must come before the test for a leading e, which would match this suffix too.
        if (suffix.toLower() == "expdc") return Unpack(file, base, results);
        const bool own = suffix.startsWith('e', Qt::CaseInsensitive);
        const QString path = base + '.' + suffix.mid(1);
        // crown.estl and crown.xstl both lead to crown.stl; the estl comes first in the sorted
        // order and takes the name, and the other is returned as failed.
        return results.Take(path) && CryptoUtil::decryptFileAes256(file.toStdString(), path.toStdString(),
                                                                   own ? CryptoUtil::GetCADESTLEncryptionPassword()
                                                                       : CryptoUtil::GetCADEncryptionPassword(),
                                                                   CryptoUtil::GetCADEncryptionAlgorithm());
    });
}
