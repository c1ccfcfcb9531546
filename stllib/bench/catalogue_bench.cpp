/*
 * Times how long parseCatalogue() takes for a large catalogue, next to simdjson merely parsing the
 * same bytes, which shows how much of the time is plain JSON parsing.
 */
#include <benchmark/benchmark.h>
#include <simdjson.h>

#include "stllib/catalogue/parseCatalogue.h"
#include "stllib/catalogue/serializeCatalogue.h"
#include "stllib/tests/BigCatalogue.h"

namespace {

const QByteArray& Json() {
    // Made once, at the first call, which both benchmarks place before their timed loops.
    static const QByteArray json = *ssc::stlapi::rapidjson_serializer::serializeCatalogue(BigCatalogue(40, 20000));
    return json;
}

void Ours(benchmark::State& state) {
    const QByteArray& json = Json();
    std::optional<ssc::stlapi::STLCatalogue> catalogue;
    for (auto _ : state) {
        auto read = ssc::stlapi::simdjson_parser::parseCatalogue(json.constData(), std::size_t(json.size()));
        // The previous pass's catalogue is replaced while the clock stands, so freeing it doesn't
        // count as reading.
        state.PauseTiming();
        catalogue = std::move(read);
        state.ResumeTiming();
    }
}

void Simdjson(benchmark::State& state) {
    const QByteArray& json = Json();
    for (auto _ : state) {
        // A new parser in each pass makes the allocation of its buffers part of the time.
        simdjson::dom::parser parser;
        benchmark::DoNotOptimize(parser.parse(json.constData(), std::size_t(json.size())).error());
    }
}

}  // namespace

BENCHMARK(Ours)
    ->Name("read a catalogue of 20,000 implants/ours")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(12);
BENCHMARK(Simdjson)
    ->Name("read a catalogue of 20,000 implants/simdjson")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(12);
