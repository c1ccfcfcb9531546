/*
 * Runs the tool that removes small components in a real window, from the click in the view to undo
 * and redo. The fixture puts three separate balls into one mesh, shows it and starts the tool; the
 * tests then work through the tool's parameters and judge the result by the number of triangles.
 * The document has to exist before the input mode, the views and the tool can be used.
 */
#include <gtest/gtest.h>

#include <QHBoxLayout>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/base/ToolPanelInput.h"
#include "VexelCAD/tools/repair/RepairTools.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

namespace {

/// Three balls in a row, each smaller than the one before.
struct Balls : testing::Test {
    Balls() {
        RegisterRepairTools();
        auto* const row = new QHBoxLayout(&window);
        document.Create([&] {
            // The document takes ownership of the layout; the plain pointer is kept for clicks and
            // is valid only as long as the document holds it.
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        input.emplace(*xDocument::GetInputMode());
        row->addWidget(new TActiveToolWidget(&window));
        row->addWidget(views->GetWidget(), 1);
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));

        const xPolyDataPtr balls[] = {Sphere(10), Sphere(6), Sphere(5)}, mesh = MakePolyData();
        // Along x the balls cover -10 to 10, 14 to 26 and 29 to 39, so they don't touch and count
        // as separate pieces.
        for (ml::vec3f& point : balls[1]->Points()) point.x += 20;
        for (ml::vec3f& point : balls[2]->Points()) point.x += 34;
        ml::vtk::poly::concat(std::array<vtkPolyData*, 3>{balls[0].get(), balls[1].get(), balls[2].get()}, mesh.get(),
                              false);
        auto label = std::make_shared<xMeshLabel>("Scan", TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                                  mesh.get());
        scan = label.get();
        document.AddVisualObject(label, false);
        kit::Show(window, {1000, 600});
        xDocument::GetDocumentState()->SceneRepaint(true);
        EXPECT_TRUE(xDocument::GetInputMode()->SetTool(xRemoveSmallComponentsWidget::Kind, ToolFor(scan)));
        kit::Settle();
    }
    ~Balls() override {
        // The panel input was built on the document's input mode, so it goes before the document
        // is torn down.
        input.reset();
        document.Destroy();
    }
    static xRemoveSmallComponentsWidget& Tool() {
        // A cast to a reference throws when another tool is active, so a test can't go on with the
        // wrong one.
        return dynamic_cast<xRemoveSmallComponentsWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    static xRemoveSmallComponentsParams& Params() {
        return static_cast<xRemoveSmallComponentsParams&>(*Tool().GetParams()[0].mParams);
    }
    void Click(double x) {
        xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
        // The display position counts device pixels from the bottom, Qt counts logical ones from
        // the top. With a height of 600, a ratio of 2 and y at 400, the click lands at 600 - 1 -
        // 200 = 399.
        const ml::vec3d at = view->WorldToDisplay({x, 0, 0});
        kit::Click(*view, QPoint(at.x / view->GetPixelRatio(), view->height() - 1 - at.y / view->GetPixelRatio()));
    }
    long long Triangles() const { return scan->GetMesh()->GetNumberOfPolys(); }

    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    std::optional<ToolPanelInput> input;
    xViewLayout* views = nullptr;
    xMeshLabel* scan = nullptr;
};

}  // namespace

TEST_F(Balls, LoseThePiecesThatAreSmallOrClicked) {
    const long long all = Triangles();
    kit::Save(window, "remove-components");
    // 22 and 12 percent of the largest: the ratio of 25 takes both, and a click gives one back.
    Click(20);
    Params().InvokeApply();
    kit::Settle();
    // The balls have equally many triangles, so two thirds remain when only the smallest is gone:
    // the click at x = 20 kept the middle one.
    EXPECT_EQ(Triangles(), all * 2 / 3);
    EXPECT_EQ(xDocument::GetInputMode()->GetToolWidget(), nullptr);
    EXPECT_NE(scan->GetRender(), 0);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Triangles(), all);
    EXPECT_TRUE(xDocument::GetUndoManager()->Redo());
    EXPECT_EQ(Triangles(), all * 2 / 3);
}

TEST_F(Balls, KeepTheLargest) {
    Params().SetRemovalRatio(100);
    // Even at 100 percent there is something to remove and something left; clearing the selection
    // also sets the ratio back to 0, and then there is nothing to apply.
    EXPECT_TRUE(Params().Apply.Enable);
    Params().InvokeClearSelection();
    EXPECT_EQ(Params().RemovalRatio.Value, 0);
    EXPECT_FALSE(Params().Apply.Enable);
    xDocument::GetInputMode()->ResetTools();
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}
