// Saving and opening a plan on a 512-cube study, beside writing and reading as many bytes plainly.
#include <benchmark/benchmark.h>

#include <QFile>
#include <QTemporaryDir>
#include <array>
#include <cmath>
#include <memory>

#include "VexelView/project/PlanFiles.h"
#include "VexelView/project/PlanSums.h"
#include "platform/flush.h"

namespace {

// 134217728 voxels of two bytes, so 256 MiB.
constexpr std::size_t kVoxels = std::size_t(512) * 512 * 512;

// Made on the first call and shared from then on, so records can point at the same block.
std::vector<short>& Voxels() {
    static std::vector<short> voxels = [] {
        std::vector<short> made(kVoxels);
        // The multiplication scatters the values, yet they are the same in every run.
        for (std::size_t i = 0; i < kVoxels; ++i) made[i] = short(i * 2654435761u >> 18);
        return made;
    }();
    return voxels;
}

/// With ten meshes of 1 MB, as implants and scans bring them.
PlanRecord Record() {
    PlanRecord record;
    QByteArray mesh(1 << 20, 0);
    // Fills the mebibyte as 262144 floats.
    for (int i = 0; i < mesh.size() / 4; ++i) reinterpret_cast<float*>(mesh.data())[i] = float(std::sin(i * 0.01));
    for (int i = 0; i < 10; ++i)
        record.Objects.SetData(QString("COLLECTION_3D::OBJECT_%1::MESH").arg(i), mesh.constData(), mesh.size());
    record.Voxels = Voxels();
    record.VoxelSum = SumOfVoxels(record.Voxels);
    return record;
}

void WritePlainly(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) return;
    file.write(reinterpret_cast<const char*>(Voxels().data()), qint64(2 * kVoxels));
    file.close();
    // Flushing is part of the measured time, as a plain write could otherwise end in the system's
    // cache.
    platform::Flush(path.toStdString());
}

// Reads over the shared voxels. They keep their values, because the file was written from them; a
// short read counts as a failure.
bool ReadPlainly(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly | QIODevice::Unbuffered) &&
           file.read(reinterpret_cast<char*>(Voxels().data()), qint64(2 * kVoxels)) == qint64(2 * kVoxels);
}

void Save(benchmark::State& state, bool again) {
    const QTemporaryDir folder;
    VoxelFile known;
    // Fills `known` before timing starts, so that the loop measures saves whose voxels are already
    // on disk.
    if (again) (void)WritePlan(folder.path(), "plan", Record(), known);
    for (auto _ : state) {
        // Forgets the voxel file, so each round is a first save.
        if (!again) known = {};
        // Building the record sums all voxels and makes the meshes, which isn't part of the
        // writing that is compared.
        state.PauseTiming();
        PlanRecord record = Record();
        state.ResumeTiming();
        if (!WritePlan(folder.path(), "plan", std::move(record), known)) state.SkipWithError("not saved");
    }
}

void Plain(benchmark::State& state) {
    const QTemporaryDir folder;
    for (auto _ : state) WritePlainly(folder.filePath("plain"));
}

void Open(benchmark::State& state) {
    // A program that has freed a large block keeps memory at hand, as it does long before a project opens.
    benchmark::DoNotOptimize(std::make_unique<std::array<char, 31 << 20>>());
    const QTemporaryDir folder;
    VoxelFile known;
    (void)WritePlan(folder.path(), "plan", Record(), known);
    for (auto _ : state) {
        // Their sum follows while the window takes up the plan.
        if (!ReadPlainly(folder.filePath("plan.prinfo")) || !ReadPlan(folder.path(), "plan").Problems.isEmpty())
            state.SkipWithError("not read");
    }
}

void PlainRead(benchmark::State& state) {
    const QTemporaryDir folder;
    // The file is written once, outside the loop, so only reading is timed.
    WritePlainly(folder.filePath("plain"));
    for (auto _ : state) ReadPlainly(folder.filePath("plain"));
}

}  // namespace

// Real time is used here and below because waiting for the disk takes hardly any processor time.
BENCHMARK_CAPTURE(Save, first, false)->Name("save/ours")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Plain)->Name("save/plain")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Save, again, true)->Name("save again/ours")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Open)->Name("open/ours")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(PlainRead)->Name("open/plain")->Unit(benchmark::kMillisecond)->UseRealTime();
