/*
 * Queues formatted log lines in memory and uploads them in batches as JSON arrays. Logging threads
 * append in sink_it_ under the sink's own mutex. The worker calls flush_buffer, which holds the
 * upload mutex throughout but the sink's mutex just long enough to take the queue, so a slow
 * upload does not hold up logging.
 */
#include "foundation/log/xLoggerServerSink.h"

#include <iostream>
#include <nlohmann/json.hpp>
#include <vector>

namespace logging {
namespace {

constexpr std::size_t uploadLimit = 0x500000;
// A program that never signs in would otherwise collect its lines for ever.
constexpr std::size_t pendingLimit = 8 * uploadLimit;

std::string BuildJsonArray(const std::vector<std::string>& items) {
    // Two brackets plus a comma for each item, one byte more than a filled array needs: two items
    // of 3 bytes reserve 10 and use 9.
    std::size_t size = 2;
    for (const auto& item : items) size += item.size() + 1;
    std::string text;
    text.reserve(size);
    text += '[';
    for (const auto& item : items) {
        if (text.size() > 1) text += ',';
        text += item;
    }
    return text += ']';
}

std::string JsonString(const std::string& line) {
    // Invalid UTF-8 in a line becomes the replacement character, where the default handler would
    // throw.
    return nlohmann::json(line).dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

}  // namespace

void xLoggerServerSink::SetUploader(std::function<void(const std::string&)> uploader,
                                    std::function<bool()> loginCheck) {
    const std::lock_guard lock(m_uploadMutex);
    m_uploader = std::move(uploader);
    m_loginCheck = std::move(loginCheck);
}

void xLoggerServerSink::sink_it_(const spdlog::details::log_msg& message) {
    spdlog::memory_buf_t line;
    m_formatter.format(message, line);
    std::string text(line.data(), line.size());
    // Removes the line break that the formatter adds, and any at the end of the message itself.
    text.erase(text.find_last_not_of("\r\n") + 1);
    m_pendingBytes += text.size();
    m_pending.push_back({{message.logger_name.data(), message.logger_name.size()}, message.level, std::move(text)});
    // Drops the oldest lines first but keeps the newest, even if it exceeds the limit alone. The
    // size is subtracted before the loop's pop_front removes the line.
    for (; m_pendingBytes > pendingLimit && m_pending.size() > 1; m_pending.pop_front())
        m_pendingBytes -= m_pending.front().line.size();
}

void xLoggerServerSink::flush_buffer() {
    const std::lock_guard uploading(m_uploadMutex);
    if (!m_loginCheck || !m_uploader) return;
    if (!m_loginCheck()) {
        // The counter starts at 15, so the 1st refusal is reported, then the 16th and the 31st.
        if (m_refusals >= 15) {
            std::cerr << "Login check failed, not uploading logs." << std::endl;
            m_refusals = 0;
        }
        ++m_refusals;
        return;
    }
    std::deque<Entry> entries;
    {
        const std::lock_guard lock(mutex_);
        entries.swap(m_pending);
        m_pendingBytes = 0;
    }

    std::vector<std::string> batch;
    std::size_t size = 2;
    const auto upload = [&] {
        if (!batch.empty()) m_uploader(BuildJsonArray(batch));
        batch.clear();
        size = 2;
    };
    for (const Entry& entry : entries) {
        // libpng complains about the colour profile of almost every picture.
        if (entry.logger == "Qt" && entry.level == spdlog::level::warn &&
            entry.line.find("] [Qt] [warning] libpng warning") != std::string::npos)
            continue;
        std::string item = JsonString(entry.line);
        // Sends the batch before an item that would push it over the limit; the 1 is the comma.
        if (!batch.empty() && size + 1 + item.size() > uploadLimit) upload();
        size += item.size() + (batch.empty() ? 0 : 1);
        batch.push_back(std::move(item));
        // Reached only by an item that is too large by itself, since a fuller batch was sent
        // above.
        if (size > uploadLimit) {
            std::cerr << "xLoggerServerSink: single log entry exceeds upload limit; sending oversized batch."
                      << std::endl;
            upload();
        }
    }
    upload();
}

}  // namespace logging
