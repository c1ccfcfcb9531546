/*
 * Tests the tools that move, turn and scale objects, largely through simulated mouse and key input
 * in a shown window. The fixture places one block, starts the transform tool on it and looks from
 * the top. Tests name handles in the block's own coordinates, which Pixel turns into places on the
 * screen for Drag and Type. ExpectOneStep undoes once and compares with the matrix saved at the
 * start, so the next part of a test begins from the same place.
 */
#include <gtest/gtest.h>
#include <vtkCubeSource.h>
#include <vtkMatrix4x4.h>

#include <QDialog>
#include <QDoubleSpinBox>
#include <QHBoxLayout>
#include <QShortcut>
#include <QTemporaryDir>
#include <QTest>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/handles/HandleTools.h"
#include "VexelCAD/tools/handles/xOrientateSelectionWidget.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelCAD/tools/handles/xTransformReferencePlanesWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "testing/kit/screen.h"

using ml::vec3d;

namespace {

/// A block of 10 x 20 x 30 mm, turned and off the middle, with its handles, seen from above.
struct Handles : testing::Test {
    Handles() {
        RegisterHandleTools();
        auto* const row = new QHBoxLayout(&window);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            // The document gets the layout; this pointer only borrows it.
            views = made.get();
            return made;
        });
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        row->addWidget(views->GetWidget());
        vtkNew<vtkCubeSource> cube;
        cube->SetXLength(10);
        cube->SetYLength(20);
        cube->SetZLength(30);
        cube->Update();
        const xPolyDataPtr mesh = MakePolyData();
        (void)mesh->Adopt(cube->GetOutput());
        auto label = std::make_shared<xMeshLabel>("Block", TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                                  mesh.get());
        vtkNew<vtkTransform> place;
        // Points are turned first and shifted afterwards. The middle thus stands at (7, -4, 12),
        // and the block's own x axis points along (0.866, 0.5, 0) in the world. The expected
        // numbers below come from this.
        place->Translate(7, -4, 12);
        place->RotateZ(30);
        label->SetTransform(place);
        block = label.get();
        document.AddVisualObject(label, false);
        kit::Show(window, {900, 700});
        xDocument::GetInputMode()->SetTool(xTransformSelectionWidget::Kind, ToolFor(block));
        kit::Settle();
        View().SetViewOrientation(TViewOrientation::Top);
        // From these two measures the tests work out where the cones, balls and rings stand.
        block->WidgetRadiusScale(radius, size);
        // A deep copy, since the block's own matrix changes with each step.
        before->DeepCopy(block->GetTransform()->GetMatrix());
    }
    ~Handles() override { document.Destroy(); }

    xViewWidget& View() const { return *views->GetViewWidget(TViewMode::View3D); }
    // Uses the transform as it is now, so asking for the same point before and after a step shows
    // how far it went.
    vec3d World(vec3d own) const {
        block->GetTransform()->TransformPoint(own.data(), own.data());
        return own;
    }
    QPoint Pixel(const vec3d& own) const {
        // The view counts device pixels from the bottom, Qt counts logical ones from the top. In a
        // view 600 high, a y of 0 becomes 599.
        const vec3d at = View().WorldToDisplay(World(own)) / View().GetPixelRatio();
        return {static_cast<int>(std::lround(at.x)), static_cast<int>(std::lround(View().height() - 1 - at.y))};
    }
    void Drag(const vec3d& from, const vec3d& to, Qt::KeyboardModifiers keys = {}) {
        const QPoint start = Pixel(from), end = Pixel(to);
        kit::Drag(View(), start, end, Qt::LeftButton, keys);
        kit::Settle();
    }
    void Type(const vec3d& handle, const char* value) {
        kit::Click(View(), Pixel(handle));
        kit::Settle();
        auto* const box = window.findChild<QDoubleSpinBox*>("transformValue");
        // Ends only this helper, not the test that called it, but keeps the keys from going to a
        // null box.
        ASSERT_TRUE(box);
        QTest::keyClicks(box, value);
        QTest::keyClick(box, Qt::Key_Return);
        kit::Settle();
        EXPECT_FALSE(window.findChild<QDoubleSpinBox*>("transformValue"));
    }
    /// One undo brings the block back, exactly.
    void ExpectOneStep() {
        // Compared for equality, without a tolerance: turning back by the opposite angle would
        // leave rounding errors, restoring the stored matrix doesn't.
        xDocument::GetUndoManager()->Undo();
        for (int i = 0; i < 16; ++i)
            ASSERT_EQ(block->GetTransform()->GetMatrix()->GetData()[i], before->GetData()[i]) << i;
    }

    // Built in this order and destroyed in reverse: the document goes before the window, and the
    // window before the context.
    Context context;
    QDialog window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    xMeshLabel* block = nullptr;
    double radius = 0, size = 0;
    vtkNew<vtkMatrix4x4> before;
};

