#pragma once

#include <spdlog/sinks/ansicolor_sink.h>

#include <string>
#include <utility>
#include <vector>

#include "foundation/log/xLogger.h"

namespace logging {

class xLoggerCustomSink;
class xLoggerFileSink;
class xLoggerServerSink;
class xLokiSink;

/// Every live logger and the outputs they share. Use it under its mutex.
struct xLoggerGlobals {
    std::vector<xLogger*> loggers;
    std::shared_ptr<xLokiSink> lokiSink;
    std::shared_ptr<xLoggerServerSink> serverSink;
    std::shared_ptr<xLoggerCustomSink> crashHandlerSink;
    std::vector<std::pair<std::string, std::shared_ptr<xLoggerFileSink>>> fileSinks;
    std::shared_ptr<spdlog::sinks::ansicolor_stdout_sink_mt> consoleSink;
    std::unique_ptr<xLogger> qtLogger;

    /// Never destroyed: logging goes on while the process ends.
    static xLoggerGlobals& GetInstance();
    static std::mutex& GetMutex();

    std::shared_ptr<xLoggerFileSink> FileSink(const std::string& path);
    xLogger::Outputs MakeOutputs(const xLoggerParams& params);
    void ChangeAll(const std::function<void(const std::string& name, xLogger::Outputs&)>& change);
};

}  // namespace logging
