#include "foundation/files/WriteFile.h"

#include <QSaveFile>

Status WriteFile(const QString& path, std::span<const std::span<const char>> pieces) {
    QSaveFile file(path);
    bool good = file.open(QIODevice::WriteOnly);
    for (const auto& piece : pieces) {
        const auto size = static_cast<qint64>(piece.size());
        good = good && file.write(piece.data(), size) == size;
    }
    // Committing alone overlooks a disk that is too full for what was still in the buffer.
    if (good && file.flush() && file.commit()) return {};
    return Fail(Failure::Kind::Io, ("Can not save file: " + path + "! " + file.errorString()).toStdString());
}

Status WriteFile(const QString& path, std::span<const char> bytes) {
    return WriteFile(path, std::span(&bytes, 1));
}