void ExpectNear(const vec3d& a, const vec3d& b, double within) {
    EXPECT_LT(distance(a, b), within) << a.x << ' ' << a.y << ' ' << a.z;
}

}  // namespace

TEST_F(Handles, MoveTurnAndScaleInOneStepEach) {
    // The vector is 3 mm along the block's x axis as the world sees it, about (2.6, 1.5, 0).
    const vec3d corner(5, 10, 15), start = World(corner), own = World({3, 0, 0}) - World({});
    const double cone = radius + 0.2 * size, ball = radius + size;
    Drag({cone, 0, 0}, {cone + 3, 0, 0});
    // Pixel rounds to whole pixels, so a drag meets its 3 mm only roughly. Typed values are held
    // to 1e-6 instead.
    ExpectNear(World(corner) - start, own, 0.15);
    ExpectOneStep();

    // Both ends lie on the ring, as 0.6 and 0.8 squared add up to 1, and their directions are at
    // right angles.
    Drag({radius * 0.6, radius * 0.8, 0}, {-radius * 0.8, radius * 0.6, 0});  // a quarter of the ring around z
    // A quarter turn takes the x axis from (0.866, 0.5) to (-0.5, 0.866).
    ExpectNear(World({1, 0, 0}) - World({}), {-0.5, 0.866, 0}, 0.03);
    ExpectOneStep();

    Drag({0, ball, 0}, {0, ball + 10, 0}, Qt::ShiftModifier);  // half of its length more, on y alone
    // The pull of 10 mm is added to the length of 20. The width has a much tighter bound, as no
    // rounded pixel may reach it.
    EXPECT_NEAR(distance(World({0, 10, 0}), World({0, -10, 0})), 30, 0.3);
    EXPECT_NEAR(distance(World({5, 0, 0}), World({-5, 0, 0})), 10, 1e-6);
    ExpectOneStep();

    const vec3d side = World({0, -10, 0});
    Drag({0, ball, 0}, {0, ball + 10, 0}, Qt::ControlModifier);  // the other side stays
    ExpectNear(World({0, -10, 0}), side, 0.1);
    ExpectOneStep();
}

