/*
 * Exercises the colouring of surfaces end to end, with a real document, a 3D view and the legend.
 * The fixture builds two spheres; a test asks for colours and reads the result from the arrays
 * "Values" and "ValueColors" of the mesh. Show measures at once, but a move alone is followed
 * later, so a test that only moves or rebuilds something has to let kit::Settle run before it
 * reads.
 */
#include <gtest/gtest.h>
#include <vtkPointData.h>
#include <vtkSphereSource.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include <QLabel>
#include <QMenu>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/tests/Ball.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

namespace {

/// Two balls of 10 mm that reach 0.5 mm into each other.
struct Balls : testing::Test {
    Balls() {
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        one = Add("One", 0);
        other = Add("Other", 19.5);
        kit::Show(window, {900, 700});
        views->GetWidget()->resize(900, 700);
        colors = std::make_unique<SurfaceColors>(views->GetViewWidget(TViewMode::View3D));
    }
    // The colours go first, while the view that holds their legend and the document they watch are
    // still there.
    ~Balls() override {
        colors.reset();
        document.Destroy();
    }
    xMeshLabel* Add(const QString& name, double x) {
        vtkNew<vtkSphereSource> ball;
        ball->SetRadius(10);
        // Steps of 4.5 degrees around and, with 81 rings counting both poles, of 2.25 degrees down
        // put vertices exactly at x = 10 and x = -10, where the balls meet. An even number of
        // rings would have none on the equator, and the depths read there would be too small.
        ball->SetThetaResolution(80);
        ball->SetPhiResolution(81);
        ball->Update();
        const xPolyDataPtr mesh = MakePolyData();
        (void)mesh->Adopt(ball->GetOutput());
        auto label =
            std::make_shared<xMeshLabel>(name, TCADObjectType::Model, document.GetFirstAvailableObjectId(), mesh.get());
        Place(*label, x);
        document.AddVisualObject(label, false);
        return label.get();
    }
    // Starts from a fresh transform, so x is a position and not a step: 19 after 19.5 puts the
    // ball at 19.
    static void Place(xMeshLabel& label, double x) {
        vtkNew<vtkTransform> place;
        place->Translate(x, 0, 0);
        label.SetTransform(place);
    }
    // The deepest or nearest value on the first ball. The array is there only while values are
    // shown, so a Show has to come before.
    double Least() const {
        double range[2]{};
        one->GetMesh()->GetPointData()->GetArray("Values")->GetRange(range);
        return range[0];
    }

    // Declared first, so it is made before the window and the document and outlives both.
    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    xMeshLabel *one = nullptr, *other = nullptr;
    std::unique_ptr<SurfaceColors> colors;
};

}  // namespace

TEST_F(Balls, ShowWhereTheyTouchWhileOneMoves) {
    colors->Show(*one, SurfaceColors::By::Contacts, other);
    EXPECT_NEAR(Least(), -0.5, 0.03);
    // No new Show here: the colours have to notice the move themselves. The radii add up to 20, so
    // the overlap is 20 - 19 = 1.
    Place(*other, 19);
    kit::Settle();
    EXPECT_NEAR(Least(), -1, 0.03);
    EXPECT_TRUE(window.findChild<xScalarBar*>()->isVisible());
    Place(*other, 20.7);
    colors->Show(*one, SurfaceColors::By::Distances, other);
    EXPECT_NEAR(Least(), 0.7, 0.03);
    colors->Show(*one, SurfaceColors::By::Curvature, nullptr);
    // A sphere of radius 10 bends by 1 / 10 everywhere, and bending outwards counts as negative.
    EXPECT_NEAR(Least(), -0.1, 0.01);
    Place(*other, 19);
    // Both balls stand in both lists. The result must still be the overlap with the other ball
    // alone, 20 - 19 = 1.
    colors->Show({one, other}, SurfaceColors::By::Contacts, {one, other});
    EXPECT_NEAR(Least(), -1, 0.03) << "it looks at itself";
    EXPECT_TRUE(other->AreValuesShown());
}

TEST_F(Balls, ShowWhereTheyTouchAnyOther) {
    // Overlaps the first ball by 1 mm on the far side, deeper than the 0.5 mm of the other. Once
    // it has gone to -30, those 0.5 mm are the deepest again.
    xMeshLabel* const third = Add("Third", -19);
    QMenu menu;
    SurfaceColors::AddEntries(menu, *one);
    const auto entries = menu.findChildren<QAction*>();
    const auto all =
        std::find_if(entries.begin(), entries.end(), [](const QAction* e) { return e->text() == "All Visible"; });
    ASSERT_NE(all, entries.end());
    (*all)->trigger();
    EXPECT_NEAR(Least(), -1, 0.03);
    Place(*third, -30);
    kit::Settle();
    EXPECT_NEAR(Least(), -0.5, 0.03);
}

