/*
 * Keeps a volume in pages mapped straight from the system. SetSize fixes the capacity and puts the
 * write position back to 0, Write fills the block from there, and LoadFromBinFile fills a second
 * stream that replaces this one only once the whole file has been read.
 */
#include "VexelOpen/study/TMemoryStream.h"

#include <sys/mman.h>
#include <unistd.h>

#include <QFile>

void TMemoryStream::Free::operator()(char* p) const {
    ::munmap(p, mapped);
}

Status TMemoryStream::SetSize(std::int64_t bytes) {
    // Gives the old block back first, so two volumes needn't fit at once, and a failure below
    // leaves the stream empty.
    clear();
    if (bytes < 0) return Fail(Failure::Kind::Internal, "A volume can't have a negative size.");
    if (bytes == 0) return {};
    const auto noMemory = Fail(Failure::Kind::Internal, "Memory allocation failed!\nPlease restart the Application.");
    // The system promises more than it has and ends the program later.
    const std::int64_t physical = std::int64_t{::sysconf(_SC_PHYS_PAGES)} * ::sysconf(_SC_PAGESIZE);
    if (bytes > physical) return noMemory;
    const auto size = static_cast<std::size_t>(bytes);
    void* memory = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return noMemory;
    // Fetched in small pages a large volume costs more time than reading its files.
    ::madvise(memory, size, MADV_HUGEPAGE);
    // munmap needs the length again, so it travels with the pointer.
    m_buffer = {static_cast<char*>(memory), Free{size}};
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
    // Compared with the room left, so no sum can overflow: with size 10 and position 8, a length
    // of 3 exceeds 2 and fails, and the position stays 8.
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
