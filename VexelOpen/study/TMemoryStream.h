#pragma once

#include <cstdint>
#include <memory>

#include "foundation/Result.h"

class QString;

/// A block of memory of fixed size that holds a volume.
class TMemoryStream {
public:
    /// Drops the old content; the new one reads as zeros. Fails, and is empty then, when there is no memory.
    Status SetSize(std::int64_t bytes);
    /// Reads a file of exactly this size; otherwise the stream stays as it was.
    Status LoadFromBinFile(const QString& path, std::int64_t bytes);
    /// Appends; what doesn't fit isn't written at all.
    Status Write(const char* data, std::int64_t length);
    void clear();

    std::int64_t count() const { return m_size; }
    char* Memory() const { return m_buffer.get(); }

private:
    struct Free {
        std::size_t mapped;
        void operator()(char* p) const;
    };
    std::unique_ptr<char, Free> m_buffer;
    std::int64_t m_size = 0;
    std::int64_t m_position = 0;
};
