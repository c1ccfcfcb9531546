/*
 * Reads whole files into memory and writes long blocks to a data stream, splitting both into
 * pieces that one call can take. The QByteArray overload asks FileSize first, sizes its target and
 * leaves the reading to the span overload. The two span writers hand over to the pointer version.
 */
#include "foundation/files/xFileUtilsCommon.h"

#include <QDataStream>
#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <limits>

#include "foundation/log/xLog.h"

namespace {

bool Refuse(const QString& reason) {
    logging::xGlobalLogger::GetLogger()->WriteString(reason);
    return false;
}

}  // namespace

long long xFileUtilsCommon::FileSize(const QString& path) {
    const QFileInfo info(path);
    return info.exists() ? info.size() : -1;
}

bool xFileUtilsCommon::ReadFile(const QString& path, std::span<char> buffer) {
    // At most 1 GiB a call: a file of 2.5 GiB takes at least three reads, and `done` moves on by
    // what each one delivered.
    constexpr qint64 most = 1 << 30;
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return false;
    const qint64 size = file.size();
    if (size > static_cast<qint64>(buffer.size())) return Refuse("Invalid buffer size: " + path);
    for (qint64 done = 0; done < size;) {
        // Nothing read means that the file has shrunk meanwhile.
        const qint64 read = file.read(buffer.data() + done, std::min(most, size - done));
        if (read <= 0) return Refuse("Error reading file: " + path);
        done += read;
    }
    return true;
}

bool xFileUtilsCommon::ReadFile(const QString& path, QByteArray& target) {
    const long long size = FileSize(path);
    // -1 for a missing file becomes false, 0 for an empty one true.
    if (size <= 0) return size == 0;
    if (size > std::numeric_limits<int>::max())
        return Refuse(QString("Tried to read %1 bytes into QByteArray which supports max 2^31 - 1 bytes").arg(size));
    target.resize(static_cast<int>(size));
    return ReadFile(path, std::span<char>(target.data(), static_cast<std::size_t>(size)));
}

bool xFileUtilsCommon::WriteRawData(QDataStream& stream, const char* data, long long length) {
    // Comes before the null check, because an empty span may have a null pointer.
    if (length == 0) return true;
    if (!data || length < 0) return false;
    while (length > 0) {
        // 5,000,000,000 bytes go out as two pieces of 2,147,483,647 and one of 705,032,706.
        const int piece = static_cast<int>(std::min<long long>(length, std::numeric_limits<int>::max()));
        if (stream.writeRawData(data, piece) != piece) return false;
        data += piece;
        length -= piece;
    }
    return true;
}

bool xFileUtilsCommon::WriteRawData(QDataStream& stream, std::span<const std::byte> data) {
    return WriteRawData(stream, reinterpret_cast<const char*>(data.data()), static_cast<long long>(data.size()));
}

bool xFileUtilsCommon::WriteRawData(QDataStream& stream, std::span<const char> data) {
    return WriteRawData(stream, data.data(), static_cast<long long>(data.size()));
}
