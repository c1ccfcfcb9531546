/*
 * Checks that images and plan stay together when the voxel grid is turned, trimmed, mirrored or
 * tilted, that segmented surfaces are closed and free of specks, and that the side letters in the
 * views are true. The GridChange fixture puts one bright voxel and a tooth marker at the same
 * place, and Apart measures how far they have separated after a change. The last test opens a
 * window of its own and repeats its checks in many layouts, with changes that add up from one
 * round to the next.
 */
#include <QAbstractButton>
#include <cmath>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/tests/letters.h"
#include "VexelView/volume/GridChanges.h"
#include "VexelView/volume/VolumePages.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

/// The patient's window with a mark in the images and an object of the plan at the same place.
class GridChange : public testing::Test {
protected:
    // Three different sizes, so that mixed-up axes show. The mark is off the middle on each axis,
    // so that a wrong direction shows too: mirrored it would be at 15, 36 and 17.
    static constexpr std::array<int, 3> dims{60, 50, 40}, mark{44, 13, 22};

    GridChange() {
        static const Program program;
        RegisterVolumePages();
        // The window is optional so that it can be built here, after the program exists and the
        // pages are registered.
        window.emplace(QSize(1366, 768), dims, 2.0);
        Volume().SetPixelValue(mark[0], mark[1], mark[2], Bright);
        auto& items = dynamic_cast<TItem3DCollection&>(*(*window)->Item3DCollection);
        marker =
            items.AddToothMarker(Volume().ConvertRaw_3D({{double(mark[0]), double(mark[1]), double(mark[2])}}), "46");
    }
    TRawData& Volume() { return *(*window)->Volume(); }
    TMainForm& Form() { return **window; }

    /// Between the mark in the images and the object that stood on it.
    double Apart() {
        const auto& size = Volume().GetRawDims();
        // The mark is found again as the brightest voxel instead of by a calculated index, so the
        // measure doesn't repeat the arithmetic under test. Of equally bright voxels the first
        // counts.
        double best = -40000, least = 1e9;
        VolumePoint place;
        for (int z = 0; z < size[2]; ++z)
            for (int y = 0; y < size[1]; ++y)
                for (int x = 0; x < size[0]; ++x)
                    if (Volume().GetPixelValue(x, y, z) > best) {
                        best = Volume().GetPixelValue(x, y, z);
                        place = Volume().ConvertRaw_3D({{double(x), double(y), double(z)}});
                    }
        const VolumePoint at = marker->GetFrame()->Origin;
        least = std::hypot(at.v[0] - place.v[0], at.v[1] - place.v[1], at.v[2] - place.v[2]);
        return least;
    }

    static constexpr int Bright = 30000;
    std::optional<OpenWindow> window;
    TToothMarker* marker;
};

TEST_F(GridChange, TurnsThePlanWithTheImages) {
    ASSERT_LT(Apart(), 1e-6);
    for (const int axis : {0, 1, 2}) {
        for (const bool positive : {true, false}) {
            auto turned = dims;
            // A quarter turn swaps the two other sizes: about axis 0, 60 x 50 x 40 becomes 60 x 40
            // x 50.
            std::swap(turned[(axis + 1) % 3], turned[(axis + 2) % 3]);
            ASSERT_TRUE(gridchanges::Turn(Form(), axis, positive));
            EXPECT_EQ(Volume().GetRawDims(), turned) << axis;
            EXPECT_LT(Apart(), 1e-4) << axis << positive;
            // Turning back makes each round start from the original grid, which the expected sizes
            // rely on.
            ASSERT_TRUE(gridchanges::Turn(Form(), axis, !positive));
            EXPECT_LT(Apart(), 1e-4) << axis << positive;
        }
    }
    // After all turns there and back the exact value is at its old index, so no voxel was blended
    // on the way.
    EXPECT_EQ(Volume().GetPixelValue(mark[0], mark[1], mark[2]), Bright);
    EXPECT_TRUE(Form().IsModified());
}

