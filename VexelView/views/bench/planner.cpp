/*
 * Measures four planner views with Google Benchmark: the first complete picture, one notch of the
 * wheel, and bare vtkImageReslice work to compare with it. The wheel and reslice runs share one
 * set of views, made on first use, and report processor time per iteration beside the real time.
 * The first-picture run builds views of its own from a copy of the study and reports memory. It is
 * registered first: a process's peak memory never falls, so views made by an earlier run would
 * count in its figure.
 */
#include <benchmark/benchmark.h>
#include <vtkImageData.h>
#include <vtkImageReslice.h>

#include <sys/resource.h>

#include <QApplication>
#include <QWheelEvent>
#include <fstream>

#include "VexelView/views/tests/fourviews.h"
#include "platform/graphics.h"
#include "testing/kit/screen.h"
#include "testing/phantom/head.h"

namespace {

QApplication& Application() {
    // QApplication keeps references to the count and the names, so both have to live as long as it
    // does.
    static int count = 1;
    static char name[] = "bench";
    static char* names[] = {name, nullptr};
    // A static initialiser runs once, here before the application below is made.
    static const bool prepared = [] {
        platform::PrepareGraphics();
        return true;
    }();
    (void)prepared;
    static QApplication& application = *new QApplication(count, names);  // outlives the views
    return application;
}

const phantom::Volume& Study() {
    static const phantom::Volume volume = phantom::Head().Volume({512, 512, 512}, 0.25);
    return volume;
}

/// Processor time of all threads in ms. On a busy machine it tells more than the clock.
double Work() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Seconds and microseconds both become ms: 2 s and 500000 µs give 2000 + 500 = 2500.
    return (usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) * 1e3 +
           (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e3;
}

/// Megabytes, of this process: now, or at its peak.
double Memory(const char* what) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        // For a line such as "VmRSS:   2048 kB" stod skips the blanks and stops at the unit, so
        // the result is 2.
        if (line.rfind(what, 0) == 0) return std::stod(line.substr(line.find(':') + 1)) / 1024;
    }
    // Reached when the status file can't be read or has no such line.
    return 0;
}

// The views are made on the first call and never deleted, so nothing is torn down at exit. Both
// callers fetch them before they start to measure, which keeps the building out of their figures.
FourViews& Shown() {
    Application();
    static FourViews* const views = [] {
        auto* const made = new FourViews(Load(Study()));
        kit::Show(made->Window, {1366, 768});
        made->Fit();
        kit::Settle(10000);
        return made;
    }();
    return *views;
}

/// One notch in the axial view, until all four views have their new picture.
void WheelStep(benchmark::State& state) {
    FourViews& views = Shown();
    xViewWidgetBase* const view = views.Axial->MainWidget();
    int step = 0;
    const double before = Work();
    for (auto _ : state) {
        // The direction changes every hundred notches, so the slice goes back and forth instead of
        // running off to one side: steps 1 to 99 turn by 120, 100 to 199 by -120, 200 to 299 by
        // 120 again.
        QWheelEvent event(QPointF(50, 50), view->mapToGlobal(QPoint(50, 50)), QPoint(),
                          QPoint(0, ++step / 100 % 2 ? -120 : 120), Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase,
                          false);
        QApplication::sendEvent(view, &event);
        // Works off what the notch has queued, so that it counts in the timed step.
        QApplication::processEvents();
    }
    state.counters["work_ms"] = (Work() - before) / double(state.iterations());
}

/// The slices of three views at their size on the screen, and nothing else.
void BareReslices(benchmark::State& state) {
    FourViews& views = Shown();
    vtkNew<vtkImageReslice> reslice;
    reslice->SetInputData(views.Volume()->Image());
    reslice->SetInterpolationModeToLinear();
    int step = 0;
    const double before = Work();
    for (auto _ : state) {
        ++step;
        for (TPresenterWindow2D* const window : {views.Axial, views.Coronal, views.Sagittal}) {
            const xViewWidgetBase* const view = window->MainWidget();
            const QSize size = view->DisplaySize();
            // The centres of two neighbouring pixels; the distance between them is the size of a
            // pixel in the volume.
            const VolumePoint corner = view->DisplayToWorld(0.5, 0.5), right = view->DisplayToWorld(1.5, 0.5);
            const double pixel = views::Length(right - corner);
            const VolumeVector x = view->GetWidgetTangent(), y = -view->GetWidgetViewUp(), z = views::Cross(x, y);
            const VolumePoint origin = corner + z * (step % 100);
            reslice->SetResliceAxesDirectionCosines(x.v, y.v, z.v);
            reslice->SetResliceAxesOrigin(origin.v);
            reslice->SetOutputOrigin(0, 0, 0);
            reslice->SetOutputSpacing(pixel, pixel, 1);
            reslice->SetOutputExtent(0, size.width() - 1, 0, size.height() - 1, 0, 0);
            reslice->Update();
        }
    }
    state.counters["work_ms"] = (Work() - before) / double(state.iterations());
}

/// From the volume in memory to the first complete picture of all four views, and what that takes beside one
/// copy of the voxels.
void FirstPicture(benchmark::State& state) {
    Application();
    phantom::Volume volume = Study();
    const double before = Memory("VmRSS"), voxels = double(volume.voxels.size()) * 2 / (1 << 20);
    for (auto _ : state) {
        // Moves the voxels out of the local copy, so a second iteration would have no volume left.
        // The registration therefore has to stay at one.
        FourViews views(Load(std::move(volume)));
        views.Window.resize(1366, 768);
        views.Window.show();
        views.Fit();
        while (!views.Space->Widget3D()->IsComplete()) QApplication::processEvents();
    }
    state.counters["voxels_MiB"] = voxels;
    // The peak also holds what was needed only on the way. The study and its copy are already part
    // of the value taken before.
    state.counters["more_MiB"] = Memory("VmHWM") - before;
}

}  // namespace

BENCHMARK(FirstPicture)->Name("first_picture/ours")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(WheelStep)->Name("wheel_step/ours")->Iterations(300)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(BareReslices)
    ->Name("wheel_step/vtkImageReslice")
    ->Iterations(300)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
