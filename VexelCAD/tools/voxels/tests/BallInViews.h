/*
 * A test fixture that shows a ball-shaped volume in a window with four views and lets tests work
 * on it with the mouse. The constructor registers the tools, builds the document and its views,
 * and selects the ball. A test then calls Start with a tool number, draws with Stroke and compares
 * Volume before and after.
 */
#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QHBoxLayout>
#include <QMouseEvent>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/tests/Ball.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/base/ToolPanelInput.h"
#include "VexelCAD/tools/voxels/VoxelTools.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

inline constexpr double radius = 8;

/// A CT of the ball.
inline vtkSmartPointer<vtkImageData> MakeCt() {
    const auto image = vtkSmartPointer<vtkImageData>::New();
    MakeBall(image, radius, 0.5);
    auto* const voxels = static_cast<float*>(image->GetScalarPointer());
    // Turns the graded values into two levels, 1500 inside and 0 elsewhere, so the ball has a
    // sharp edge.
    for (long i = 0; i < image->GetNumberOfPoints(); ++i) voxels[i] = voxels[i] > 0 ? 1500 : 0;
    return image;
}

struct BallInViews : testing::Test {
    BallInViews() {
        // Comes first, so that the factories are there before any test calls Start.
        RegisterVoxelTools();
        auto* const row = new QHBoxLayout(&window);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, &ct);
            // Only a plain pointer is kept, as the layout itself is handed over to the document.
            views = made.get();
            return made;
        });
        input.emplace(*xDocument::GetInputMode());
        row->addWidget(new TActiveToolWidget(&window));
        row->addWidget(views->GetWidget(), 1);
        views->SetViewLayout(TViewLayout(xViewLayouts::Quarters));
        const auto object =
            std::make_shared<xVolumeLabel>("Ball", TCADObjectType::Generic, document.GetFirstAvailableObjectId());
        // The local shared pointer ends with the constructor. From then on the label is valid only
        // as long as the document holds the object.
        label = object.get();
        MakeBall(label->GetVolume(), radius, 0.3);
        label->Reconstruct();
        label->Set2DFillType(TVolume2DFillType::OutlineArea);
        document.AddVisualObject(object, false);
        xSelection selection;
        selection.Add(label);
        // Tools that get no volume through parameters find the ball through this selection.
        document.SetSelection(selection, nullptr, false);
        kit::Show(window, {1300, 800});
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    ~BallInViews() override {
        // The panel input was made from the document's input mode, so it has to go before the
        // document is destroyed.
        input.reset();
        document.Destroy();
    }

    // Takes numbers as in the table of brushes, such as 28 for Add. A refused tool fails the test
    // but doesn't stop it.
    void Start(int tool) const { EXPECT_TRUE(xDocument::GetInputMode()->SetTool(TTool(tool))); }
    /// From one place of a view to another, in mm from its middle. `held` is called before the button is let go.
    void Stroke(TViewMode mode, QPointF from, QPointF to, const char* picture = nullptr,
                const std::function<void()>& held = {}) const {
        xViewWidget* const view = views->GetViewWidget(mode);
        // Pixels per mm, since the parallel scale is half the height of the view in the world. A
        // view 400 high with a scale of 20 gives 10, so the place (3, 2) lies 30 pixels right of
        // the middle and 20 above it.
        const double scale = view->height() / 2. / view->GetCamera()->GetParallelScale();
        const auto send = [&](QEvent::Type type, double part) {
            const QPointF place = from + part * (to - from);
            const QPoint at =
                view->rect().center() + QPoint(std::lround(place.x() * scale), std::lround(-place.y() * scale));
            // Qt reports the buttons that are still down after the event, so a release carries
            // none.
            QMouseEvent event(type, at, view->mapToGlobal(at), Qt::LeftButton,
                              type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
            QCoreApplication::sendEvent(view, &event);
        };
        send(QEvent::MouseButtonPress, 0);
        // Ten even moves, the last of them at the end point, so the release adds no way of its
        // own.
        for (int i = 1; i <= 10; ++i) send(QEvent::MouseMove, i / 10.);
        kit::Settle();
        if (picture) kit::Save(const_cast<QWidget&>(window), picture);
        if (held) held();
        send(QEvent::MouseButtonRelease, 1);
        kit::Settle();
    }
    double Volume() const {
        const auto surface = MakePolyData();
        // Builds the surface anew from the voxels, so the result follows edits even if the shown
        // mesh doesn't yet. A perfect ball of radius 8 would have about 2145.
        xVolumeLabel::MakeSurface(label->GetVolume(), false, surface.get());
        return surface->ComputeVolume();
    }

    // The order counts, as members are destroyed from the last to the first: the document goes
    // before the window and the CT that its layout was given.
    Context context;
    xDataset ct{MakeCt()};
    QWidget window;
    xDocument document{"", "", ""};
    std::optional<ToolPanelInput> input;
    xViewLayout* views = nullptr;
    xVolumeLabel* label = nullptr;
};