TEST_F(GridChange, TrimsAndKeepsThePlanInItsPatient) {
    // Trimming moves the origin of volume coordinates, so the marker's numbers may change; its
    // place in millimetres of the patient may not.
    const MmPoint patient = Volume().Convert3D_mm(marker->GetFrame()->Origin);
    const VolumePoint low{{10, 5, 4}}, high{{55, 40, 39}};
    EXPECT_EQ(gridchanges::ObjectsOutside(Form(), low, high), 0);
    // The marker is at x = 44, beyond an upper limit of 20, while the limits before enclose it.
    EXPECT_EQ(gridchanges::ObjectsOutside(Form(), low, {{20, 40, 39}}), 1);
    ASSERT_TRUE(gridchanges::Trim(Form(), low, high));
    // The upper limit is not included: 55 - 10, 40 - 5 and 39 - 4.
    EXPECT_EQ(Volume().GetRawDims(), (std::array{45, 35, 35}));
    EXPECT_LT(Apart(), 1e-4);
    const MmPoint now = Volume().Convert3D_mm(marker->GetFrame()->Origin);
    for (int a = 0; a < 3; ++a) EXPECT_NEAR(now.v[a], patient.v[a], 1e-4);
    // A step of no movement in the patient.
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(Volume().TeethSetupDeltaTransform[i], i % 5 == 0, 1e-6) << i;
}

TEST_F(GridChange, MirrorsOneAxisAndLeavesThePlan) {
    const VolumePoint before = marker->GetFrame()->Origin;
    for (int axis = 0; axis < 3; ++axis) {
        auto mirrored = mark;
        // Indices count from zero: on axis 0 the mark goes from 44 to 60 - 1 - 44 = 15.
        mirrored[axis] = dims[axis] - 1 - mark[axis];
        gridchanges::Mirror(Form(), axis);
        EXPECT_EQ(Volume().GetPixelValue(mirrored[0], mirrored[1], mirrored[2]), Bright) << axis;
        // Compared exactly, since mirroring changes the images and must not touch the plan, unlike
        // a turn.
        EXPECT_EQ(marker->GetFrame()->Origin, before);
        // Mirrored back, so that the next axis starts from the original images.
        gridchanges::Mirror(Form(), axis);
    }
}

TEST_F(GridChange, TiltsWithoutMirroring) {
    // A tilt resamples the voxels, and a lone bright one could be blended away between its
    // neighbours. The slightly darker block around it keeps the brightest result close to the
    // mark.
    for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y)
            for (int z = -1; z <= 1; ++z) Volume().SetPixelValue(mark[0] + x, mark[1] + y, mark[2] + z, Bright - 500);
    Volume().SetPixelValue(mark[0], mark[1], mark[2], Bright);
    const double a = 0.3, c = std::cos(a), s = std::sin(a);
    const DefaultVectors plane{{{0, -s, c}}, {{0, c, s}}, {{1, 0, 0}}};
    ASSERT_TRUE(gridchanges::ReOrient(Form(), plane, {{30, 25, 20}}, true));
    // The tilted box needs more height: about 40 * 0.955 + 50 * 0.296 = 53 voxels instead of 40.
    EXPECT_GT(Volume().GetRawDims()[2], dims[2]);
    // Looser than for turns, because the brightest voxel after resampling lies on the new grid and
    // not exactly at the mark.
    EXPECT_LT(Apart(), 1.5);
}

}  // namespace

/// The mark is a single voxel.
TEST_F(GridChange, SurfacesOfTheImagesHaveNoSpecksButMarkers) {
    const MmPoint place = Volume().Convert3D_mm(marker->GetFrame()->Origin);
    Form().LayoutManager->SetLayoutType(_WIZARD_DOUBLESCAN_LAYOUT);
    for (const auto& [button, shown] : {std::pair("btnGenerateProsthesis", false), {"btnGeneratePoints", true}}) {
        Form().findChild<QAbstractButton*>(button)->click();
        // The click only dispatches the work, so the surface is there after the events have run.
        kit::Settle();
        // Takes the last object of the plan as the one just made, brought into the patient's
        // millimetres to compare with the mark.
        const xPolyDataPtr surface = planmesh::InPatient(*planmesh::All(Form()).back(), Volume());
        double nearest = HUGE_VAL;
        for (const auto& point : surface->Points())
            nearest = std::min(nearest, distance(ml::vec3d(point), ml::vec3d(place.v)));
        // Also guards the next check: without any points nearest would stay infinite, and the
        // prosthesis would pass for having nothing near the mark.
        EXPECT_GT(surface->GetNumberOfPolys(), 1000) << button;
        // The single voxel must be missing from the prosthesis, where specks are removed, and
        // present among the markers, where they are kept.
        EXPECT_EQ(nearest < 2.1, shown) << button << nearest;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(surface.get())) << "also where the images end";
    }
}

