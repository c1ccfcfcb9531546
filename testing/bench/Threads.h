#pragma once

#include <benchmark/benchmark.h>
#include <tbb/global_control.h>

/// Limits the task pool, which VTK and ours share, to as many threads as the case's first argument says. A yardstick
/// that knows one thread only gets the same argument, so that the table sets it beside ours at both numbers.
class Threads {
public:
    explicit Threads(benchmark::State& state)
        : m_control(tbb::global_control::max_allowed_parallelism, static_cast<std::size_t>(state.range(0))) {}

private:
    tbb::global_control m_control;
};

/// Registers a case at one thread and at eight.
inline void AtOneAndEight(benchmark::internal::Benchmark* one) {
    one->ArgName("threads")->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
}
/// The same for cases that take long.
inline void Once(benchmark::internal::Benchmark* one) {
    AtOneAndEight(one);
    one->Iterations(1);
}
