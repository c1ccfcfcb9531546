/*
 * Reads a file into a buffer sized beforehand and turns a failure into a message with path and
 * reason.
 */
#include "foundation/files/FileBytes.h"

#include <QFile>

Result<FileBytes> FileBytes::Read(const QString& path) {
    const auto failed = [&](const QString& why) {
        return Fail(Failure::Kind::Io, ("The file " + path + " can't be read: " + why).toStdString());
    };
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return failed(file.errorString());
    FileBytes bytes;
    bytes.m_size = static_cast<std::size_t>(file.size());
    // A plain new would throw for a huge file instead of giving null.
    bytes.m_bytes.reset(new (std::nothrow) char[bytes.m_size]);
    if (!bytes.m_bytes) return failed("there isn't enough memory");
    // One read may bring less than asked for. The size is fixed before, so bytes appended
    // meanwhile are left out; an empty file skips the loop.
    for (std::size_t done = 0; done < bytes.m_size;) {
        const qint64 read = file.read(bytes.m_bytes.get() + done, static_cast<qint64>(bytes.m_size - done));
        if (read <= 0) return failed(read < 0 ? file.errorString() : "it was cut short meanwhile");
        done += static_cast<std::size_t>(read);
    }
    return bytes;
}
