#pragma once

#include <cstring>
#include <span>

#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {

/// Copies bytes, large runs on the task pool.
inline void CopyBytes(const void* from, std::size_t count, void* to) {
    if (count > 0)
        ml::alg::parallel_copy(static_cast<const char*>(from), static_cast<long>(count), static_cast<char*>(to));
}

/// Walks through bytes that may end too early or state sizes that aren't true. After the first failure all fail.
class ReadCursor {
public:
    explicit ReadCursor(std::span<const char> bytes) : m_bytes(bytes) {}

    template <class T>
    T Get() {
        T value{};
        const auto bytes = Take(1, sizeof(T));
        if (!bytes.empty()) std::memcpy(&value, bytes.data(), sizeof(T));
        return value;
    }
    /// A count of elements that are at least `width` bytes long; it fails when so many can't follow.
    template <class T>
    long long Count(std::size_t width) {
        const auto count = static_cast<long long>(Get<T>());
        if (count < 0 || static_cast<std::size_t>(count) > Left() / width) m_good = false;
        return m_good ? count : 0;
    }
    std::span<const char> Take(long long count, std::size_t width) {
        if (!m_good || count < 0 || (width > 0 && static_cast<std::size_t>(count) > Left() / width)) {
            m_good = false;
            return {};
        }
        const auto taken = m_bytes.subspan(m_at, static_cast<std::size_t>(count) * width);
        m_at += taken.size();
        return taken;
    }
    std::size_t Left() const { return m_bytes.size() - m_at; }
    std::size_t At() const { return m_at; }
    bool Good() const { return m_good; }
    /// Ends a reading that went well.
    bool Finish(std::size_t* used) const {
        if (m_good && used) *used = m_at;
        return m_good;
    }

private:
    std::span<const char> m_bytes;
    std::size_t m_at = 0;
    bool m_good = true;
};

/// Writes into memory that is large enough.
class WriteCursor {
public:
    explicit WriteCursor(char* target) : m_at(target) {}

    template <class T>
    void Put(const T& value) {
        std::memcpy(m_at, &value, sizeof(T));
        m_at += sizeof(T);
    }
    void Put(const void* bytes, std::size_t count) {
        CopyBytes(bytes, count, m_at);
        m_at += count;
    }
    char* Skip(std::size_t count) { return std::exchange(m_at, m_at + count); }

private:
    char* m_at;
};

}  // namespace xFileUtils
