#include <benchmark/benchmark.h>
#include <vtkObject.h>

#include <QApplication>
#include <QWheelEvent>
#include <fstream>

#include "VexelView/views/tests/fourviews.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/tests/openwindow.h"
#include "platform/graphics.h"

namespace {

QApplication& Application() {
    static int count = 1;
    static char name[] = "bench";
    static char* names[] = {name, nullptr};
    static const bool prepared = [] {
        platform::PrepareGraphics();
        return true;
    }();
    (void)prepared;
    static QApplication& application = *new QApplication(count, names);  // outlives the windows
    return application;
}

phantom::Volume Study(int size = 512) {
    return phantom::Head().Volume({size, size, size}, 128.0 / size);
}

/// Megabytes of this process: now, or at its peak.
double Memory(const char* what) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.rfind(what, 0) == 0) return std::stod(line.substr(line.find(':') + 1)) / 1024;
    }
    return 0;
}

void Notch(xViewWidgetBase* view, int step) {
    QWheelEvent event(QPointF(50, 50), view->mapToGlobal(QPoint(50, 50)), QPoint(),
                      QPoint(0, step / 100 % 2 ? -120 : 120), Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(view, &event);
    QApplication::processEvents();
}

/// From the volume in memory to the first complete picture, and the memory that it takes beside the voxels. The small
/// study shows what the window takes by itself.
void OpenStudy(benchmark::State& state) {
    Application();
    const Program program;
    phantom::Volume volume = Study(int(state.range(0)));
    std::ofstream("/proc/self/clear_refs") << 5;  // the peak counts from here
    const double before = Memory("VmRSS");
    for (auto _ : state) {
        auto* const form = new TMainForm;
        (void)form->LoadRawData(SourceOf(std::move(volume)));
        form->ShowForTheFirstTime();
        while (!form->LayoutManager->Get3DWindow()->Widget3D()->IsComplete()) QApplication::processEvents();
        state.PauseTiming();
        form->LayoutManager->SetDesktopView(_MPR_3D_VIEW);
        kit::Settle();
        state.counters["more_MiB"] = Memory("VmHWM") - before;
        delete form;
        state.ResumeTiming();
    }
}

/// One notch in the axial view, until all four views have their new picture.
void WheelInWindow(benchmark::State& state) {
    Application();
    const Program program;
    OpenWindow window({1366, 768}, {512, 512, 512}, 0.25);
    window->LayoutManager->SetDesktopView(_MPR_3D_VIEW);
    kit::Settle(10000);
    int step = 0;
    for (auto _ : state) Notch(window->LayoutManager->FindImageWidget(TImageType::Axial), ++step);
}

/// The same views alone.
void WheelInBareViews(benchmark::State& state) {
    Application();
    FourViews views(Load(Study()));
    kit::Show(views.Window, {1366, 700});
    views.Fit();
    kit::Settle(10000);
    int step = 0;
    for (auto _ : state) Notch(views.Axial->MainWidget(), ++step);
}

}  // namespace

BENCHMARK(OpenStudy)
    ->Name("open_study/ours")
    ->Arg(64)
    ->Arg(512)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(WheelInWindow)->Name("wheel_window/ours")->Iterations(300)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(WheelInBareViews)
    ->Name("wheel_window/bare_views")
    ->Iterations(300)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