/// A shortcut that takes the step back in the middle of a drag would leave the rest of it without one.
TEST_F(Handles, KeepShortcutsWaitingWhileTheyAreDragged) {
    const QShortcut undo(QKeySequence::Undo, &window, [] { xDocument::GetUndoManager()->Undo(); });
    const vec3d start = World({});
    const double cone = radius + 0.2 * size;
    const QPoint from = Pixel({cone, 0, 0}), to = Pixel({cone + 3, 0, 0});
    // Sends the parts of a drag one by one, so that a key can be pressed between them.
    const auto send = [&](QEvent::Type type, QPoint at) {
        QMouseEvent event(type, at, View().mapToGlobal(at), Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(&View(), &event);
    };
    // Qt triggers a window's shortcuts only while that window is active.
    window.activateWindow();
    kit::Settle();
    send(QEvent::MouseButtonPress, from);
    send(QEvent::MouseMove, (from + to) / 2);
    QTest::keyClick(&View(), Qt::Key_Z, Qt::ControlModifier);
    send(QEvent::MouseMove, to);
    send(QEvent::MouseButtonRelease, to);
    // More than 2 of the 3 mm remain, so the key pressed halfway took nothing back. The same key
    // works again after the release.
    EXPECT_GT(distance(World({}), start), 2);
    QTest::keyClick(&View(), Qt::Key_Z, Qt::ControlModifier);
    ExpectNear(World({}), start, 1e-9);
}

TEST_F(Handles, TakeTypedValues) {
    const vec3d start = World({});
    // The cone on the negative side pushes its own way, so 2 moves the block by -2 along its x
    // axis: (-1.732, -1, 0).
    Type({-radius - 0.2 * size, 0, 0}, "2");
    ExpectNear(World({}) - start, {-2 * 0.8660254, -1, 0}, 1e-6);
    ExpectOneStep();
    // The value is a percentage. The ball stands on y, but without a modifier key the width
    // shrinks too, from 10 to 5.
    Type({0, radius + size, 0}, "-50");
    EXPECT_NEAR(distance(World({5, 0, 0}), World({-5, 0, 0})), 5, 1e-6);
    ExpectOneStep();
    // Turned about a point that was shifted before, clockwise as it is seen.
    Type({0, radius + 0.6 * size, 0}, "10");
    EXPECT_NEAR(block->GetOrigin()[1], 10, 1e-6);
    const vec3d pivot = World({0, 10, 0});
    // The ring has moved with the turning point, hence the 10 added to y.
    Type({radius * 0.6, 10 + radius * 0.8, 0}, "90");
    ExpectNear(World({0, 10, 0}), pivot, 1e-6);
    // Clockwise by 90 degrees, (0.866, 0.5) becomes (0.5, -0.866).
    ExpectNear(World({1, 0, 0}) - World({}), {0.5, -0.8660254, 0}, 1e-6);
    // Takes back the turn; the undo in ExpectOneStep takes back the shifted point. The origin is
    // checked separately, as that helper compares only the matrix.
    xDocument::GetUndoManager()->Undo();
    ExpectOneStep();
    EXPECT_EQ(block->GetOrigin()[1], 0);
}

TEST_F(Handles, TurnThemselvesAndThenPushAlongTheirNewAxes) {
    // Casting to a reference throws if another tool is active, which fails the test at once.
    auto& tool = dynamic_cast<xTransformSelectionWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    auto& params = *static_cast<xTransformSelectionParams*>(tool.GetParams().front().mParams);
    params.SetReOrientateWidget(true);
    Type({radius * 0.6, radius * 0.8, 0}, "30");  // clockwise: along the world's axes
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo()) << "the block stays";
    params.SetReOrientateWidget(false);
    const vec3d start = World({});
    // The handles now follow the world's axes. Seen from the block, which is turned by 30 degrees,
    // the world's x axis runs along (0.866, -0.5), so the cone is looked for there.
    const double cone = radius + 0.2 * size, turned = cone * 0.8660254;
    Type({turned, -cone / 2, 0}, "5");
    ExpectNear(World({}) - start, {5, 0, 0}, 1e-6);
    ExpectOneStep();
}

