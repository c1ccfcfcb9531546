#include "VexelOpen/study/TMemoryStream.h"

#include <QFile>
#include <cstdlib>

void TMemoryStream::Free::operator()(char* p) const {
    std::free(p);
}

Status TMemoryStream::SetSize(std::int64_t bytes) {
    clear();
    if (bytes < 0) return Fail(Failure::Kind::Internal, "A volume can't have a negative size.");
    if (bytes == 0) return {};
    // calloc takes zeroed pages from the system as they are touched: no pass over the memory here.
    m_buffer.reset(static_cast<char*>(std::calloc(static_cast<std::size_t>(bytes), 1)));
    if (!m_buffer) return Fail(Failure::Kind::Internal, "Memory allocation failed!\nPlease restart the Application.");
    m_size = bytes;
    return {};
}

Status TMemoryStream::LoadFromBinFile(const QString& path, std::int64_t bytes) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Fail(Failure::Kind::Io, ("Can not open file " + path + "!").toStdString());
    TMemoryStream loaded;
    if (file.size() != bytes)
        return Fail(Failure::Kind::BadFile, ("Error reading data from file " + path + "!").toStdString());
    if (Status sized = loaded.SetSize(bytes); !sized) return sized;
    if (file.read(loaded.Memory(), bytes) != bytes)
        return Fail(Failure::Kind::Io, ("Error reading data from file " + path + "!").toStdString());
    *this = std::move(loaded);
    return {};
}

Status TMemoryStream::Write(const char* data, std::int64_t length) {
    if (length < 0 || length > m_size - m_position)
        return Fail(Failure::Kind::Internal, "The data don't fit into the volume.");
    if (length > 0) std::memcpy(m_buffer.get() + m_position, data, static_cast<std::size_t>(length));
    m_position += length;
    return {};
}

void TMemoryStream::clear() {
    m_buffer.reset();
    m_size = m_position = 0;
}