TEST_F(Balls, LieOverTheColoursOfAScan) {
    vtkNew<vtkUnsignedCharArray> scanned;
    scanned->SetName(xArrayNames::Colors);
    scanned->SetNumberOfComponents(3);
    scanned->SetNumberOfTuples(one->GetMesh()->GetNumberOfPoints());
    scanned->FillValue(120);
    one->GetMesh()->GetPointData()->AddArray(scanned);
    colors->Show(*one, SurfaceColors::By::Contacts, other);
    const auto points = one->GetMesh()->Points();
    // An iterator into the points gives the index of the colour, as both arrays have one entry for
    // each vertex. Red and green are enough to tell a tint from the even grey.
    const auto differs = [&](auto nearest) {
        const auto at = std::distance(points.begin(), nearest);
        auto* const shown = one->GetMesh()->GetPointData()->GetArray("ValueColors");
        return shown->GetComponent(at, 0) != 120 || shown->GetComponent(at, 1) != 120;
    };
    EXPECT_TRUE(differs(std::ranges::max_element(points, {}, &ml::vec3f::x)));
    EXPECT_FALSE(differs(std::ranges::min_element(points, {}, &ml::vec3f::x))) << "nothing touches it there";
    // The vertex at x = 10 is now 6 mm from the other centre and so 10 - 6 = 4 mm deep, which
    // takes the last colour of the legend's table.
    Place(*other, 16);
    kit::Settle();
    EXPECT_NEAR(Least(), -4, 0.03);
    double strongest[3];
    one->GetMesh()
        ->GetPointData()
        ->GetArray("ValueColors")
        ->GetTuple(std::distance(points.begin(), std::ranges::max_element(points, {}, &ml::vec3f::x)), strongest);
    EXPECT_EQ(ml::vec3d(strongest), ml::vec3d(255, 0, 255)) << "where it dips deepest";
}

TEST_F(Balls, LoseTheirColoursWithTheOther) {
    colors->Show(*one, SurfaceColors::By::Contacts, other);
    document.DeleteVisualObject(other, true);
    EXPECT_FALSE(one->AreValuesShown());
    EXPECT_FALSE(window.findChild<xScalarBar*>()->isVisible());
    xDocument::GetUndoManager()->Undo();
    // Uses the same pointer as before the deletion, so the undo has to bring back the very same
    // object, not a copy.
    colors->Show(*one, SurfaceColors::By::Contacts, other);
    document.DeleteVisualObject(one, true);
    EXPECT_FALSE(one->AreValuesShown()) << "undo would bring it back without a legend";
}

TEST_F(Balls, ShowHowFarABodyOfVoxelsIs) {
    auto body = std::make_shared<xVolumeLabel>("Body", TCADObjectType::Model, document.GetFirstAvailableObjectId());
    MakeBall(body->GetVolume(), 3, 0.5);
    body->Reconstruct();
    document.AddVisualObject(body, false);
    vtkNew<vtkTransform> place;
    // The radii 10 and 3 and the gap of 0.4 add up to 13.4. The second ball is more than 10 mm
    // away, so the least value tells of the first alone.
    place->Translate(0, 13.4, 0);  // 0.4 mm above the first
    body->SetTransform(place);
    QMenu menu;
    SurfaceColors::AddEntries(menu, *body);
    const auto lists = menu.findChildren<QMenu*>();
    const auto distances = std::ranges::find(lists, "Distances", &QMenu::title);
    ASSERT_NE(distances, lists.end());
    (*distances)->actions().front()->trigger();
    const auto least = [&] {
        double range[2]{};
        body->GetMesh()->GetPointData()->GetArray("Values")->GetRange(range);
        return range[0];
    };
    ASSERT_TRUE(body->AreValuesShown());
    EXPECT_NEAR(least(), 0.4, 0.05);
    // Adds to the move already in the transform: 13.4 + 0.3 = 13.7, a gap of 0.7.
    place->Translate(0, 0.3, 0);
    body->SetTransform(place);
    kit::Settle();
    EXPECT_NEAR(least(), 0.7, 0.05);
    body->Reconstruct();
    kit::Settle();
    EXPECT_TRUE(body->AreValuesShown()) << "lost with the surface";
}
