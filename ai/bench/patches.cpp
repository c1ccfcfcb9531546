#include <benchmark/benchmark.h>

#include <filesystem>

#include "VexelCAD/library/volume/bench/peak_memory.h"
#include "ai/head/Classify.h"
#include "ai/head/Models.h"

/// The pass that finds canals, over a piece of 108 x 64 x 64 mm: two patches, each also mirrored.
namespace {

const ai::Model& Jaws() {
    static const auto model =
        ai::Models({std::filesystem::canonical("/proc/self/exe").parent_path() / "../Resources/models"})
            .Get(ai::Network::Jaws);
    return **model;
}

void Ours(benchmark::State& state) {
    const std::array size{360, 213, 213};
    std::vector<short> voxels(std::size_t(size[0]) * size[1] * size[2]);
    for (std::size_t i = 0; i < voxels.size(); ++i) voxels[i] = short(i * 7919 % 3000);
    const ai::Ct ct{voxels.data(), size, {.3, .3, .3}};
    const PeakMemory memory;
    for (auto _ : state) {
        const auto map = Classify(ct, Jaws(), {{216, 128, 128}, .5, {}}, Job::Silent(), {.mirrored = true});
        if (!map) return state.SkipWithError(map.error().text.c_str());
    }
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(Ours)->Name("canals in a CT/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void Bare(benchmark::State& state) {
    const ai::Tensor patch{{1, 1, 128, 128, 128}, std::vector<float>(128 * 128 * 128, .3f)};
    const PeakMemory memory;
    for (auto _ : state)
        for (int i = 0; i < 4; ++i)
            if (!Jaws().Run({&patch, 1})) return state.SkipWithError("The model doesn't run.");
    state.counters["peak MB"] = memory.Megabytes();
}
BENCHMARK(Bare)->Name("canals in a CT/bare runtime")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
