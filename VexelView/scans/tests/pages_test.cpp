/*
 * Drives the pages for scans through a real main window, by pressing buttons and clicking into the
 * 3-D views as a user would. A scan comes from outside or from an object of the plan, is handed to
 * the matching page, and there is fitted to the CT or to another object. "nextButton" then applies
 * the result and "prevButton" drops it. The tests compare the object in the plan with the
 * patient's teeth, and check what the page leaves behind: undo steps, visibility, the look of the
 * volume. Events must be settled after each action before its outcome is read.
 */
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QSlider>
#include <QTest>
#include <QToolButton>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/ScanMatching.h"
#include "VexelView/scans/Scans.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xColorScheme.h"
#include "testing/phantom/mesh.h"

using ml::vec3d;

namespace {

const phantom::Head& Patient() {
    static const phantom::Head head;
    return head;
}

// Computed once, as several tests need it; they take copies through Moved and leave this one
// alone.
const phantom::Mesh& LowerScan() {
    static const phantom::Mesh scan = [] {
        phantom::ScanOptions options;
        options.triangles = 80'000;
        return Patient().Scan(options);
    }();
    return scan;
}

/// The lower scan somewhere else.
xPolyDataPtr Moved(const std::function<vec3d(const vec3d&)>& away) {
    // Keeps the order of the points, on which Error relies when it compares them index by index.
    vtkNew<vtkPoints> points;
    for (const auto& p : LowerScan().points) points->InsertNextPoint(away(vec3d(p.data())).data());
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [a, b, c] : LowerScan().triangles) triangles.push_back({a, b, c});
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

class ScanPages : public testing::Test {
protected:
    // The program is static and serves all tests of the process, while each test gets a window of
    // its own. The volume is 300 x 300 x 240 voxels of 0.4 mm, so 120 x 120 x 96 mm.
    ScanPages() {
        static const Program program;
        RegisterScans();
        window.emplace(QSize(1366, 768), std::array{300, 300, 240}, 0.4);
    }
    TMainForm& Form() { return **window; }
    template <class T>
    T* Find(const char* name) {
        return Form().findChild<T*>(name);
    }
    // The cast is unchecked and holds only as long as this kind of page is what is registered
    // under that id.
    T3DObjectMatchingWizard& Matching() {
        return static_cast<T3DObjectMatchingWizard&>(*Form().MainTabWidget->getWizard(_WIZARD_STL_REGISTRATION));
    }
    // A missing or disabled button fails the test but ends only this function, so the lines after
    // a Press still run.
    void Press(const char* name) {
        auto* const button = Find<QAbstractButton>(name);
        ASSERT_TRUE(button && button->isEnabled()) << name;
        button->click();
        kit::Settle();
    }
    /// Clicks where a view shows a place of the volume.
    void Mark(xViewWidgetBase& view, const VolumePoint& place) {
        const DisplayPoint at = view.WorldToDisplay(place);
        // The view counts its rows from the bottom and the widget from the top: in a view 600
        // high, row 0 becomes 599.
        kit::Click(view, {int(at.v[0]), view.height() - 1 - int(at.v[1])});
        kit::Settle();
    }

