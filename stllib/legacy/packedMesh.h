#pragma once

#include <QByteArray>
#include <QFile>

namespace stllib::legacy {

/// A mesh as older libraries packed it. Empty when there is none or it is damaged.
inline QByteArray ReadPackedMesh(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {};
    // Qt expects the size before a zlib stream and takes 0 for unknown.
    return qUncompress(QByteArray(4, '\0') + file.readAll());
}

}  // namespace stllib::legacy
