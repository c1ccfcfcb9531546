/*
 * Drives the tools for teeth with mouse events in a real window and checks where the teeth end up
 * and how many undo steps that took. The fixture builds an arch of library crowns, shows it and
 * starts the chain tool; FreeTeeth then puts the free transform tool in its place. Drag turns
 * places in space into pixels and plays hover, press, moves and release. Tests compare the results
 * of Centres from before and after. They name teeth by their index in `objects`, which follows the
 * order of the AddTeeth calls.
 */
#include <gtest/gtest.h>

#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/TeethArch.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

using ml::vec3d;

namespace {

/// The tool on the right canine of six upper front teeth, seen from the chewing side.
struct TeethChains : testing::Test {
    // The order counts: tools are registered before one is set, and the document and its view
    // exist before teeth are added. The camera is set before the tool starts, as later drags
    // convert places through it.
    TeethChains() {
        RegisterTeethTools();
        auto* const box = new QHBoxLayout(&window);
        box->setContentsMargins(0, 0, 0, 0);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        box->addWidget(views->GetWidget(), 1);
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        AddTeeth({13, 12, 11, 21, 22, 23}, 0);
        kit::Show(window, {1000, 700});
        auto* const camera = View().GetCamera();
        camera->SetFocalPoint(0, 8, 0);
        // From below and behind the front teeth, whose edges point down, since the arch opens
        // towards positive y.
        camera->SetPosition(0, 58, -100);
        camera->SetViewUp(0, -1, 0);
        camera->SetParallelScale(20);
        xDocument::GetInputMode()->SetTool(xTeethChainsWidget::Kind, ToolFor(objects[0].get()));
        Tool().SetTeeth(setup);
        auto* const panel = new TActiveToolWidget(Tool().GetParams()[0].mParams, &window);
        panel->setFixedWidth(280);
        box->addWidget(panel);
        xDocument::GetDocumentState()->SceneRepaint(false);
        kit::Settle();
    }
    // The tool goes first, while the document and the objects it works on still exist.
    ~TeethChains() override {
        xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
        document.Destroy();
    }

    // May be called again for the other jaw. `objects` and `setup` grow together, so one index
    // serves both: 0 to 5 are 13, 12, 11, 21, 22, 23, and three lower teeth added later are 6 to
    // 8.
    void AddTeeth(const std::vector<int>& numbers, double height) {
        // Lower teeth, here those above 30, have their edges up, and upper ones down.
        const double up = numbers[0] > 30 ? 1 : -1;
        std::vector<teeth::RowTooth> row;
        for (const int number : numbers)
            row.push_back(
                {number, {}, std::make_shared<teeth::ToothHull>((*teeth::FindLibraryTooth(number))->crown.get())});
        std::vector<vec3d> curve;
        // The front of the arch is at y = 0. At x = 14 the curve has reached y = 9.5 or so, and at
        // 28 it is at 50.
        for (double x = -28; x <= 28; ++x) curve.push_back({x, std::pow(std::abs(x / 28), 2.4) * 50, height});
        teeth::LayAlongArch(row, curve, {0, 0, up}, {0, 0, height});
        for (const teeth::RowTooth& tooth : row) {
            // The pose is worked into the points of the mesh, so each label starts out at its
            // place in the arch.
            const xPolyDataPtr mesh =
                teeth::PlacedTooth((*teeth::FindLibraryTooth(tooth.number))->crown.get(), tooth.pose);
            objects.push_back(std::make_shared<xMeshLabel>(QString::number(tooth.number), TCADObjectType::Crown,
                                                           document.GetFirstAvailableObjectId(), mesh.get()));
            document.AddVisualObject(objects.back(), false);
            setup.push_back({tooth.number, objects.back()->GetId(), {0, 0, up}});
        }
    }

