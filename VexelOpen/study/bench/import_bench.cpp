/*
 * Times the import of 500 DICOM files into a patient database, once with empty lists and once with
 * 100,000 images listed already. Import fills the lists in a temporary home and closes that
 * database. Each round then opens a fresh one, runs importDir on the clock, and takes the imported
 * study out again with the clock paused, so that the next round starts from the same state. The
 * source files are written at first use and shared by both runs.
 */
#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/importDir.h"
#include "VexelOpen/study/studyFolders.h"
#include "testing/phantom/dicom.h"

namespace {

/// 500 files of half a megabyte.
const QString& Source() {
    static const QTemporaryDir folder;
    static const QString path = [] {
        phantom::Volume volume;
        volume.grid.size = {512, 512, 500};
        // A slice has 512 x 512 voxels of two bytes, which makes 524,288 bytes.
        volume.voxels.resize(std::size_t{512} * 512 * 500, 100);
        if (!phantom::WriteDicom(folder.path().toStdString(), volume)) std::abort();
        return folder.path();
    }();
    return path;
}

/// Images of other patients, 500 in each of their studies.
bool Fill(TDatabase& database, int images) {
    DatabaseChange change;
    for (int i = 0; i < images; ++i) {
        DatabaseRow row;
        // Image 1234, for example, lands in study2 with instance number 234; 100,000 images make
        // 200 studies.
        row.setKeyValue("study_instance_UID", QString("study%1").arg(i / 500));
        row.setKeyValue("series_instance_UID", "series");
        row.setKeyValue("image_filename", QString("0123456789abcdef%1.dcm").arg(i, 16));
        row.setKeyValue("image_instance_number", QString::number(i % 500));
        change.addNodeToDom(row);
    }
    return images == 0 || (database.writeDom(change) && database.backupDBFiles(BackupRegular));
}

/// Each import finds the database as the program does when it starts.
void Import(benchmark::State& state, int listed) {
    const QTemporaryDir home;
    {
        // This database ends with the block, before the rounds open the same folder themselves.
        TDatabase database;
        if (!database.initDom(home.path()) || !Fill(database, listed)) state.SkipWithError("no lists");
    }
    ImportRequest request;
    request.sources << Source();
    for (auto _ : state) {
        state.PauseTiming();
        auto database = std::make_unique<TDatabase>();
        if (!database->initDom(home.path())) state.SkipWithError("no lists");
        state.ResumeTiming();
        const auto report = importDir(*database, request);
        state.PauseTiming();
        if (!report || report->images != 500) return state.SkipWithError("not imported");
        DatabaseChange change;
        change.removeImagesDom(report->studyId, "*");
        change.removeSeriesDom(report->studyId, "*");
        change.removeStudyDom(report->studyId);
        // Both the copied files and the rows have to go, or the next round would import a study
        // that is there already.
        if (!rmDir(home.filePath("Storage/" + report->studyId)) || !database->writeDom(change))
            state.SkipWithError("not removed");
        // Closed while the clock is paused, so that only the import counts.
        database.reset();
        state.ResumeTiming();
    }
}

// Real time includes waiting for the disk, which processor time would leave out.
const auto* a = benchmark::RegisterBenchmark("import 500 files/ours", Import, 0) -> Unit(benchmark::kMillisecond)
                    -> UseRealTime() -> Iterations(20);
const auto* b = benchmark::RegisterBenchmark("import 500 files/ours_100000_images_listed", Import, 100'000)
                    -> Unit(benchmark::kMillisecond) -> UseRealTime() -> Iterations(20);

}  // namespace
