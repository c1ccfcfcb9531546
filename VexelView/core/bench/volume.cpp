/*
 * Times the opening, turning and restoring of a large volume, and the saving and loading of a
 * project. Inputs are built ahead of each timing loop, so that the loop holds just the measured
 * work. A VTK permute and flip runs on the same volume as a yardstick for the volume's own turn.
 */
#include <benchmark/benchmark.h>
#include <vtkImageData.h>
#include <vtkImageFlip.h>
#include <vtkImagePermute.h>
#include <vtkNew.h>

#include <QTemporaryDir>

#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"

/// A head of 512 x 512 x 512 voxels, 256 MiB.
static VolumeSource Head(bool falling = false) {
    constexpr int n = 512;
    VolumeSource source;
    source.Dims = {n, n, n};
    source.Count = std::uint64_t(n) * n * n;
    source.Voxels.reset(new short[source.Count]);
    // Scatters repeatable values over the whole range of short: voxel 1 gets 2531, voxel 2 gets
    // 5062, and later ones wrap around.
    for (std::size_t i = 0; i < source.Count; ++i) source.Voxels[i] = short(i * 2654435761u >> 20);
    source.Positions.assign(3 * n, 0);
    // The z positions start at 2 * n, after all x and all y. Falling ones run from 512 down to 1,
    // rising ones from 0 to 511.
    for (int i = 0; i < n; ++i) source.Positions[2 * n + i] = falling ? n - i : i;
    return source;
}

static void Open(benchmark::State& state, bool falling) {
    const VolumeSource source = Head(falling);
    for (auto _ : state) benchmark::DoNotOptimize(TRawData::Create(source));
}
BENCHMARK_CAPTURE(Open, volume_open_in_order, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, volume_open_from_above, true)->Unit(benchmark::kMillisecond);

static void Turn(benchmark::State& state) {
    const auto volume = TRawData::Create(Head());
    // Each pass turns the result of the one before; a cube keeps its dimensions, so the work stays
    // equal.
    for (auto _ : state) benchmark::DoNotOptimize((*volume)->RotateSagittal(1));
}
BENCHMARK(Turn)->Name("volume_turn/ours")->Unit(benchmark::kMillisecond);

static void TurnWithVtk(benchmark::State& state) {
    const auto volume = TRawData::Create(Head());
    for (auto _ : state) {
        // The filters are made anew in each pass, because VTK wouldn't execute an unchanged
        // pipeline a second time.
        vtkNew<vtkImagePermute> permute;
        permute->SetInputData((*volume)->Image());
        permute->SetFilteredAxes(0, 2, 1);
        vtkNew<vtkImageFlip> flip;
        flip->SetInputConnection(permute->GetOutputPort());
        flip->SetFilteredAxis(2);
        // Nothing is computed until this call, which pulls the data through both filters.
        flip->Update();
    }
}
BENCHMARK(TurnWithVtk)->Name("volume_turn/VTK")->Unit(benchmark::kMillisecond);

static void UndoState(benchmark::State& state) {
    const auto volume = TRawData::Create(Head());
    for (auto _ : state) {
        const auto saved = (*volume)->SaveUndoState(0);
        if (!saved || !(*volume)->LoadUndoRedoState(*saved)) state.SkipWithError("no room for the state");
    }
}
BENCHMARK(UndoState)->Name("volume_undo_and_back")->Unit(benchmark::kMillisecond);

/// A plan of 200 objects with 100 values each, and a mesh of 20 MB.
static void Project(benchmark::State& state, bool json) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plan.pr");
    xVarororAzerudiDocument document;
    for (int object = 0; object < 200; ++object) {
        for (int value = 0; value < 100; ++value) {
            document.SetData(QString("COLLECTION_3D::OBJECT_%1::VALUE_%2").arg(object).arg(value), value * 0.1);
        }
    }
    const QByteArray mesh(20 << 20, 'm');
    document.SetData("MESH", mesh.constData(), mesh.size());
    // The format is a static switch, not a property of this document, so each run sets it before
    // saving.
    xVarororAzerudiDocument::SetSaveAsJson(json);
    for (auto _ : state) {
        if (!document.SaveProject(path) || !xVarororAzerudiDocument::LoadAuto(path)) state.SkipWithError("not saved");
    }
}
BENCHMARK_CAPTURE(Project, project_save_and_load_json, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Project, project_save_and_load_text, false)->Unit(benchmark::kMillisecond);
