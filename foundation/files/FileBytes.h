#pragma once

#include <QString>
#include <memory>
#include <string_view>

#include "foundation/Result.h"

/// A whole file in memory. A mapped one would end the program when somebody cuts it short while it is read, or when its
/// disk goes away.
class FileBytes {
public:
    FileBytes() = default;
    static Result<FileBytes> Read(const QString& path);

    std::string_view View() const { return {m_bytes.get(), m_size}; }

private:
    std::unique_ptr<char[]> m_bytes;
    std::size_t m_size = 0;
};
