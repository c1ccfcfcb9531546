/*
 * Times saving and loading a project of ten equal meshes, beside writing and reading a plain file.
 * All runs share one temporary folder and build on each other in the order they are registered
 * below: the uncompressed save leaves case.qvbd, whose size the plain write takes over, each load
 * opens the project saved last, and the plain read needs the file of the plain write. Running only
 * some of them, or in another order, changes what is measured.
 */
#include <benchmark/benchmark.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/library/tests/shapes.h"
#include "platform/flush.h"

/// A project with 500 MB of meshes, beside the plain file operations on as many bytes.
namespace {

constexpr int kMeshes = 10;

xPolyData* Mesh() {
    static const xPolyDataPtr mesh = MakeBall(560, 30, {}, 1.5f);
    return mesh.get();
}

QString Folder() {
    static const QTemporaryDir folder;
    return folder.path();
}

std::unique_ptr<xSaveProject> Fill(bool compress) {
    auto project = std::make_unique<xSaveProject>(Folder(), "case", TMode::CAD_RECONSTRUCTION, compress);
    for (int i = 0; i < kMeshes; ++i) project->AddMesh(Mesh());
    project->AddProject("<a/>");
    return project;
}

void Save(benchmark::State& state) {
    // Builds the mesh before the timing starts.
    Mesh();
    for (auto _ : state)
        if (!Fill(state.range(0) != 0)->Close()) state.SkipWithError("not saved");
}

void PlainWrite(benchmark::State& state) {
    const std::vector<char> bytes(static_cast<std::size_t>(QFile(Folder() + "/case.qvbd").size()), 'x');
    for (auto _ : state) {
        QFile file(Folder() + "/plain");
        // QFile's own buffer has to be emptied first, since platform::Flush gets only the file's
        // name and can't see it.
        if (!file.open(QFile::WriteOnly) || file.write(bytes.data(), static_cast<qint64>(bytes.size())) < 0 ||
            !file.flush() || !platform::Flush(file.fileName().toStdString()))
            state.SkipWithError("not written");
    }
}

void Load(benchmark::State& state) {
    for (auto _ : state) {
        xLoadProject project(Folder(), "case", TMode::CAD_RECONSTRUCTION);
        bool good = project.Open(false).has_value();
        // The length of a mesh block without colors: two 8-byte counts, 12 bytes a point and 32 a
        // triangle. With 1000 points and 2000 triangles that is 76016, so the block for i = 2
        // would start at 152032.
        const long long size = 16 + 12 * Mesh()->GetNumberOfPoints() + 32 * Mesh()->GetNumberOfPolys();
        // LoadMesh stands before && so that the remaining meshes are still read after a failure.
        for (int i = 0; i < kMeshes; ++i) good = project.LoadMesh(i * size, MakePolyData().get()) && good;
        if (!good) state.SkipWithError("not loaded");
    }
}

void PlainRead(benchmark::State& state) {
    for (auto _ : state) {
        QFile file(Folder() + "/plain");
        std::vector<char> bytes(static_cast<std::size_t>(file.size()));
        if (!file.open(QFile::ReadOnly) || file.read(bytes.data(), file.size()) != file.size())
            state.SkipWithError("not read");
    }
}

BENCHMARK(Save)->Name("project_save/ours")->Arg(0)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);
BENCHMARK(PlainWrite)->Name("project_save/write")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);
BENCHMARK(Load)->Name("project_load/ours")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(PlainRead)->Name("project_load/read")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(Save)
    ->Name("project_save_compressed/ours")
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);
BENCHMARK(Load)->Name("project_load_compressed/ours")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);

}  // namespace