    xTeethChainsWidget& Tool() const {
        // Casting to a reference throws if another tool is active, so a wrong tool ends the test
        // instead of being used.
        return dynamic_cast<xTeethChainsWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    xViewWidget& View() const { return *views->GetViewWidget(TViewMode::View3D); }
    // Reads the labels anew on each call; a result kept from earlier doesn't follow the teeth.
    std::vector<vec3d> Centres() const {
        std::vector<vec3d> centres(objects.size());
        for (std::size_t i = 0; i < objects.size(); ++i) objects[i]->GetCenter(centres[i].data(), false);
        return centres;
    }
    /// By the tooth itself.
    void Drag(const vec3d& from, const vec3d& to) const {
        const vec3d a = View().WorldToDisplay(from), b = View().WorldToDisplay(to);
        // The base class that both tools share, so that tests of either can use this.
        auto& tool = dynamic_cast<xTeethSetupWidget&>(*xDocument::GetInputMode()->GetToolWidget());
        const auto at = [](double v) { return static_cast<int>(std::lround(v)); };
        tool.OnMouseMove(at(a.x), at(a.y), at(a.x), at(a.y), TModifierKeys::None, &View());
        // A failed assertion returns from Drag alone and the test goes on, though it is marked as
        // failed.
        ASSERT_TRUE(tool.OnMouseLeftBeginDrag(at(a.x), at(a.y), TModifierKeys::None, &View()));
        // Goes there in three steps, the last of which is exactly at the end. A tool that added up
        // whole ways instead of counting from the start would overshoot.
        for (const double t : {.3, .7, 1.0}) {
            const vec3d p = a + (b - a) * t;
            tool.OnMouseMove(at(p.x), at(p.y), at(a.x), at(a.y), TModifierKeys::None, &View());
        }
        tool.OnMouseLeftEndDrag(at(b.x), at(b.y), TModifierKeys::None, &View());
    }

    // Destroyed last, as members go in reverse order; the window and the document may use it until
    // then.
    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    std::vector<std::shared_ptr<xMeshLabel>> objects;
    std::vector<xTeethChainsWidget::Tooth> setup;
};

}  // namespace

TEST_F(TeethChains, ADraggedToothTakesItsRowAlongInOneStep) {
    const std::vector<vec3d> before = Centres();
    kit::Save(window, "teeth_chains_before");
    // Off the middle of the tooth, so that the press is meant for its surface and not for a
    // handle.
    const vec3d beside = before[0] + vec3d(1.5, 1.5, -2);
    Drag(beside, beside + vec3d(-3, -3, 0));
    const std::vector<vec3d> after = Centres();
    kit::Save(window, "teeth_chains_after");
    EXPECT_GT(distance(after[0], before[0]), 2);
    // Tooth 21 across the midline has to keep its place exactly, not just nearly.
    EXPECT_EQ(after[3], before[3]);
    // One undo has to bring the whole row back, and one redo has to move it again.
    xDocument::GetUndoManager()->Undo();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(distance(Centres()[i], before[i]), 1e-4);
    xDocument::GetUndoManager()->Redo();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(distance(Centres()[i], after[i]), 1e-4);
}

TEST_F(TeethChains, BothJawsStayInTheBite) {
    // With upper teeth alone there is no bite to keep, so the option is hidden.
    EXPECT_FALSE(Tool().Params().KeepOcclusion.Visible);
    // Set 14 mm below the upper row, which leaves a gap that closing the bite has to take up.
    AddTeeth({41, 42, 43}, -14);
    Tool().SetTeeth(setup);
    EXPECT_TRUE(Tool().Params().KeepOcclusion.Visible);
    const std::vector<vec3d> open = Centres();
    Tool().Params().SetKeepOcclusionEmit(true, true);
    const std::vector<vec3d> closed = Centres();
    // All three lower teeth have to rise by more than 1 mm.
    for (const int lower : {6, 7, 8}) EXPECT_GT(closed[lower].z, open[lower].z + 1);
    // Lifts the upper canine away from the lower teeth. These may sink by less than half a
    // millimetre, so they can't drop back to where the jaws were open.
    Drag(closed[0], closed[0] + vec3d(0, 0, 2));
    for (const int lower : {6, 7, 8}) EXPECT_GT(Centres()[lower].z, closed[lower].z - .5);
    // Two steps, first the drag and then the closing of the bite.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    for (std::size_t i = 0; i < open.size(); ++i) EXPECT_LT(distance(Centres()[i], open[i]), 1e-4);
}

TEST_F(TeethChains, AnotherToothIsDraggedAtOnce) {
    int chosen = 0;
    Tool().ToothChosen = [&](int tooth, bool) { chosen = tooth; };
    const std::vector<vec3d> before = Centres();
    // Tooth 23 isn't held yet, so the press may go to its very middle. The same press has to
    // choose the tooth and drag it.
    Drag(before[5], before[5] + vec3d(2, -2, 0));
    kit::Settle();
    EXPECT_EQ(chosen, 23);
    EXPECT_GT(distance(Centres()[5], before[5]), 1);
    // Tooth 13, held until now, must not go along.
    EXPECT_LT(distance(Centres()[0], before[0]), 1e-3);
}

/// As long as nobody tells, the tool's object counts as another tooth.
TEST_F(TeethChains, ASingleToothIsHeldUnderItsOwnNumber) {
    // Starts the tool afresh, since the fixture has already told it about six teeth.
    xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
    xDocument::GetInputMode()->SetTool(xTeethChainsWidget::Kind, ToolFor(objects[0].get()));
    Tool().SetTeeth({setup[0]});
    EXPECT_EQ(Tool().GetTooth(), 13);
}

/// A plane along which bone is cut would else lie on the sleeves that hide the jaw.
TEST_F(TeethChains, APlaneKeptToItsSurfaceTakesNoOtherObject) {
    auto& input = *xDocument::GetInputMode();
    input.SetTool(xAddReferencePlaneWidget::Kind, ToolFor(objects[0].get()));
    auto& tool = dynamic_cast<xAddReferencePlaneWidget&>(*input.GetToolWidget());
    // Clicks on the middle of a tooth and tells whether the tool took a point there. Only two
    // clicks of this test are taken, so the four that would finish the tool aren't reached.
    const auto takes = [&](int tooth) {
        const vec3d place = View().WorldToDisplay(Centres()[tooth]);
        return tool.OnMouseLeftBeginDrag(int(place.x), int(place.y), TModifierKeys::None, &View());
    };
    EXPECT_TRUE(takes(1));
    tool.KeepToSurface();
    // Tooth 12 isn't the surface the tool was started on, so it is now passed over, while tooth 13
    // still takes the click.
    EXPECT_FALSE(takes(1));
    EXPECT_TRUE(takes(0));
}

struct FreeTeeth : TeethChains {
    // The base fixture has run by now, so the teeth and the view exist and its tool is simply
    // replaced.
    FreeTeeth() {
        auto& input = *xDocument::GetInputMode();
        input.SetTool(xFreeTransformObjectsByTypeWidget::Kind, ToolFor(objects[0].get()));
        tool = dynamic_cast<xFreeTransformObjectsByTypeWidget*>(input.GetToolWidget());
        tool->SetTeeth(setup);
    }
    // Belongs to the input mode and holds only until another tool is set.
    xFreeTransformObjectsByTypeWidget* tool;
};

TEST_F(FreeTeeth, SeveralMoveTogetherAndOutOfTheOthers) {
    const std::vector<vec3d> before = Centres();
    const vec3d beside = before[0] + vec3d(1.5, 1.5, -2);
    tool->SetSelected({13, 12});
    Drag(beside, beside + vec3d(-2, -3, 0));
    std::vector<vec3d> after = Centres();
    // The hand went sqrt(4 + 9) = 3.6 mm, nearly all of which has to arrive.
    EXPECT_GT(distance(after[0], before[0]), 3);
    // Both teeth shift by the same way, so their distance is kept.
    EXPECT_LT(distance(after[0] - before[0], after[1] - before[1]), 1e-4);
    EXPECT_EQ(after[2], before[2]);
    // Back at the start, so that `before` and `beside` hold for the next drag as well.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());

    // They would cut into the central incisor, which stays.
    tool->Options().SetResolveWithoutChainEmit(true, true);
    Drag(beside, beside + vec3d(2, 0, 0));
    after = Centres();
    // Of the 2 mm asked for, less than 1.5 may remain once the teeth are freed from their
    // neighbour.
    EXPECT_LT(after[0].x - before[0].x, 1.5);
    EXPECT_EQ(after[2], before[2]);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());

