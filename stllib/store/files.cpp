/*
 * Small helpers that read, replace, set aside and hash whole files.
 */
#include "stllib/store/files.h"

#include <QCryptographicHash>
#include <QFile>

#include "foundation/files/WriteFile.h"

namespace stllib::impl::store {

std::optional<QByteArray> ReadWhole(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return std::nullopt;
    const qint64 size = file.size();
    QByteArray bytes = file.readAll();
    // `readAll` reports no error of its own, so a read that broke off shows only in the length.
    return bytes.size() == size ? std::optional(bytes) : std::nullopt;
}

bool WriteWhole(const QString& path, const QByteArray& bytes) {
    return WriteFile(path, bytes).has_value();
}

void SetAside(const QString& path) {
    const QString aside = path + QStringLiteral(".damaged");
    // `rename` doesn't overwrite, so an older ".damaged" file must go first; just the latest is
    // kept.
    if (QFile::exists(path) && (!QFile::exists(aside) || QFile::remove(aside))) QFile::rename(path, aside);
}

QString Sha256(const QByteArray& bytes) {
    return QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex());
}

}  // namespace stllib::impl::store
