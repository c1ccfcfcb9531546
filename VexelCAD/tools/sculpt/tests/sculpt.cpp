/*
 * Works the sculpting tools as a user does, with clicks, drags and keys on the views of a shown
 * window, and then looks at the mesh, the undo history and the palette. The fixture sets up a
 * document with views, a tool panel and one ball; a test starts a tool through the input mode and
 * sends it mouse events. Points are copied before and after a change, and undo is mostly held to
 * exact equality with those copies. kit::Settle stands between an action and the checks that need
 * its effects.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QHBoxLayout>
#include <QMouseEvent>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/base/ToolPanelInput.h"
#include "VexelCAD/tools/sculpt/SculptTools.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeCPSelectionWidget.h"
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xMeshLocalReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xMeshPaintPullWidget.h"
#include "VexelCAD/tools/sculpt/xMeshRidgeReshapeWidget.h"
#include "VexelCAD/tools/sculpt/xStippledWaxSculptWidget.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "foundation/widgets/Look.h"
#include "testing/kit/screen.h"

namespace {

// In the mesh's own frame the ball stands about the origin, so length(p) - Radius is the height of
// a point above the untouched surface.
constexpr float Radius = 10;

/// A ball of 10 mm that stands off the middle, seen from the front.
struct Sculpting : testing::Test {
    Sculpting() {
        RegisterSculptTools();
        auto* const row = new QHBoxLayout(&window);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            // The layout goes over to the document; the test keeps a bare pointer to look on.
            views = made.get();
            return made;
        });
        // Needs the input mode, which is there once the document has been created. The destructor
        // takes it down before the document for the same reason.
        input.emplace(*xDocument::GetInputMode());
        row->addWidget(new TActiveToolWidget(&window));
        row->addWidget(views->GetWidget(), 1);
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        auto label = std::make_shared<xMeshLabel>("Crown", TCADObjectType::Generic,
                                                  document.GetFirstAvailableObjectId(), MakeBall(100, Radius).get());
        crown = label.get();
        vtkNew<vtkTransform> place;
        // Moved and turned, so that code which confuses the mesh's frame with the world's puts its
        // dabs in the wrong place.
        place->Translate(3, 4, 5);
        place->RotateX(60);
        crown->SetTransform(place);
        crown->SetColor(xColor(0.9f, 0.87f, 0.8f), false);
        document.AddVisualObject(label, false);
        kit::Show(window, {1000, 700});
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    ~Sculpting() override {
        input.reset();
        document.Destroy();
    }
    // Hands the crown to the tool, so that nothing has to be selected.
    void Start(int kind) {
        EXPECT_TRUE(xDocument::GetInputMode()->SetTool(TTool{kind}, ToolFor(crown)));
        kit::Settle();
    }
    xViewWidget& View() const { return *views->GetViewWidget(TViewMode::View3D); }
    /// Where a place as far from the middle of the ball shows, in mm to the right and up.
    QPoint At(double right, double up) const {
        // The parallel scale is half the height of the view in mm. A view of 700 pixels at a scale
        // of 14 shows 25 pixels to the mm, so At(4, 2) lies 100 to the right of the centre and 50
        // above it.
        const double scale = View().height() / 2. / View().GetCamera()->GetParallelScale();
        return View().rect().center() + QPoint(std::lround(right * scale), std::lround(-up * scale));
    }
    /// How far the surface under such a place is from where the ball had it, towards the viewer.
    double Raised(double right, double up) const {
        const QPoint at = At(right, up);
        ml::vec3d point;
        // Pick wants device pixels counted from the bottom, while Qt gives logical ones from the
        // top.
        const double ratio = View().GetPixelRatio();
        EXPECT_TRUE(View().Pick(static_cast<int>(at.x() * ratio),
                                static_cast<int>((View().height() - 1 - at.y()) * ratio), {}, point));
        // Measured in the world, from where the transform puts the ball's middle: above 0 there is
        // material added, below 0 it is taken away.
        return distance(point, ml::vec3d(3, 4, 5)) - Radius;
    }
    // A copy, since strokes and undo change the crown's mesh later on.
    std::vector<ml::vec3f> Points() const {
        const auto points = crown->GetMesh()->Points();
        return {points.begin(), points.end()};
    }

    // Members are built in this order and destroyed in reverse, so the context is there before the
    // window and outlives it.
    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    // Empty until the constructor has created the document whose input mode it takes.
    std::optional<ToolPanelInput> input;
    xViewLayout* views = nullptr;
    xMeshLabel* crown = nullptr;
};

}  // namespace

TEST_F(Sculpting, AStrokeAddsMaterialAndIsOneStep) {
    xInfoOverlayCAD::SetGlobalInfoVisibility(false);  // names find their places later than the picture
    const QImage untouched = kit::Grab(View());
    // The tools of this widget have consecutive numbers, in the order of TLocalReshape.
    Start(xMeshLocalReshapeWidget::FirstKind + static_cast<int>(TLocalReshape::Add));
    const auto before = Points();
    kit::Drag(View(), At(-4, 2), At(4, 2), Qt::LeftButton, {}, 15);
    kit::Settle();
    // The stroke ran at a height of 2, so this place lies in the middle of its way.
    EXPECT_GT(Raised(0, 2), 0.1);
    // 5 mm below the stroke, out of the brush's reach: it must not have moved.
    EXPECT_NEAR(Raised(0, -3), 0, 0.01);
    kit::Save(window, "sculpt-add");
    const auto after = Points();
    auto& history = *xDocument::GetUndoManager();
    EXPECT_EQ(history.GetUndoDescription(), "Add");
    // Keeps the record small: it is to hold what the stroke changed and not the mesh.
    EXPECT_LT(history.GetMemorySize(), 400u);
    EXPECT_TRUE(history.Undo());
    // Exactly equal, as undo puts the stored values back and computes nothing.
    EXPECT_EQ(Points(), before);
    EXPECT_TRUE(history.Redo());
    EXPECT_EQ(Points(), after);
    // The tool's tables have come along.
    kit::Drag(View(), At(0, -4), At(0, 4), Qt::LeftButton, Qt::ShiftModifier, 15);
    kit::Settle();
    // With Shift the tool takes away. The upright stroke passes this place, which the first one
    // had left alone.
    EXPECT_LT(Raised(0, -3), -0.05);
    kit::Save(window, "sculpt-groove");
    // The records stay when the tool goes.
    xDocument::GetInputMode()->ResetTools();
    // Without a tool there are no tables to go along, and the record has to work on the mesh
    // directly.
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Points(), after);
    EXPECT_TRUE(history.Undo());
    kit::Settle();
    EXPECT_EQ(kit::Grab(View()), untouched) << "what is drawn follows the mesh";
}

TEST_F(Sculpting, ABrushThatRestsKeepsTheSurface) {
    // Uses the class itself, without a tool or mouse, so that the number and place of the dabs are
    // exact.
    SculptedMesh mesh(crown);
    // The place is in the mesh's frame, where the top of the ball lies on the z axis.
    int vertex = mesh.GetTool().closest_vertex({0, 0, Radius});
    mesh.BeginStroke(nullptr);
    // If each dab took out a tenth of the triangles without a limit, 0.9 to the power of 100 would
    // leave next to nothing.
    for (int dab = 0; dab < 100; ++dab) {
        // Read anew for each dab: smoothing moves the vertex, and remeshing may give it another
        // number.
        const ml::vec3f centre = crown->GetMesh()->Points()[vertex];
        mesh.Coarsen(vertex, centre, 2.5f);
        mesh.GetTool().LocalLaplacianSmoothing(vertex, centre, 2.5f, 1, 15, false);
    }
    const int left = static_cast<int>(mesh.GetTool().GetNodesInsideRegion().size());
    mesh.EndStroke(false);
    // At edges of 0.3 mm, where Coarsen stops for this radius, a disc of 2.5 mm holds about 250
    // vertices; 150 leaves room for an uneven mesh.
    EXPECT_GT(left, 150);
}

TEST_F(Sculpting, PullsAlongTheNormalAndInThePlaneOfTheView) {
    Start(static_cast<int>(xMeshGlobalReshapeWidget::Kind));
    // Near the outline, where the normal points mostly to the right, and outwards by 3 mm.
    kit::Drag(View(), At(8, 0), At(11, 0));
    kit::Settle();
    kit::Save(window, "sculpt-pull");
    const auto farthest = [&] {
        double result = 0;
        for (const ml::vec3f& p : Points()) result = std::max<double>(result, length(p));
        return result;
    };
    EXPECT_GT(farthest(), Radius + 2);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    // Here just 0.15 of the normal lies in the plane of the view. To follow 3 mm on the screen
    // along the normal alone, the surface would have to rise by 20 mm; hence the upper limit
    // below.
    kit::Drag(View(), At(1.5, 0), At(4.5, 0));
    EXPECT_GT(farthest(), Radius + 0.3);
    EXPECT_LT(farthest(), Radius + 6) << "a spike where the normal points at the viewer";
    kit::Drag(View(), At(0, 0), At(1, 1), Qt::LeftButton, Qt::ShiftModifier);
    // Two drags were made since the first was undone. Two undos must empty the history, so each
    // drag is one step.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
    // There is no copy to compare with here; the ball itself is the measure, hence the tolerance.
    for (const ml::vec3f& p : Points()) ASSERT_NEAR(length(p), Radius, 1e-4);
}

TEST_F(Sculpting, WorksOnTheOutlineInASlice) {
    views->SetViewLayout(TViewLayout(xViewLayouts::Axial));
    kit::Settle();
    xDocument::GetDocumentState()->SceneRepaint(true);
    // The middle of the ball at (3, 4, 5) with 12 mm to each side, which is the radius and a
    // margin of 2.
    const double around[]{-9, 15, -8, 16, -7, 17};
    xDocument::GetDocumentState()->SceneReset(around);
    Start(xMeshLocalReshapeWidget::FirstKind + static_cast<int>(TLocalReshape::Remove));
    xViewWidget& axial = *views->GetViewWidget(TViewMode::Axial);
    xPolyData* const outline = crown->Get2DRepresentationContours(&axial);
    // The rest makes no sense without an outline, so the test ends here if there is none.
    ASSERT_TRUE(outline && outline->HasPoints());
    // Along a part of the outline that lies on the screen.
    std::vector<QPoint> places;
    for (const ml::vec3f& p : outline->Points()) {
        // The outline is in the mesh's frame. It goes to the world, then to device pixels from the
        // bottom, then to Qt's logical pixels from the top.
        ml::vec3d world(p);
        crown->GetTransform()->TransformPoint(world.data(), world.data());
        const ml::vec3d at = axial.WorldToDisplay(world);
        places.emplace_back(at.x / axial.GetPixelRatio(), axial.height() - 1 - at.y / axial.GetPixelRatio());
    }
    // Qt's y grows downwards, so the least one is the topmost point.
    const auto top =
        *std::min_element(places.begin(), places.end(), [](const QPoint& a, const QPoint& b) { return a.y() < b.y(); });
    const auto before = Points();
    // Goes to the right and slightly down, as the circle falls away from its top.
    kit::Drag(axial, top, top + QPoint(60, 5), Qt::LeftButton, {}, 15);
    kit::Settle();
    // Without a button, 60 pixels to the left and 8 below the top, so away from the stroke: this
    // must not change the mesh.
    QMouseEvent hover(QEvent::MouseMove, top - QPoint(60, -8), Qt::NoButton, {}, {});
    QCoreApplication::sendEvent(&axial, &hover);
    kit::Settle();
    kit::Save(window, "sculpt-slice");
    // Taking away shows as a point nearer to the middle than the radius.
    double deepest = Radius;
    for (const ml::vec3f& p : Points()) deepest = std::min<double>(deepest, length(p));
    EXPECT_LT(deepest, Radius - 0.1);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Points(), before);
}

TEST_F(Sculpting, LeavesAloneWhatMustNotChange) {
    // Clears the one permission and leaves the others; the -1 below sets all bits and gives
    // everything back.
    crown->SetFreeformOptions(~MayScrape);
    const auto before = Points();
    Start(xMeshLocalReshapeWidget::FirstKind + static_cast<int>(TLocalReshape::Scrape));
    kit::Drag(View(), At(-4, 0), At(4, 0));
    crown->SetFreeformOptions(-1);
    // The second obstacle by itself: scraping is allowed again, but the object is locked.
    crown->SetLocked(true, false);
    kit::Drag(View(), At(-4, 0), At(4, 0));
    crown->SetLocked(false, false);
    // The third obstacle: a ball of 20 mm about the origin. The crown's middle is about 7.1 mm
    // away from there, so the crown reaches out to 17.1 and is hidden completely.
    auto jaw = std::make_shared<xMeshLabel>("Jaw", TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                            MakeBall(20, 2 * Radius).get());
    document.AddVisualObject(jaw, false);
    kit::Drag(View(), At(-4, 0), At(4, 0));
    // One check covers all three tries, as none of them may have moved a point.
    EXPECT_EQ(Points(), before);
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
    jaw->SetOpacity(0.5, false);
    // The same drag works once the jaw can be seen through, which also proves that the tries above
    // failed because of their obstacles and not by missing the crown.
    kit::Drag(View(), At(-4, 0), At(4, 0));
    EXPECT_NE(Points(), before);
}

TEST_F(Sculpting, ACageDeformsTheWholeMesh) {
    // Without the turn the cage faces the viewer squarely, and its corners show at Radius to the
    // side and up.
    crown->SetTransform(vtkNew<vtkTransform>());
    xSelection selection;
    selection.Add(crown);
    document.SetSelection(selection, nullptr, false);
    xDocument::GetDocumentState()->SceneRepaint(true);
    Start(static_cast<int>(xMeshGlobalReshapeCPSelectionWidget::Kind));
    // The cast to a reference throws if another tool is running, which ends the test at once.
    auto& tool = dynamic_cast<xMeshGlobalReshapeCPSelectionWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    ASSERT_EQ(tool.GetCages().size(), 1u);
    const auto before = Points();
    const auto cage = tool.GetCages()[0]->GetPoints();
    // Moves along the diagonal, so that one number gives both the way to the right and the way up.
    const auto drag = [&](double from, double to) { kit::Drag(View(), At(from, from), At(to, to)); };
    // A corner, seen from the front, with an edge's middle and another corner behind it.
    drag(Radius, Radius - 4);
    kit::Settle();
    kit::Save(window, "sculpt-cage");
    const auto after = Points();
    double farthest = 0;
    for (std::size_t i = 0; i < after.size(); ++i) farthest = std::max<double>(farthest, distance(after[i], before[i]));
    EXPECT_GT(farthest, 0.3);
    // The corner went 4 mm along two axes, which is about 5.7 in all. The mesh lies inside the
    // cage and has to follow by less.
    EXPECT_LT(farthest, 4);
    auto& history = *xDocument::GetUndoManager();
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Points(), before);
    // The cage belongs to the step as well; left behind, it would no longer match the mesh.
    EXPECT_EQ(tool.GetCages()[0]->GetPoints(), cage);
    EXPECT_TRUE(history.Redo());
    EXPECT_EQ(Points(), after);
    // Back to where it was, so is the mesh.
    drag(Radius - 4, Radius);
    const auto back = Points();
    // This way back is computed from the cage and not taken from a record, so small differences
    // are allowed.
    for (std::size_t i = 0; i < back.size(); ++i) ASSERT_LT(distance(back[i], before[i]), 1e-3);
    crown->SetLocked(true, false);
    // The tool learns of the lock from this notice and has to let go of its cage.
    xDocument::GetDocumentState()->NotifyObjectsPropertyChange(nullptr, crown, TVisualObjectProperty::Locked);
    EXPECT_TRUE(tool.GetCages().empty());
}

TEST_F(Sculpting, ThePaletteSwitchesTools) {
    xInputMode& modes = *xDocument::GetInputMode();
    InstallLook(*qApp);
    // Made without a parent; the palette takes it into its layout and deletes it.
    auto* const controls = new TActiveToolWidget(nullptr);
    TFreeformToolsPalette palette(controls);
    kit::Show(palette, {300, 160});
    // Hidden by hand, so that the check below proves that the offer brings it back.
    palette.hide();
    // With no optional rows, what is offered comes from the row Always.
    modes.EnableFreeformTools(TToolLayer::Default, false, TFreeformTools{}, [this] { return ToolFor(crown); });
    kit::Settle();
    EXPECT_TRUE(palette.isVisible());
    // That row has seven entries; the cusps tool isn't offered unless the settings turn it on,
    // which leaves six.
    EXPECT_EQ(palette.GetEnabledTools().size(), 6u);
    // Buttons bear the name of their icon, which is how they are found here.
    auto& scrape = *palette.findChild<QWidget*>("ik_scrape");
    kit::Click(scrape, scrape.rect().center());
    kit::Settle();
    kit::Save(palette, "sculpt-palette");
    // The number that the palette's table gives Scrape for meshes.
    EXPECT_EQ(modes.GetTool(), TTool{13});
    EXPECT_TRUE(dynamic_cast<xMeshLocalReshapeWidget*>(modes.GetToolWidget()));
    const auto press = [this](int key) {
        // Sent to a view, as the palette heeds keys in views alone.
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
        QApplication::sendEvent(&View(), &event);
    };
    press(Qt::Key_Right);
    // Scrape is the fifth of the six and Local deformation the last, so the next step has to wrap
    // round.
    EXPECT_EQ(palette.GetCurrent(), TFreeformToolsPalette::LocalDeformation);
    press(Qt::Key_Right);
    EXPECT_EQ(palette.GetCurrent(), TFreeformToolsPalette::Add) << "the first follows the last";
    press(Qt::Key_Left);
    press(Qt::Key_Left);
    // Two steps back from Add: round to Local deformation, then to Scrape.
    EXPECT_EQ(modes.GetTool(), TTool{13});
    // Follows others, and a second click ends the tool.
    Start(static_cast<int>(xMeshGlobalReshapeWidget::Kind));
    // Nobody has clicked here. The palette has found the button by the number of the tool that was
    // started.
    EXPECT_EQ(palette.GetCurrent(), TFreeformToolsPalette::LocalDeformation);
    auto& pull = *palette.findChild<QWidget*>("ik_local_deformation");
    kit::Click(pull, pull.rect().center());
    EXPECT_EQ(modes.GetTool(), TTool::None);
    // Switched on once more, so that withdrawing the offer has a tool to end.
    kit::Click(scrape, scrape.rect().center());
    modes.DisableFreeformTools(TToolLayer::Default);
    EXPECT_EQ(modes.GetTool(), TTool::None);
    EXPECT_FALSE(palette.isVisible());
}

TEST_F(Sculpting, PullsAPaintedPartWhileAnotherStays) {
    Start(static_cast<int>(xMeshPaintPullWidget::Kind));
    auto& tool = dynamic_cast<xMeshPaintPullWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    auto& params = static_cast<xMeshPaintPullParams&>(*tool.GetParams()[0].mParams);
    // Nothing is painted yet, so there is nothing to pull.
    EXPECT_FALSE(params.PullMovingParts.Enable);
    params.SetToolSizeEmit(4, true);
    // Paints the part that is to move; from the next call on, painting marks what stays.
    kit::Click(View(), At(5, 3));
    params.InvokePaintFixed();
    // A strip on the left, from top to bottom, is to be held.
    kit::Drag(View(), At(-4, 6), At(-4, -6));
    kit::Settle();
    kit::Save(window, "sculpt-paint");
    const auto before = Points();
    // Stored masks may be shorter than the mesh. What lies behind their end protects nothing.
    crown->GetProtectionMask().assign(before.size(), 1);
    // Leaves a mask of one entry for the whole mesh, so no more than the first point is protected.
    crown->GetProtectionMask().resize(1);
    const auto pull = [&](QPoint way) {
        // Pressed again it isn't needed: while a pull is open, a further drag carries it on.
        if (!tool.IsPulling()) params.InvokePullMovingParts();
        kit::Settle();
        // ASSERT returns from the lambda and not from the test, which is why the lambda gives
        // nothing back.
        ASSERT_TRUE(tool.IsPulling());
        const ml::vec3d at = View().WorldToDisplay(tool.GetHandle());
        // The handle is in the world. It is asked for at each pull, because it has moved with the
        // one before.
        const QPoint from(at.x / View().GetPixelRatio(), View().height() - 1 - at.y / View().GetPixelRatio());
        kit::Drag(View(), from, from + way);
        kit::Settle();
    };
    auto& history = *xDocument::GetUndoManager();
    // In Qt's pixels, where a negative y goes up.
    pull({40, -40});
    const auto once = Points();
    EXPECT_NE(once, before);
    kit::Save(window, "sculpt-paint-pull");
    pull({20, 10});
    EXPECT_NE(Points(), once);
    EXPECT_TRUE(history.Undo());
    // Within an open pull the earlier shape comes back to 1e-4 and not to the bit.
    for (std::size_t i = 0; i < once.size(); ++i) ASSERT_LT(distance(Points()[i], once[i]), 1e-4) << i;
    // Each of the two drags was a step of its own, so a second undo leads back to the beginning.
    EXPECT_TRUE(history.Undo());
    EXPECT_FALSE(history.CanUndo()) << "the pull rests on what was there";
    params.InvokeCancel();
    // Both drags were undone already; cancelling must not leave a trace either.
    EXPECT_EQ(Points(), before);
    pull({40, -40});
    params.InvokeApply();
    const auto after = Points();
    // What was painted stays to the point.
    int stayed = 0, moved = 0;
    for (std::size_t i = 0; i < after.size(); ++i) {
        // Points are compared by number, which works because the pull moves them and doesn't cut
        // triangles. A true counts as 1.
        stayed += after[i] == before[i];
        // Over 1 mm, so that points which were merely dragged along a little don't count.
        moved += distance(after[i], before[i]) > 1;
    }
    EXPECT_GT(stayed, 200);
    EXPECT_GT(moved, 200);
    EXPECT_TRUE(history.Undo());
    EXPECT_EQ(Points(), before);
    // What was marked is still there.
    kit::Click(View(), At(0, 8));
    // The button is enabled while there is a painted part to move, so the marks have come through
    // applying and undoing.
    EXPECT_TRUE(params.PullMovingParts.Enable);
}

TEST_F(Sculpting, APartBelongsToOneRegion) {
    Start(static_cast<int>(xMeshPaintPullWidget::Kind));
    auto& tool = dynamic_cast<xMeshPaintPullWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    auto& params = static_cast<xMeshPaintPullParams&>(*tool.GetParams()[0].mParams);
    params.SetToolSizeEmit(4, true);
    kit::Click(View(), At(0, 0));
    params.InvokePaintFixed();
    // The same centre with a larger brush, so the held part covers the movable one completely.
    params.SetToolSizeEmit(6, true);
    kit::Click(View(), At(0, 0));
    // A vertex leaves one region when it joins the other, so nothing is left to pull.
    EXPECT_FALSE(params.PullMovingParts.Enable) << "all of it is held now";
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    // Painting is undone for both regions together: what the second dab had taken is movable
    // again.
    EXPECT_TRUE(params.PullMovingParts.Enable);
}

TEST_F(Sculpting, WorksTheSameToothOnTheOtherSideToo) {
    // Another crown, which lies a way to the right; the mirror turns x round.
    auto partner = std::make_shared<xMeshLabel>(crown, document.GetFirstAvailableObjectId());
    vtkNew<vtkTransform> place;
    // The shift comes first and the crown's matrix after it. As VTK multiplies from the right,
    // points are placed like the crown's and then moved by 30 in the world.
    place->Translate(30, 0, 0);
    place->Concatenate(crown->GetTransform()->GetMatrix());
    partner->SetTransform(place);
    document.AddVisualObject(partner, false);
    const auto other = [&] {
        const auto points = partner->GetMesh()->Points();
        return std::vector<ml::vec3f>(points.begin(), points.end());
    };
    const auto mine = Points(), theirs = other();
    // An adding brush, a pull and the ridge tool, as each has to pass its change to the other
    // side.
    for (const TTool kind : {TTool{11}, xMeshGlobalReshapeWidget::Kind, xMeshRidgeReshapeWidget::Kind}) {
        SCOPED_TRACE(int(kind));
        auto parameters = ToolFor(crown);
        // Row by row this is x' = 36 - x, with y and z as they are. The crown's middle at 3 goes
        // to 33, which is where the partner has its own.
        MirroredTooth{partner->GetId(), {-1, 0, 0, 36, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}}.Write(*parameters);
        ASSERT_TRUE(xDocument::GetInputMode()->SetTool(kind, std::move(parameters)));
        kit::Settle();
        auto* const tool = dynamic_cast<xWidget*>(xDocument::GetInputMode()->GetToolWidget());
        // The second set of parameters is the one for mirroring, which the next line switches on.
        ASSERT_EQ(tool->GetParams().size(), 2);
        static_cast<xMirrorFreeformParams&>(*tool->GetParams()[1].mParams).SetMirrorFreeformEmit(true, true);
        // 6 mm to the right of the crown's middle is x = 9 in the world. Its mirror image is 27,
        // to the left of the partner's middle at 33, so the sign checked below is negative.
        kit::Drag(View(), At(6, 0), At(8, 1));
        kit::Settle();
        EXPECT_NE(Points(), mine);
        const auto shaped = other();
        // Checked apart from the crown, as a tool that ignores the partner would still pass the
        // line above.
        EXPECT_NE(shaped, theirs);
        // The far side of the other one, as seen from the midline.
        ml::vec3d raised;
        // Looks for the point farthest from the partner's own middle, which is where material was
        // raised. A brush may cut triangles, so the number of points can differ from before.
        for (std::size_t i = 0; i < std::min(shaped.size(), theirs.size()); ++i)
            if (length(shaped[i]) > length(raised)) raised = ml::vec3d(shaped[i]);
        // Turned into the world but not shifted, so that the sign of x tells the side as seen from
        // the partner's middle.
        partner->GetTransform()->TransformVector(raised.data(), raised.data());
        EXPECT_LT(raised.x, 0) << int(kind);
        // One undo has to bring back both objects, which also leaves a clean start for the next
        // kind.
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
        EXPECT_EQ(Points(), mine);
        EXPECT_EQ(other(), theirs);
    }
}

TEST_F(Sculpting, StipplesWhatIsPainted) {
    Start(static_cast<int>(xStippledWaxSculptWidget::Kind));
    auto& tool = dynamic_cast<xWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    auto& params = static_cast<xStippledWaxSculptParams&>(*tool.GetParams()[0].mParams);
    const auto before = Points();
    // Paints the area that the pattern is to lie on.
    kit::Click(View(), At(2, 0));
    params.InvokeDefineWaxPattern();
    kit::Settle();
    // Can be applied once there is a pattern; the rest of the test needs one.
    ASSERT_TRUE(params.ApplyWaxPattern.Visible);
    kit::Drag(View(), At(2, 0), At(3, 1));
    kit::Settle();
    kit::Save(window, "sculpt-wax-pattern");
    // The full height: HeightAt gives 0 to 1 of it.
    params.SetWaxPatternOffsetEmit(0.3f, true);
    params.InvokeApplyWaxPattern();
    kit::Settle();
    kit::Save(window, "sculpt-wax");
    int risen = 0;
    for (const ml::vec3f& p : Points()) {
        const float height = length(p) - Radius;
        // Above 0.25 there are just the darkest parts, as the next level gives 0.2 * 0.3 = 0.06.
        risen += height > 0.25f;
        // The offset and a hundredth more for rounding; a relief added twice would go beyond it.
        ASSERT_LT(height, 0.31f);
        ASSERT_GT(height, -0.1f);
    }
    // Without this the limits above would also hold for a mesh that hasn't changed at all.
    EXPECT_GT(risen, 100);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Points(), before);
}
