#pragma once

#include <spdlog/sinks/base_sink.h>

#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace logging {

/// Writes lines to a file and makes its missing folders. Failures are spdlog's exceptions.
class xLoggerFileSink : public spdlog::sinks::base_sink<std::mutex> {
public:
    xLoggerFileSink(const std::string& path, bool truncate);
    void Open(bool truncate);

protected:
    void sink_it_(const spdlog::details::log_msg& message) override;
    void flush_() override;

private:
    struct xFileCloser {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::string m_path;
    std::unique_ptr<std::FILE, xFileCloser> m_file;
};

/// Hands each message, unformatted, to a callback.
class xLoggerCustomSink : public spdlog::sinks::base_sink<std::mutex> {
public:
    using Callback = std::function<void(std::string_view, spdlog::level::level_enum)>;
    explicit xLoggerCustomSink(Callback callback) : m_callback(std::move(callback)) {}

protected:
    void sink_it_(const spdlog::details::log_msg& message) override;
    void flush_() override {}

private:
    Callback m_callback;
};

}  // namespace logging
