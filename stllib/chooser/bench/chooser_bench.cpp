#include <benchmark/benchmark.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QLineEdit>
#include <QTemporaryDir>

#include "foundation/Context.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/store/STLLibraryStore.h"
#include "stllib/tests/BigCatalogue.h"

namespace {

/// 40 makers with 20,000 implants, all of them with a mesh.
struct Library {
    Library() {
        stllib::impl::store::STLLibraryStore store({folder.path(), {}, folder.filePath("meshes"), {}});
        const auto catalogue = BigCatalogue(40, 20000);
        store.saveRemoteCatalogue(catalogue);
        store.beginManifestBatch();
        for (const auto& implant : catalogue.implants)
            store.recordStlFile(quint64(implant.stlDataId), 1, "-", "one.res", 1);
        store.endManifestBatchAndFlush();
        QFile(folder.filePath("meshes/one.res")).open(QIODevice::WriteOnly);
    }
    QTemporaryDir folder;
};

void Prepare() {
    static int count = 1;
    static char name[] = "bench", *arguments[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static QApplication application(count, arguments);
    static Context context;
}

QString LibraryFolder() {
    Prepare();
    static const Library library;
    return library.folder.path();
}

void ReadLibrary(benchmark::State& state) {
    const QString folder = LibraryFolder();
    for (auto _ : state) benchmark::DoNotOptimize(STLLibraryManager(folder, {}).getCachedCollection());
}

void Open(benchmark::State& state) {
    STLLibraryManager manager(LibraryFolder(), {});
    manager.getCachedCollection();
    for (auto _ : state) {
        TSTLLibraryBaseViewer viewer(&manager);
        viewer.selectFirst();
        viewer.resize(1366, 720);
        viewer.grab();
    }
}

void Type(benchmark::State& state) {
    STLLibraryManager manager(LibraryFolder(), {});
    TSTLLibraryBaseViewer viewer(&manager);
    QLineEdit* search = viewer.ui().lineedit_search;
    bool longer = false;
    for (auto _ : state) {
        search->setText((longer = !longer) ? "4.2x1" : "4.2x");
        viewer.grab();
    }
}

}  // namespace

BENCHMARK(ReadLibrary)
    ->Name("read a library of 20,000 implants from the disk/ours")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(Open)->Name("open the chooser on 20,000 implants/ours")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Type)
    ->Name("type a letter of a size among 20,000 implants/ours")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