TEST_F(Handles, MoveSeveralObjectsAsOne) {
    auto other = std::make_shared<xMeshLabel>(block, document.GetFirstAvailableObjectId());
    vtkNew<vtkTransform> place;
    place->Translate(40, 0, 0);
    other->SetTransform(place);
    document.AddVisualObject(other, false);
    auto parameters = ToolFor(block);
    // Two free objects are what makes the factory choose the tool for several.
    parameters->SetProperty("Objects", QVariantList{block->GetId(), other->GetId()});
    xDocument::GetInputMode()->SetTool(xTransformSelectionWidget::Kind, std::move(parameters), TToolLayer::Top);
    kit::Settle();
    View().SetViewOrientation(TViewOrientation::Top);
    kit::Save(window, "handles-several");
    auto* const tool =
        dynamic_cast<xTransformAllObjectsWidget*>(xDocument::GetInputMode()->GetToolWidget(TToolLayer::Top));
    ASSERT_TRUE(tool);
    // The ball in the middle of both.
    double a[6], b[6];
    block->GetBounds(a);
    other->GetBounds(b);
    const auto middle = [&](int i) {
        // Bounds come as pairs of lowest and highest for each axis. On x the block spans about
        // -2.3 to 16.3 and the other 35 to 45, so their common middle is near 21.3.
        return (std::min(a[2 * i], b[2 * i]) + std::max(a[2 * i + 1], b[2 * i + 1])) / 2;
    };
    const auto pixel = [&](vec3d at) {
        // Pixel expects the block's own coordinates, so a point of the world is taken back into
        // them first.
        block->GetInverseTransform()->TransformPoint(at.data(), at.data());
        return Pixel(at);
    };
    const vec3d center(middle(0), middle(1), middle(2));
    kit::Drag(View(), pixel(center), pixel(center + vec3d(0, 6, 0)));
    kit::Settle();
    EXPECT_NEAR(other->GetTransform()->GetPosition()[1], 6, 0.2);
    EXPECT_NEAR(block->GetTransform()->GetPosition()[1], -4 + 6, 0.2);
    xDocument::GetInputMode()->ResetTool(TToolLayer::Top);
    // A single undo has to bring back both: the helper checks the block, the line after it the
    // other object.
    ExpectOneStep();
    EXPECT_EQ(other->GetTransform()->GetPosition()[1], 0) << "the step outlives the tool";
}

TEST_F(Handles, ScaleOneAxisByTheBarsOfTheLightForm) {
    const QTemporaryDir folder;
    // Makes an empty settings file in a temporary folder, so the test writes there and not into
    // the user's own.
    ASSERT_TRUE(QFile(folder.filePath("options.ini")).open(QIODevice::WriteOnly));
    SetLocalSettingsPath(folder.path() + '/');
    InitSettingsEngine();
    ASSERT_TRUE(WriteIntegerSetting("Custom", "LIGHT_GIZMO_ON", 1));
    // The tool is started anew after the option is written and before the settings close, so it
    // comes up in the light form.
    xDocument::GetInputMode()->SetTool(xTransformSelectionWidget::Kind, ToolFor(block), TToolLayer::Default, true,
                                       nullptr, true);
    CloseSettingsEngine();
    kit::Settle();
    kit::Save(window, "handles-light");
    const vec3d side = World({-5, 0, 0});
    // The bar lies beside the ball, about 0.29 of the size off the axis.
    const double ball = radius + size, bar = 2.35 * 0.125 * size;
    Drag({ball, bar, 0}, {ball + 5, bar, 0});
    // Pulling a bar by 5 keeps the opposite side without any modifier key: the width goes from 10
    // to 15 and the length stays 20.
    ExpectNear(World({-5, 0, 0}), side, 0.1);
    EXPECT_NEAR(distance(World({5, 0, 0}), side), 15, 0.3);
    EXPECT_NEAR(distance(World({0, 10, 0}), World({0, -10, 0})), 20, 1e-6);
    ExpectOneStep();
}

