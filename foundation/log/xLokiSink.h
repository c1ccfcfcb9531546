#pragma once

#include <spdlog/sinks/base_sink.h>

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/log/PeriodicWorker.h"

namespace logging {

/// Collects messages and hands them, once a second, to an uploader as one Loki push document.
class xLokiSink : public spdlog::sinks::base_sink<std::mutex> {
public:
    using Labels = std::vector<std::pair<std::string, std::string>>;
    struct Entry {
        std::chrono::microseconds time;  ///< since 1970
        std::string logger;
        spdlog::level::level_enum level;
        std::string text;
    };

    explicit xLokiSink(Labels labels) : m_labels(std::move(labels)) {}

    void UpdateLabels(Labels labels);
    void SetUploader(std::function<void(std::string_view)> uploader);
    void flush_buffer();

protected:
    void sink_it_(const spdlog::details::log_msg& message) override;
    void flush_() override {}

private:
    Labels m_labels;
    std::vector<Entry> m_pending;
    std::function<void(std::string_view)> m_uploader;
    std::mutex m_uploadMutex;  ///< taken before the sink's own

    PeriodicWorker m_worker{std::chrono::seconds(1), [this] { flush_buffer(); }};  ///< last: it uses the others
};

/// The JSON text of a push request with one stream.
std::string FormatLogMessages(const xLokiSink::Labels& labels, const std::vector<xLokiSink::Entry>& entries);

}  // namespace logging