    /// Cheek sides of lower teeth, which both views show from the front.
    void MarkTeeth(const std::function<vec3d(const vec3d&)>& away, const MmPoint& middle) {
        xViewWidgetBase& ct = *Form().LayoutManager->Get3DWindow()->Widget3D();
        auto* const own = Find<TPresenterWindow3D>("registrationSTLWindow");
        // Places in the views are in units of the volume's spacing, so millimetres are divided by
        // it.
        const double unit = Form().Volume()->GetDataSpacing();
        for (const int fdi : {43, 33, 31, 41}) {
            for (const auto& tooth : Patient().Truth().teeth) {
                if (tooth.fdi != fdi) continue;
                // A place 60 % of the way from neck to tip, then set off outwards, so it lies in
                // front of the tooth and a click there meets the cheek side.
                const vec3d place =
                    vec3d(tooth.cervix.data()) * 0.4 + vec3d(tooth.tip.data()) * 0.6 + vec3d(tooth.outward.data()) * 3.;
                // The CT is marked before the scan for each tooth. The undo test depends on this
                // order.
                Mark(ct, Form().Volume()->Convertmm_3D({{place.x, place.y, place.z}}));
                // The scan's window shows the mesh about its middle, so the place is first moved
                // as the scan was, then taken from that middle.
                const vec3d mm = (away(place) - vec3d(middle.v)) / unit;
                // The scans marked here are a quarter turn away, so the front of the teeth is seen
                // from the side. The view has to be turned before Mark asks where the place
                // appears in it.
                own->Widget3D()->SetSagittalView(-1);
                Mark(*own->Widget3D(), {{mm.x, mm.y, mm.z}});
            }
        }
    }

    /// How far the plan's scan lies from the patient's teeth, at most.
    double Error(const TSurface& object) {
        // Goes through the pose of the object, so this measures what the plan would show, not the
        // raw mesh.
        const xPolyDataPtr placed = planmesh::InPatient(object, *Form().Volume());
        double worst = 0;
        for (std::size_t i = 0; i < LowerScan().points.size(); ++i)
            worst = std::max(worst, distance(vec3d(placed->Points()[i]), vec3d(LowerScan().points[i].data())));
        return worst;
    }

    // Optional, so that it can be built in the constructor's body, after the program and the
    // registration; a plain member would be made before both.
    std::optional<OpenWindow> window;
};

}  // namespace

TEST_F(ScanPages, MatchesAScanByPointsAndItsSurface) {
    // The scanner's frame: a quarter turn about the patient's long axis, and a shift.
    const auto away = [](const vec3d& p) { return vec3d(-p.y + 15, p.x - 40, p.z + 90); };
    const xPolyDataPtr mesh = Moved(away);

    ScanMatching::Scan what;
    what.Surface = planmesh::Centre(*mesh);
    // The scan starts where its own frame puts it, a quarter turn and a shift away from the teeth.
    what.Pose.Position = Form().Volume()->Convertmm_3D(what.Surface.Middle);
    what.Name = "Anatomy";
    Matching().Match(what);
    kit::Settle();
    auto* const own = Find<TPresenterWindow3D>("registrationSTLWindow");
    ASSERT_TRUE(own);
    // There is nothing to apply before the first fit.
    EXPECT_FALSE(Find<QToolButton>("nextButton")->isEnabled());

    // The automatic way needs no markers. What follows goes the other way, by marked teeth and
    // then by the surface.
    Press("btnAutomaticMatching");
    kit::Save(Form(), "scan_assisted");
    EXPECT_TRUE(Find<QLabel>("lblPrecision")->text().startsWith("Delta: 0.0"));

    MarkTeeth(away, what.Surface.Middle);
    kit::Save(Form(), "scan_marked");
    Press("btnFitPoints");
    kit::Save(Form(), "scan_points");
    Press("btnBestFit");
    kit::Save(Form(), "scan_matched");
    Press("nextButton");
    kit::Settle();
    EXPECT_EQ(Form().GetLayoutType(), _WIZARD_IMPORT_DATA);
    // Applying also has to take down the extra view that the page had opened.
    EXPECT_FALSE(Find<TPresenterWindow3D>("registrationSTLWindow"));
    kit::Save(Form(), "scan_imported");

    const std::vector<TSurface*> all = planmesh::All(Form());
    // The scan came from outside the plan, so applying it must add exactly one object.
    ASSERT_EQ(all.size(), 1u);
    EXPECT_LT(Error(*all[0]), 0.2);
}

