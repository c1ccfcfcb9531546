/*
 * Times each pass in two ways: through Classify, with its resampling and blending, and as bare
 * runs of the model on a constant patch. The difference is what the code around the model costs. A
 * static initializer registers both for each entry of kPasses, and both report peak memory.
 */
#include <benchmark/benchmark.h>

#include <filesystem>

#include "VexelCAD/library/volume/bench/peak_memory.h"
#include "ai/head/Classify.h"
#include "ai/head/Models.h"

/// Each pass over a CT, on a piece that takes two patches.
namespace {

struct Pass {
    const char* name;
    ai::Network network;
    double spacing;  ///< mm
    bool mirrored;
};
constexpr Pass kPasses[]{{"whole head", ai::Network::Head, 1.2, false},
                         {"bone and teeth in a CT", ai::Network::Jaws, .4, false},
                         {"canals in a CT", ai::Network::Jaws, .5, true}};

std::shared_ptr<const ai::Model> Load(const Pass& pass) {
    static const ai::Models models(
        {std::filesystem::canonical("/proc/self/exe").parent_path() / "../Resources/models"});
    return models.Get(pass.network).value();
}

void Ours(benchmark::State& state, const Pass& pass) {
    const auto model = Load(pass);
    const std::array size{360, 213, 213};
    // 360 voxels of .6 steps span 216 grid steps and 213 span 127.8, so the CT just about fills
    // the grid. With patches of 128, the 216 need two, at 0 and 88.
    const double voxel = .6 * pass.spacing;
    std::vector<short> voxels(std::size_t(size[0]) * size[1] * size[2]);
    for (std::size_t i = 0; i < voxels.size(); ++i) voxels[i] = short(i * 7919 % 3000);
    const ai::Ct ct{voxels.data(), size, {voxel, voxel, voxel}};
    const PeakMemory memory;
    for (auto _ : state) {
        const auto map =
            Classify(ct, *model, {{216, 128, 128}, pass.spacing, {}}, Job::Silent(), {.mirrored = pass.mirrored});
        if (!map) return state.SkipWithError(map.error().text.c_str());
    }
    state.counters["peak MB"] = memory.Megabytes();
}

void Bare(benchmark::State& state, const Pass& pass) {
    const auto model = Load(pass);
    const ai::Tensor patch{{1, 1, 128, 128, 128}, std::vector<float>(128 * 128 * 128, .3f)};
    const PeakMemory memory;
    for (auto _ : state)
        for (int i = 0; i < (pass.mirrored ? 4 : 2); ++i)
            if (!model->Run({&patch, 1})) return state.SkipWithError("The model doesn't run.");
    state.counters["peak MB"] = memory.Megabytes();
}

const bool registered = [] {
    // Wall time is taken because the CPU time of this thread would miss work done on others.
    for (const Pass& pass : kPasses)
        for (const auto& [suffix, run] : {std::pair("/ours", &Ours), {"/bare runtime", &Bare}})
            benchmark::RegisterBenchmark((std::string(pass.name) + suffix).c_str(), run, pass)
                ->Unit(benchmark::kMillisecond)
                ->UseRealTime();
    return true;
}();

}  // namespace
