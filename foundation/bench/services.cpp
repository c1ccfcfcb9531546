/*
 * Measures the program's own call queue against Qt's and its logger against spdlog. Both queue
 * benchmarks hand their way of posting to Queue, which posts a batch, lets the event loop run it
 * and checks the count; both loggers write the same line to a file in the temporary directory.
 */
#include <benchmark/benchmark.h>
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>

#include <QCoreApplication>
#include <QDir>

#include "foundation/Context.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/log/xLogger.h"

namespace {

constexpr int posts = 10000;

template <class Post>
void Queue(benchmark::State& state, const Post& post) {
    // QCoreApplication keeps a reference to argc, so argc has to outlive it.
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    const Context context;
    for (auto _ : state) {
        int ran = 0;
        for (int i = 0; i < posts; ++i) post(ran);
        // The calls hold a reference to `ran`, so they have to run before this iteration ends.
        QCoreApplication::processEvents();
        if (ran != posts) state.SkipWithError("calls were lost");
    }
}

void OurQueue(benchmark::State& state) {
    const qv::enable_dispatch_t target;
    Queue(state, [&](int& ran) { target.dispatch([&ran] { ++ran; }); });
}
BENCHMARK(OurQueue)->Name("10000 queued calls/ours")->Unit(benchmark::kMillisecond);

void QtQueue(benchmark::State& state) {
    QObject target;
    // The target lives in the calling thread, where an automatic connection would call directly;
    // the queued one forces an event.
    Queue(state, [&](int& ran) {
        QMetaObject::invokeMethod(
            &target, [&ran] { ++ran; }, Qt::QueuedConnection);
    });
}
BENCHMARK(QtQueue)->Name("10000 queued calls/QMetaObject")->Unit(benchmark::kMillisecond);

const std::string line = "Loaded 512 slices of 512 x 512 voxels, 0.25 mm apart";

void OurLog(benchmark::State& state) {
    logging::xLogger logger({"bench", QDir::temp().filePath("bench-ours.txt").toStdString(), false, false, false});
    for (auto _ : state) logger.info(line);
}
BENCHMARK(OurLog)->Name("log line/ours");

void SpdLog(benchmark::State& state) {
    // The last argument empties the file left by an earlier run.
    const auto sink = std::make_shared<spdlog::sinks::basic_file_sink_mt>(
        QDir::temp().filePath("bench-spdlog.txt").toStdString(), true);
    spdlog::logger logger("bench", sink);
    // Flushes after each line; otherwise most iterations would time only a copy into the file
    // buffer.
    logger.flush_on(spdlog::level::trace);
    for (auto _ : state) logger.info(line);
}
BENCHMARK(SpdLog)->Name("log line/spdlog");

}  // namespace