TEST_F(ScanPages, AsksBeforeItTakesAnotherPatientsScan) {
    phantom::HeadOptions twin;
    twin.seed = 100;  // the most alike
    phantom::ScanOptions options;
    options.triangles = 80'000;
    const phantom::Mesh scan = phantom::Head(twin).Scan(options);
    vtkNew<vtkPoints> points;
    for (const auto& p : scan.points) points->InsertNextPoint(p.data());
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [a, b, c] : scan.triangles) triangles.push_back({a, b, c});
    const xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    // The other patient's scan is added without any motion, so the best fit starts close and can
    // succeed in spite of the wrong teeth.
    TSurface* const object = planmesh::Add(Form(), *mesh, "Anatomy", planmesh::ColorOf("Anatomy"));
    ASSERT_TRUE(object);
    Matching().Match(ScanMatching::Scan::Of(*object));
    kit::Settle();
    Press("btnBestFit");
    // The fit itself is accepted; doubts are raised only when the user goes on.
    ASSERT_TRUE(Find<QToolButton>("nextButton")->isEnabled()) << Find<QLabel>("lblPrecision")->text().toStdString();
    bool asked = false;
    // Set up before the press, since the question may already be open and waiting for an answer
    // before the press returns.
    kit::WhenOpen("showWarningDialog", [&](QDialog& question) {
        asked = true;
        kit::Save(question, "scan_of_another");
        question.reject();
    });
    Press("nextButton");
    // Waits up to 20 seconds with events running, as the question may come some time after the
    // press.
    EXPECT_TRUE(QTest::qWaitFor([&] { return asked; }, 20000));
    kit::Settle();
    EXPECT_EQ(Form().GetLayoutType(), _WIZARD_STL_REGISTRATION) << "nothing was applied";
    Press("prevButton");
}

TEST_F(ScanPages, RefinesAnObjectOfThePlan) {
    xThemeManager::Instance()->ApplyThemeId("light");
    // The shift is sqrt(0.49 + 0.25 + 0.36), about 1.05 mm, small enough to go straight to the
    // best fit without markers.
    const xPolyDataPtr mesh = Moved([](const vec3d& p) { return p + vec3d(0.7, -0.5, 0.6); });
    TSurface* const object = planmesh::Add(Form(), *mesh, "Anatomy", planmesh::ColorOf("Anatomy"));
    ASSERT_TRUE(object);
    const ItemPose before = object->Pose();
    // Used twice, once to cancel and once to apply. The object given last ties the scan to the
    // plan, so the result has to land in its pose.
    const auto match = [&] {
        Matching().Match(
            {{object->GetPolyObjectVTK()->SharedMesh(), *object->Record.FileOrigin}, before, "Anatomy", object});
        kit::Settle();
        Press("btnBestFit");
    };
    match();
    kit::Save(Form(), "scan_refined_light");
    Press("prevButton");
    EXPECT_EQ(Form().GetLayoutType(), _WIZARD_IMPORT_DATA);
    EXPECT_EQ(object->Pose(), before) << "cancelled";
    // An object of the plan must be seen again once the page is left without a result.
    EXPECT_TRUE(object->GetPolyObjectVTK()->GetVisibility());
    match();
    Press("nextButton");
    EXPECT_LT(Error(*object), 0.2);
    Form().LayoutManager->SetLayoutType(_WIZARD_OBJECT_LIST);
    kit::Settle();
    kit::Save(Form(), "scan_objects_light");
    // A single undo has to restore the pose, so applying may leave no more than one step.
    Form().Undo();
    EXPECT_EQ(object->Pose(), before);
    // The theme belongs to the whole program and would otherwise stay light for the tests that
    // follow.
    xThemeManager::Instance()->ApplyThemeId("dark");
}