    // From here on only the held tooth 13 and its mirrored partner 23 move, and nothing is
    // resolved that could shift them further.
    tool->SetSelected({});
    tool->Options().SetResolveWithoutChainEmit(false, true);
    tool->Options().SetMirrorPlacementEmit(true, true);
    tool->Directions().InvokeHorizontal();
    kit::Settle();
    Drag(beside, beside + vec3d(-2, -1, 0));
    const vec3d way = Centres()[0] - before[0], other = Centres()[5] - before[5];
    // In a mirror across the midline x changes its sign while y stays, and the horizontal
    // direction leaves z alone.
    EXPECT_NEAR(way.x, -other.x, .1);
    EXPECT_NEAR(way.y, other.y, .1);
    EXPECT_NEAR(way.z, 0, 1e-6);
}

TEST_F(FreeTeeth, TapersTowardsTheEdge) {
    ASSERT_TRUE(tool->Choose(11));
    auto* const camera = View().GetCamera();
    // Looks from the front with z upwards, so the axis of the tooth lies upright in the view.
    camera->SetPosition(0, -92, 0);
    camera->SetViewUp(0, 0, 1);
    tool->Modes().InvokeTaperTeeth();
    kit::Settle();
    // The width along x of the lowest and of the highest fifth of tooth 11. Index 0 is the edge,
    // which points down, and index 1 the neck.
    const auto widths = [this] {
        xPolyDataPtr mesh = MakePolyData();
        objects[2]->GetTransformedMesh(mesh.get());
        float low = 1e9f, high = -1e9f;
        for (const ml::vec3f& p : mesh->Points()) low = std::min(low, p.z), high = std::max(high, p.z);
        std::array<float, 2> width{};
        for (const bool neck : {false, true}) {
            float least = 1e9f, most = -1e9f;
            for (const ml::vec3f& p : mesh->Points())
                if (neck ? p.z > high - (high - low) / 5 : p.z < low + (high - low) / 5)
                    least = std::min(least, p.x), most = std::max(most, p.x);
            width[neck] = most - least;
        }
        return width;
    };
    // Listens as another part of the program would: a new shape has to be announced, not only
    // drawn.
    struct : IxMeshLabelEvent {
        void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) override { reshaped = label; }
        void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel*) override {}
        const xMeshLabel* reshaped = nullptr;
    } others;
    xDocument::GetInputMode()->xMeshLabelEventSource::Register(&others);
    const auto before = widths();
    // The handle is the first thing above the tooth's edge.
    const vec3d centre = Centres()[2];
    // Searches downwards from the middle in steps of 0.3 mm, dragging 2 mm further down wherever
    // something takes the press, until the shape has changed.
    for (double away = 3; away < 25 && widths() == before; away += .3) {
        const vec3d from = View().WorldToDisplay(centre - vec3d(0, 0, away)),
                    to = View().WorldToDisplay(centre - vec3d(0, 0, away + 2));
        const auto at = [](double v) { return static_cast<int>(std::lround(v)); };
        if (!tool->OnMouseLeftBeginDrag(at(from.x), at(from.y), TModifierKeys::None, &View())) continue;
        tool->OnMouseMove(at(to.x), at(to.y), at(from.x), at(from.y), TModifierKeys::None, &View());
        tool->OnMouseLeftEndDrag(at(to.x), at(to.y), TModifierKeys::None, &View());
    }
    // `others` lives on the stack, so it is taken off the list before the test returns.
    xDocument::GetInputMode()->xMeshLabelEventSource::Unregister(&others);
    EXPECT_EQ(others.reshaped, objects[2].get());
    const auto after = widths();
    // The edge has to widen by more than 5 percent, while the neck stays within 10 percent.
    EXPECT_GT(after[0], 1.05f * before[0]);
    EXPECT_NEAR(after[1], before[1], .1f * before[1]);
    xDocument::GetUndoManager()->Undo();
    // Exactly equal, as undo has to bring back the points themselves and not a scaling by the
    // inverse factor.
    EXPECT_EQ(widths(), before);
}

