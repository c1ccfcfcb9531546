/*
 * Queues messages and turns them into one Loki push document at a time. Logging threads fill the
 * queue under the sink's mutex. The worker's flush_buffer takes the queue and a copy of the labels
 * under that same mutex, then formats and uploads with only the upload mutex held.
 */
#include "foundation/log/xLokiSink.h"

#include <nlohmann/json.hpp>

#include "foundation/log/xLogger.h"

namespace logging {

std::string FormatLogMessages(const xLokiSink::Labels& labels, const std::vector<xLokiSink::Entry>& entries) {
    using Json = nlohmann::ordered_json;
    Json stream = Json::object();
    for (const auto& [name, value] : labels) stream[name] = value;
    Json values = Json::array();
    for (const auto& entry : entries) {
        // Loki expects the time as a string of nanoseconds, so a stored 5 microseconds becomes
        // "5000".
        const auto nanoseconds = std::chrono::nanoseconds(entry.time).count();
        values.push_back({std::to_string(nanoseconds), entry.text,
                          Json{{"level", util::GetLevelString(entry.level)}, {"logger", entry.logger}}});
    }
    const Json document{{"streams", Json::array({Json{{"stream", stream}, {"values", values}}})}};
    // Replaces invalid UTF-8, so that one bad message cannot make the whole dump throw.
    return document.dump(-1, ' ', false, Json::error_handler_t::replace);
}

void xLokiSink::UpdateLabels(Labels labels) {
    const std::lock_guard lock(mutex_);
    m_labels = std::move(labels);
}

void xLokiSink::SetUploader(std::function<void(std::string_view)> uploader) {
    // The uploader belongs to the upload mutex and the labels to the sink's, so this call waits
    // for a running upload while UpdateLabels does not.
    const std::lock_guard lock(m_uploadMutex);
    m_uploader = std::move(uploader);
}

void xLokiSink::sink_it_(const spdlog::details::log_msg& message) {
    m_pending.push_back({std::chrono::duration_cast<std::chrono::microseconds>(message.time.time_since_epoch()),
                         {message.logger_name.data(), message.logger_name.size()},
                         message.level,
                         {message.payload.data(), message.payload.size()}});
}

void xLokiSink::flush_buffer() {
    const std::lock_guard uploading(m_uploadMutex);
    // Without an uploader the messages stay queued for a later round.
    if (!m_uploader) return;
    std::vector<Entry> entries;
    Labels labels;
    {
        const std::lock_guard lock(mutex_);
        if (m_pending.empty()) return;
        entries.swap(m_pending);
        labels = m_labels;
    }
    m_uploader(FormatLogMessages(labels, entries));
}

}  // namespace logging