TEST_F(Handles, TurnTheAxesUnderASurfaceThatStays) {
    ASSERT_TRUE(xDocument::GetInputMode()->SetTool(xOrientateSelectionWidget::Kind, ToolFor(block)));
    kit::Settle();
    kit::Save(window, "handles-axes");
    const auto corners = [this] {
        const xPolyDataPtr placed = MakePolyData();
        // Takes the points as placed in the world, where turning the axes alone must not show.
        block->GetTransformedMesh(placed.get());
        return std::vector<ml::vec3f>(placed->Points().begin(), placed->Points().end());
    };
    const auto corner = corners();
    const vec3d pivot = World(vec3d(block->GetOrigin().data())), axis = World({1, 0, 0}) - World({});
    const double ring = radius - size / 4;
    Drag({ring, 0, 0}, {0, ring, 0});  // a quarter
    const vec3d turned = World({1, 0, 0}) - World({});
    // Two unit vectors a quarter turn apart have a dot product of 0; the tolerance of 0.03 allows
    // a little under 2 degrees.
    EXPECT_NEAR(dot(axis, turned), 0, 0.03);
    ExpectNear(World(vec3d(block->GetOrigin().data())), pivot, 1e-4);
    const auto now = corners();
    // The axes have turned but each point stays where it was, so the mesh must have been turned
    // the opposite way within them.
    for (std::size_t i = 0; i < corner.size(); ++i) ASSERT_LT(distance(now[i], corner[i]), 1e-4);
    ExpectOneStep();
}

TEST_F(Handles, StandAtEachSelectedReferencePlane) {
    const auto other = std::make_shared<xMeshLabel>(block, document.GetFirstAvailableObjectId(), false);
    vtkNew<vtkMatrix4x4> aside;
    // A new matrix is the identity; the element in the first row and last column shifts it by 80
    // along x.
    aside->SetElement(0, 3, 80);
    other->SetMatrix(aside);
    document.AddVisualObject(other, false);
    // Emptied on purpose, to see what the tool does when it starts without a selection.
    document.SetSelection({}, nullptr, false);
    xDocument::GetInputMode()->SetTool(xTransformReferencePlanesWidget::Kind, ToolFor(block));
    xDocument::GetDocumentState()->SceneRepaint(true);
    View().SetViewOrientation(TViewOrientation::Top);
    const auto push = [&](xMeshLabel& label) {
        vec3d from, to;
        label.GetCenter(from.data(), false);
        // Worked out here instead of by Pixel, which knows only the block's coordinates, while the
        // label may be either object.
        const vec3d at = View().WorldToDisplay(from) / View().GetPixelRatio();
        const QPoint start(std::lround(at.x), std::lround(View().height() - 1 - at.y));
        // Pulls 30 pixels down from the middle and returns how far the label went, so a result
        // near 0 means that no handle was caught.
        kit::Drag(View(), start, start + QPoint(0, 30));
        kit::Settle();
        label.GetCenter(to.data(), false);
        return distance(from, to);
    };
    EXPECT_GT(push(*block), 2) << "it was selected, as none was";
    xSelection both;
    both.Add(other.get());
    document.SetSelection(both, nullptr, false);
    EXPECT_GT(push(*other), 2);
    // With both selected, each must have handles of its own, so they are pushed one after the
    // other.
    both.Add(block);
    document.SetSelection(both, nullptr, false);
    EXPECT_GT(push(*block), 2);
    EXPECT_GT(push(*other), 2);
}

TEST_F(Handles, TurnObjectsAsOneAroundTheirMiddle) {
    vec3d before, after;
    block->GetCenter(before.data(), true);
    // Begins with z pointing up. The second target is opposite to the first, where the cross
    // product is zero and gives no axis to turn about. All three have length 1.
    for (const vec3d& to : {vec3d(1, 0, 0), vec3d(-1, 0, 0), vec3d(0, 0.6, 0.8)}) {  // once to the opposite
        const vec3d up(0, 0, 1);
        vec3d now;
        block->GetTransform()->TransformVector(up.data(), now.data());
        {
            // The braces end the undo step before the result is checked.
            const xUndoStep step(xDocument::GetUndoManager().get(), "Turn");
            TurnTogether({block}, now, to);
        }
        block->GetTransform()->TransformVector(up.data(), now.data());
        EXPECT_LT(distance(normalized(now), to), 1e-4);
        // The middle is compared with the one before the first turn, so drift from all three turns
        // would add up here.
        block->GetCenter(after.data(), true);
        EXPECT_LT(distance(before, after), 1e-4);
    }
}