TEST_F(ScanPages, MatchesAScanToAnother) {
    const auto away = [](const vec3d& p) { return vec3d(-p.y + 15, p.x - 40, p.z + 20); };
    // This one is in another frame and has to move; the second already lies on the teeth and
    // serves as the target.
    TSurface* const fresh = planmesh::Add(Form(), *Moved(away), "Waxup-Prosthesis", Qt::white);
    const auto same = [](const vec3d& p) { return p; };
    TSurface* const old = planmesh::Add(Form(), *Moved(same), "Anatomy", planmesh::ColorOf("Anatomy"));
    const ItemPose before = old->Pose();
    Form().LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA);
    kit::Settle();
    Press("btnMatchingSTL");
    Press("btnAutomaticMatching");
    kit::Save(Form(), "scan_on_scan");
    // Looks the label up each time, because it comes and goes with the button and a kept pointer
    // could outlive it.
    const auto legend = [&] { return Find<QLabel>("lblScalarBar"); };
    ASSERT_TRUE(legend());
    EXPECT_TRUE(legend()->text().startsWith("Error: average 0.00, min 0.00, max 0.0"))
        << legend()->text().toStdString();
    // The first press takes the colours' legend away, the second brings it back.
    Press("btnError");
    EXPECT_FALSE(legend());
    Press("btnError");
    EXPECT_TRUE(Find<QLabel>("lblPrecision")->text().startsWith("Delta: 0.00"));
    EXPECT_TRUE(Find<QToolButton>("nextButton")->isEnabled());
    for (const int target : {0, 1}) {
        auto* const targets = Find<QComboBox>("targetCmb");
        targets->setCurrentIndex(target);
        // Setting the index from code doesn't emit this signal in Qt, only a user's choice does,
        // so the test has to send it.
        emit targets->activated(target);
        EXPECT_FALSE(Find<QToolButton>("nextButton")->isEnabled()) << "found on another target";
    }
    MarkTeeth(away, *fresh->Record.FileOrigin);
    Press("btnFitPoints");
    kit::Save(Form(), "scan_on_scan_points");
    Press("btnBestFit");
    EXPECT_TRUE(Find<QLabel>("lblPrecision")->text().startsWith("Delta: 0.00"));
    Press("nextButton");
    // Ten times tighter than against the CT, since both objects are the same mesh and can coincide
    // almost exactly.
    EXPECT_LT(Error(*fresh), 0.02);
    EXPECT_EQ(old->Pose(), before);
    // The volume must be visible again after a match that had another scan as its target.
    EXPECT_TRUE(Form().LayoutManager->GetPresenter3D()->GetVolumeVisibility());

    Press("btnMatchingSTL");
    // The window goes while the page still holds its scans, views and markers, and has to close
    // without a crash.
    Form().close();  // with the page open
}

TEST_F(ScanPages, UndoTakesMarkersBackAndLeavesThePlan) {
    const auto away = [](const vec3d& p) { return vec3d(-p.y + 15, p.x - 40, p.z + 20); };
    TSurface* const object = planmesh::Add(Form(), *Moved(away), "Anatomy", planmesh::ColorOf("Anatomy"));
    ASSERT_TRUE(object);
    TButton* const undo = Form().UpperToolbar->Button(TUpperToolbar::tr("Undo"));
    Matching().Match(ScanMatching::Scan::Of(*object));
    kit::Settle();
    // Adding the object was a step of the plan, yet the button is off: while the page is open,
    // undo works on its markers alone.
    EXPECT_FALSE(undo->isEnabled());
    MarkTeeth(away, *object->Record.FileOrigin);
    const QString all = Find<QLabel>("lblMarkers")->text();
    EXPECT_EQ(all, "Marked: 4 on the CT, 4 on the scan");
    // Takes back single clicks, the latest first. The last one was on the scan, so its count drops
    // before that of the CT.
    undo->click();
    EXPECT_EQ(Find<QLabel>("lblMarkers")->text(), "Marked: 4 on the CT, 3 on the scan");
    undo->click();
    EXPECT_EQ(Find<QLabel>("lblMarkers")->text(), "Marked: 3 on the CT, 3 on the scan");
    // Six markers are left, so the seventh undo finds none. It must not reach the plan and take
    // the object away.
    for (int i = 0; i < 7; ++i) Form().Undo();
    EXPECT_EQ(Find<QLabel>("lblMarkers")->text(), "Marked: 0 on the CT, 0 on the scan");
    EXPECT_FALSE(object->IsDeleted());
    Press("prevButton");
    // With the page closed the same button is back to the plan's steps, the last of which added
    // the object.
    undo->click();
    EXPECT_TRUE(object->IsDeleted()) << "the plan's own last step";
}

