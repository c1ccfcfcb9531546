#pragma once

#include <spdlog/pattern_formatter.h>
#include <spdlog/sinks/base_sink.h>

#include <deque>
#include <functional>
#include <string>

#include "foundation/log/PeriodicWorker.h"

namespace logging {

/// Collects lines and offers them once a minute, as JSON arrays, to an uploader.
class xLoggerServerSink : public spdlog::sinks::base_sink<std::mutex> {
public:
    /// Waits for a running upload.
    void SetUploader(std::function<void(const std::string&)> uploader, std::function<bool()> loginCheck);
    /// One upload of what is pending, if the login check allows it.
    void flush_buffer();
    /// Offers what is pending once more and ends the worker.
    void Stop() { m_worker.Stop(); }

protected:
    void sink_it_(const spdlog::details::log_msg& message) override;
    void flush_() override {}

private:
    struct Entry {
        std::string logger;
        spdlog::level::level_enum level;
        std::string line;
    };

    std::deque<Entry> m_pending;
    std::size_t m_pendingBytes = 0;
    spdlog::pattern_formatter m_formatter{"[%Y-%m-%d %H:%M:%S.%e] [%n] [%l] %v"};

    std::function<void(const std::string&)> m_uploader;
    std::function<bool()> m_loginCheck;
    std::mutex m_uploadMutex;  ///< taken before the sink's own
    int m_refusals = 15;

    PeriodicWorker m_worker{std::chrono::seconds(60), [this] { flush_buffer(); }};  ///< last: it uses the others
};

}  // namespace logging
