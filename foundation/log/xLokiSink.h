#pragma once

#include <spdlog/sinks/base_sink.h>

#include <condition_variable>
#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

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

    explicit xLokiSink(Labels labels);
    ~xLokiSink() override;

    void UpdateLabels(Labels labels);
    void SetUploader(std::function<void(std::string_view)> uploader);
    void flush_buffer();

protected:
    void sink_it_(const spdlog::details::log_msg& message) override;
    void flush_() override {}

private:
    void Work();

    Labels m_labels;
    std::vector<Entry> m_pending;
    std::function<void(std::string_view)> m_uploader;
    std::mutex m_uploadMutex;  ///< taken before the sink's own

    bool m_stop = false;
    std::condition_variable m_wakeUp;
    std::mutex m_wakeMutex;
    std::thread m_worker;
};

/// The JSON text of a push request with one stream.
std::string FormatLogMessages(const xLokiSink::Labels& labels, const std::vector<xLokiSink::Entry>& entries);

}  // namespace logging
