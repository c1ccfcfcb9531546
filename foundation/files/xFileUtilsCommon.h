#pragma once

#include <QByteArray>
#include <QString>
#include <cstddef>
#include <span>

class QDataStream;

/// Whole files. Failures are false and a line in the CAD module's log.
namespace xFileUtilsCommon {

/// The file's size, or -1 when there is no such file.
long long FileSize(const QString& path);

/// The whole file into the start of the buffer, which has to be large enough.
bool ReadFile(const QString& path, std::span<char> buffer);
/// An empty file leaves the target as it is.
bool ReadFile(const QString& path, QByteArray& target);

/// The same for any buffer of char that has resize, data and size.
template <class Buffer>
bool ReadFile(const QString& path, Buffer& target) requires requires {
    target.resize(std::size_t{}), target.data();
}
{
    const long long size = FileSize(path);
    if (size <= 0) return size == 0;
    target.resize(static_cast<std::size_t>(size));
    return ReadFile(path, std::span<char>(target.data(), target.size()));
}

/// Any length, in pieces that the stream can take.
bool WriteRawData(QDataStream& stream, const char* data, long long length);
bool WriteRawData(QDataStream& stream, std::span<const std::byte> data);
bool WriteRawData(QDataStream& stream, std::span<const char> data);

}  // namespace xFileUtilsCommon