TEST_F(FreeTeeth, CrownsAdaptToTheOtherJawInOneStep) {
    // The lowest point of tooth 13, which is its edge.
    const auto edge = [this] {
        xPolyDataPtr mesh = MakePolyData();
        objects[0]->GetTransformedMesh(mesh.get());
        return std::ranges::min(mesh->Points(), {}, [](const ml::vec3f& p) { return p.z; }).z;
    };
    // The plate lies half a millimetre above the edge, so the crown reaches that far through it.
    const float before = edge(), bite = before + 0.5f;
    const std::vector<ml::vec3f> corners{{-60, -60, bite}, {60, -60, bite}, {60, 60, bite}, {-60, 60, bite}};
    const std::vector<ml::triangle_ids> plate{{0, 1, 2}, {0, 2, 3}};
    // Given as the lower scan, the one that an upper tooth meets.
    tool->SetScans(MakeMesh(corners, plate), nullptr);
    tool->Options().SetMorphingEmit(true, true);
    // The option puts off its work until its callback has returned, so events have to run before
    // the edge is measured.
    kit::Settle();
    EXPECT_NEAR(edge(), bite, 1e-3f);
    tool->Options().SetMorphingEmit(false, true);
    kit::Settle();
    // Switched off, the crown gets its kept points back, without any rounding.
    EXPECT_EQ(edge(), before);
    // Switching on and switching off are a step each: the first undo adapts the crown again, the
    // second frees it.
    xDocument::GetUndoManager()->Undo();
    EXPECT_NEAR(edge(), bite, 1e-3f);
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(edge(), before);
}