/// In every arrangement, at every part of the arch, and also after the patient was turned and mirrored.
TEST(Letters, TellThePatientsTrueSides) {
    const Program program;
    OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    TMainForm& form = *window;
    const auto canal = [&](const phantom::CanalTruth& side) {
        const phantom::Point& p = side.centre[side.centre.size() / 2];
        return form.Volume()->Convertmm_3D({{p[0], p[1], p[2]}});
    };
    const phantom::Truth truth = phantom::Head().Truth();
    // The ground for all that follows: the patient's left is at the larger x. If the phantom lay
    // the other way, letters could agree with each other and still be wrong.
    ASSERT_GT(canal(truth.leftCanal).v[0], canal(truth.rightCanal).v[0]);
    const auto look = [&form](const std::string& state) {
        for (int view = _MPR_VIEW; view <= _TANGENT_FULLSCREEN_VIEW; ++view) {
            if (view == _TMJ_VIEW || view == _DRAW_AIRWAYS) continue;
            form.LayoutManager->SetDesktopView(TDesktopView(view));
            const std::string where = state + ", " + GetStringFromDesktopView(TDesktopView(view)).toStdString();
            for (const double part : {0.1, 0.45, 0.8}) {
                // The part of the arch applies to layouts with a panorama; the fraction is turned
                // into a point number of its curve.
                if (form.IsCPRLayout())
                    qobject_cast<TDentalCoordinate*>(form.Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT))
                        ->SetCPRCenter(int(part * FindCurrentCPR(*form.Item3DCollection)->GetSplinePointCount()));
                form.Draw();
                for (const TPresenterWindow* const shown : form.LayoutManager->Windows())
                    if (shown->isVisible() && !Is3DLike(shown->GetImageType()))
                        for (const xViewWidgetBase* const each : shown->Views()) ExpectTrueLetters(*each, where);
            }
            // What is called coronal or sagittal lies that way, and sections of the arch stand upright.
            for (const TImageType type : {TImageType::CrossSection, TImageType::Tangent}) {
                const IxPresenterWindow* const section = form.FindPresenterWindow(type, false);
                // Sections need a curve, so in the first round, before there is a panorama, they
                // are passed over.
                if (!section || !form.GetCurrentCPR()) continue;
                // An upright plane has a level normal: a z below 0.1 allows a lean of just under 6
                // degrees.
                EXPECT_LT(std::abs(section->GetMainWidgetVTK()->GetWidgetNormal().v[2]), 0.1) << where;
            }
            for (const auto& [type, axis] : {std::pair(TImageType::Coronal, 1), {TImageType::Sagittal, 0}}) {
                const IxPresenterWindow* const upright = form.FindPresenterWindow(type, false);
                if (!upright || view == _DRAW_CPR_VIEW) continue;
                // Coronal planes face along y and sagittal ones along x, in either direction; 0.99
                // allows about 8 degrees.
                EXPECT_GT(std::abs(upright->GetMainWidgetVTK()->GetWidgetNormal().v[axis]), 0.99) << where;
            }
        }
    };
    look("before the panorama");
    form.LayoutManager->SetDesktopView(_DRAW_CPR_VIEW);
    AddCurve(form);
    kit::Settle();
    look("with a panorama");
    // The turns add up: the second round sees the patient turned twice, and the mirroring after
    // the loop comes on top of both.
    for (const int turn : {1, 2}) {
        ASSERT_TRUE(gridchanges::Turn(form, 2, true));
        look("turned " + std::to_string(turn));
    }
    gridchanges::Mirror(form, 0);
    look("mirrored");
}
