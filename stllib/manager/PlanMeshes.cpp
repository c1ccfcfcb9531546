/*
 * Keeps meshes as sealed files named by the SHA-256 of their plain bytes, the hash by which a plan
 * later asks for them.
 */
#include "stllib/manager/PlanMeshes.h"

#include <QDebug>
#include <QDir>
#include <QRegularExpression>

#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/files.h"

namespace stllib {

using impl::store::ReadWhole;
using impl::store::Sha256;

QString PlanMeshes::Path(const QString& sha256) const {
    return QDir(m_folder).filePath(sha256 + QStringLiteral(".res"));
}

QString PlanMeshes::Keep(const QByteArray& stl) const {
    const QString sha256 = Sha256(stl);
    // The name follows from the content, so a mesh used by many plans is written once.
    if (QFile::exists(Path(sha256))) return sha256;
    const auto sealed = m_store.compressAndEncrypt(stl);
    if (!sealed || !QDir().mkpath(m_folder) || !impl::store::WriteWhole(Path(sha256), *sealed))
        qWarning() << "A mesh can't be kept for its plan:" << Path(sha256);
    return sha256;
}

std::optional<QByteArray> PlanMeshes::Find(const QString& sha256) const {
    // The text comes from a project file and becomes part of a path.
    static const QRegularExpression digest(QStringLiteral("^[0-9a-f]{64}$"));
    if (!digest.match(sha256).hasMatch()) return std::nullopt;
    const auto sealed = ReadWhole(Path(sha256));
    auto stl = sealed ? m_store.decryptAndDecompress(*sealed) : std::nullopt;
    // The hash is of the plain bytes, so it can be checked only after unsealing. A damaged or
    // exchanged file counts as not found.
    return stl && Sha256(*stl) == sha256 ? stl : std::nullopt;
}

}  // namespace stllib