TEST_F(ScanPages, ListTheObjectsAlsoWithoutSpace) {
    planmesh::Add(Form(), *Moved([](const vec3d& p) { return p; }), "Anatomy", planmesh::ColorOf("Anatomy"));
    TLayoutManager& layout = *Form().LayoutManager;
    layout.SetLayoutType(_MPR_LAYOUT);
    layout.SetDesktopView(_MPR_VIEW);
    kit::Settle();
    // The pointer is kept across the change of view below, so it has to be the same widget that
    // moves, not a new one.
    auto* const tree = Find<QWidget>("ObjectsTreeListWidget");
    ASSERT_TRUE(tree);
    EXPECT_TRUE(tree->isVisible());
    kit::Save(Form(), "tree_without_space");
    layout.SetDesktopView(_MPR_3D_VIEW);
    kit::Settle();
    EXPECT_TRUE(tree->isVisible());
    // With a 3-D view on the screen, the tree has to lie on top of it as its child.
    EXPECT_EQ(tree->parentWidget(), layout.Get3DWindow()->Widget3D());
}

TEST_F(ScanPages, KeepsTheMarkersOfAProsthesis) {
    ScanMatching::Scan scan;
    scan.Surface = planmesh::Centre(*Moved([](const vec3d& p) { return p; }));
    scan.Name = "Lower jaw";
    scan.Markers = {{{1.25, -3, 7.5}, 2900}, {{4, 5, 6}, 3000}};
    ScanMatching::PutIntoPlan(Form(), scan);
    // Reads the markers back from the object that was just put last into the plan, so both the
    // place and the peak have to survive being stored there.
    const auto again = ScanMatching::Scan::Of(*planmesh::All(Form()).back()).Markers;
    ASSERT_EQ(again.size(), 2u);
    EXPECT_LT(distance(again[0].Place, scan.Markers[0].Place), 1e-6);
    EXPECT_EQ(again[1].Peak, 3000);
}

TEST_F(ScanPages, ShowWhatIsAsDenseAsMarkersUntilTheyClose) {
    ScanMatching::Scan what;
    what.Surface = planmesh::Centre(*Moved([](const vec3d& p) { return p; }));
    what.Pose.Position = Form().Volume()->Convertmm_3D(what.Surface.Middle);
    what.Name = "Lower jaw";
    what.Markers = {{{0, 0, 0}, 3000}, {{9, 0, 0}, 3000}, {{0, 9, 0}, 3000}};  // nowhere in this patient
    xVolumeVTK& ct = *Form().LayoutManager->GetPresenter3D();
    ASSERT_TRUE(ct.SetVolumeTemplate("Bones"));
    // Holds a copy, as `auto` drops a reference; otherwise the comparisons below would set the
    // options against themselves.
    const auto look = ct.GetVolumeOptions();
    Matching().Match(what);
    kit::Settle();
    auto* const slider = Find<QSlider>("sliderReferencePoints");
    // The slider has to be on show for a scan that brings markers, even if the patient has none
    // like them.
    ASSERT_TRUE(slider && slider->isVisible());
    // Setting another value emits the change at once, so the view follows without a mouse.
    slider->setValue(2000);
    kit::Save(Form(), "scan_markers");
    EXPECT_NE(ct.GetVolumeOptions()[1].Intensity, look[1].Intensity);
    Press("prevButton");
    // Leaving the page must bring back each point of the look, not only the one checked above.
    for (std::size_t i = 0; i < look.size(); ++i) EXPECT_EQ(ct.GetVolumeOptions()[i].Intensity, look[i].Intensity);
}
