/*
 * Provides two spdlog sinks, one that writes formatted lines to a file and one that passes the
 * bare message to a callback. The base class locks the sink's mutex before it calls sink_it_ or
 * flush_, so these take no lock themselves.
 */
#include "foundation/log/xLoggerSinks.h"

#include <cerrno>
#include <filesystem>

namespace logging {

xLoggerFileSink::xLoggerFileSink(const std::string& path, bool truncate) : m_path(path) {
    Open(truncate);
}

void xLoggerFileSink::Open(bool truncate) {
    const auto folder = std::filesystem::path(m_path).parent_path();
    std::error_code error;
    // A bare file name has an empty parent and needs no folder.
    if (!folder.empty()) std::filesystem::create_directories(folder, error);
    if (error) spdlog::throw_spdlog_ex("Failed creating log directory: " + error.message());
    std::unique_ptr<std::FILE, xFileCloser> opened(std::fopen(m_path.c_str(), truncate ? "wb" : "ab"));
    if (!opened) spdlog::throw_spdlog_ex("Failed opening log file: " + m_path, errno);
    // Replaced only after the new file is open, so a failed Open leaves the earlier one in use.
    m_file = std::move(opened);
}

void xLoggerFileSink::sink_it_(const spdlog::details::log_msg& message) {
    if (!m_file) return;
    spdlog::memory_buf_t line;
    formatter_->format(message, line);
    if (std::fwrite(line.data(), 1, line.size(), m_file.get()) != line.size())
        spdlog::throw_spdlog_ex("Failed writing to log file: " + m_path, errno);
}

void xLoggerFileSink::flush_() {
    if (m_file && std::fflush(m_file.get()) != 0) spdlog::throw_spdlog_ex("Failed flushing log file: " + m_path, errno);
}

void xLoggerCustomSink::sink_it_(const spdlog::details::log_msg& message) {
    // The view points into spdlog's message and ends with this call, so a callback must copy what
    // it wants to keep.
    m_callback({message.payload.data(), message.payload.size()}, message.level);
}

}  // namespace logging
