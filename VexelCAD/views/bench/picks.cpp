/*
 * Measures how long it takes to find what lies under the middle of a view, once with the view's
 * own Pick and once with VTK's vtkPropPicker. Both benchmarks build the same Scene, a shown window
 * with one mesh in a space view, and aim at the middle of its frame, so that their times can be
 * compared. Each tries one pick before its loop and reports an error instead of times when that
 * hits nothing.
 */
#include <benchmark/benchmark.h>
#include <vtkPropPicker.h>

#include <QApplication>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/views/xViewLayout.h"
#include "platform/graphics.h"
#include "testing/kit/screen.h"

/// What lies under the mouse, in a view of a million triangles.
namespace {

QApplication& Application() {
    // QApplication keeps a reference to the count and uses the names for as long as it lives, so
    // these are static like the application itself.
    static int count = 1;
    static char name[] = "bench";
    static char* names[] = {name, nullptr};
    static const bool prepared = (platform::PrepareGraphics(), true);
    (void)prepared;
    static QApplication& application = *new QApplication(count, names);  // outlives the views
    return application;
}

struct Scene {
    Scene() {
        auto* const column = new QVBoxLayout(&window);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            layout = made.get();
            return made;
        });
        column->addWidget(layout->GetWidget());
        layout->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        document.AddVisualObject(
            std::make_shared<xMeshLabel>("Scan", TCADObjectType::Model, 1, MakeBall(500, 30, {}, 1.5f).get()), false);
        kit::Show(window, {1000, 700});
        xDocument::GetDocumentState()->SceneRepaint(true);
        kit::Settle();
        view = layout->GetViewWidget(TViewMode::View3D);
    }
    ~Scene() { document.Destroy(); }

    // Stands before the window because members are built in their order and a QWidget needs a
    // QApplication first.
    QApplication& application = Application();
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* layout = nullptr;
    xViewWidget* view = nullptr;
};

void Pick_ours(benchmark::State& state) {
    const Scene scene;
    ml::vec3d place;
    const QSize size = scene.view->FrameSize();
    if (!scene.view->Pick(size.width() / 2, size.height() / 2, {}, place)) state.SkipWithError("nothing is there");
    for (auto _ : state) benchmark::DoNotOptimize(scene.view->Pick(size.width() / 2, size.height() / 2, {}, place));
}
BENCHMARK(Pick_ours)->Name("Pick/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void Pick_toolkit(benchmark::State& state) {
    const Scene scene;
    vtkRenderer* const renderer = scene.view->GetRenderer(TRenderingLayer::Scene)->GetVtkRenderer();
    const QSize size = scene.view->FrameSize();
    vtkNew<vtkPropPicker> picker;
    // The picker is called past the view, so the view's OpenGL context is made current here for
    // the whole loop and released after it.
    scene.view->makeCurrent();
    if (!picker->PickProp(size.width() / 2., size.height() / 2., renderer)) state.SkipWithError("nothing is there");
    for (auto _ : state) benchmark::DoNotOptimize(picker->PickProp(size.width() / 2., size.height() / 2., renderer));
    scene.view->doneCurrent();
}
BENCHMARK(Pick_toolkit)->Name("Pick/VTK")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
