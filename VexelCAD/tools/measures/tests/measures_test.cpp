#include <gtest/gtest.h>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/measures/MeasuresInView.h"
#include "VexelCAD/tools/measures/xMeasuresWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

using ml::vec3d;

namespace {

/// A ball of 10 mm, seen from the front.
struct Measures : testing::Test {
    Measures() {
        RegisterMeasureTools();
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        document.AddVisualObject(std::make_shared<xMeshLabel>("Ball", TCADObjectType::Model, 1, MakeBall(80, 10).get()),
                                 false);
        kit::Show(window, {800, 800});
        views->GetWidget()->resize(800, 800);
        view = views->GetViewWidget(TViewMode::View3D);
        shown = std::make_unique<MeasuresInView>(*view, nullptr);
        xDocument::GetDocumentState()->SceneRepaint(true);
        kit::Settle();
        xMeasuresWidget::Start(xMeasure::Distance);
    }
    ~Measures() override {
        xDocument::GetInputMode()->ResetTools(false);
        shown.reset();
        document.Destroy();
    }

    xMeasuresWidget& Tool() {
        return dynamic_cast<xMeasuresWidget&>(*xDocument::GetInputMode()->GetToolWidget(TToolLayer::Top));
    }
    /// From the middle of the view, in pixels.
    void Drag(int fromX, int toX) {
        const vec3d middle = view->WorldToDisplay({});
        const auto at = [&](int x) { return static_cast<int>(middle.x) + x; };
        const int y = static_cast<int>(middle.y);
        EXPECT_TRUE(Tool().OnMouseLeftBeginDrag(at(fromX), y, TModifierKeys::None, view));
        if (toX != fromX) Tool().OnMouseMove(at(toX), y, at(fromX), y, TModifierKeys::None, view);
        Tool().OnMouseLeftEndDrag(at(toX), y, TModifierKeys::None, view);
    }
    static double Length() {
        const auto& points = xMeasures::GetAll().at(0).points;
        return ml::distance(points[0], points[1]);
    }

    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    xViewWidget* view = nullptr;
    std::unique_ptr<MeasuresInView> shown;
};

TEST_F(Measures, BetweenPlacesOnTheSurface) {
    Drag(-60, -60);
    Drag(60, 60);
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    for (const ml::vec3f& point : xMeasures::GetAll()[0].points) EXPECT_NEAR(ml::length(point), 10, 0.05);
    const double before = Length();

    Drag(60, 120);
    EXPECT_GT(Length(), before * 1.3) << "its end was dragged away";
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(Length(), before);

    Drag(60, 60);  // chooses it, which is no step
    EXPECT_TRUE(Tool().OnKeyPress(Qt::Key_Delete, false, TModifierKeys::None, view));
    EXPECT_TRUE(xMeasures::GetAll().empty());
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(Length(), before);
    xDocument::GetUndoManager()->Undo();
    EXPECT_TRUE(xMeasures::GetAll().empty());
}

}  // namespace
