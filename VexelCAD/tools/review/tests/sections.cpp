/*
 * Shows a ball in a real space view and works the section tools on it with mouse events or direct
 * calls. The fixture looks down the z axis, so x and y of the world lie flat on the screen and a
 * pick tells the height of the topmost surface that is left. Places are given in millimetres and
 * go through the view's projection to pixels, which is why the tolerances are wider than those of
 * plain arithmetic.
 */
#include <gtest/gtest.h>
#include <vtkPlaneCollection.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/review/xClippingPlanes.h"
#include "VexelCAD/tools/review/xSectionAnalysisWidget.h"
#include "VexelCAD/tools/review/xSectionalView.h"
#include "VexelCAD/tools/review/xSectionalViewPlaneWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

using ml::vec3d;

namespace {

/// A ball of 10 mm, seen from above.
struct Sections : testing::Test {
    Sections() {
        // The document takes the layout over, so the fixture keeps a bare pointer to it.
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        ball = std::make_shared<xMeshLabel>("Ball", TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                            MakeBall(60).get());
        document.AddVisualObject(ball, false);
        kit::Show(window, {900, 700});
        views->GetWidget()->resize(900, 700);
        space = views->GetViewWidget(TViewMode::View3D);
        space->SetViewOrientation(TViewOrientation::Top);
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    ~Sections() override { document.Destroy(); }
    QPoint Pixel(const vec3d& place) const {
        const vec3d at = space->WorldToDisplay(place);
        // The view counts rows from below and Qt from above: in a view 700 high, a y of 0 becomes
        // row 699.
        return {static_cast<int>(at.x), space->height() - 1 - static_cast<int>(at.y)};
    }
    double Height(const vec3d& place) const {
        const vec3d at = space->WorldToDisplay(place);
        // Lies far below all bodies here, so a pick that writes nothing can't pass for a surface.
        vec3d point(0, 0, -99);
        space->Pick(static_cast<int>(at.x), static_cast<int>(at.y), {}, point);
        return point.z;
    }

    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    xViewWidget* space = nullptr;
    std::shared_ptr<xMeshLabel> ball;
};

}  // namespace

TEST_F(Sections, FollowTheHand) {
    xSectionalViewPlane plane;
    xSectionalViewPlaneWidget tool(plane, *space);
    xSectionalView view(plane, &window);
    views->AddView(&view);
    view.resize(300, 300);
    view.show();
    plane.Update({0, 0, 0}, {0, 0, 1}, {0, 1, 0});
    tool.SetVisibility(true);
    view.ResetCamera();
    xDocument::GetDocumentState()->SceneRepaint();

    const auto drag = [&](const vec3d& from, const vec3d& to) { kit::Drag(*space, Pixel(from), Pixel(to)); };
    drag(plane.At(8.25, -8.25), plane.At(11.25, -8.25));
    EXPECT_NEAR(plane.GetOrigin().x, 3, 0.2);
    EXPECT_NEAR(plane.GetNormal().z, 1, 1e-6);

    // The ball outline in the section: a circle around the world's origin.
    xPolyData* const outline = ball->Get2DRepresentationContours(&view);
    // Stops before the loop, which would fail on a null outline and prove nothing on an empty one.
    ASSERT_TRUE(outline && outline->GetNumberOfPoints() > 50);
    for (const vec3f& p : outline->Points()) EXPECT_NEAR(std::hypot(p.x, p.y), 10, 0.05);

    const vec3d before = plane.GetOrigin();
    drag(plane.At(10, 0), plane.At(6, 0));
    EXPECT_LT(plane.GetNormal().z, 0.97) << "an edge turns the plane";
    EXPECT_NEAR(plane.GetNormal().y, 0, 0.02) << "about its own direction";
    EXPECT_LT(ml::distance(plane.GetOrigin(), before), 1e-6);

    tool.SetRedrawMode(true);
    // The new plane holds the drawn line, along x, and the direction of view, along z. That leaves
    // y for its normal, with either sign.
    drag({-12, 2, 0}, {12, 2, 0});
    EXPECT_NEAR(std::abs(plane.GetNormal().y), 1, 0.01);
    EXPECT_NEAR(plane.GetOrigin().y, 2, 0.1);
    tool.SetRedrawMode(false);
    // Works here because the redrawn plane's normal lies flat on the screen. While it pointed at
    // the viewer, a way along it would have had almost no length in pixels.
    const vec3d arrow = plane.At(10, 10) + plane.GetNormal() * 2, from = plane.GetOrigin();
    drag(arrow, arrow + plane.GetNormal() * 3);
    EXPECT_NEAR(dot(plane.GetOrigin() - from, plane.GetNormal()), 3, 0.2) << "the arrow pushes it";

    plane.Update({0, 0, 0}, {0, 0, 1}, {0, 1, 0});
    // From (10, 0) to (10, 4) the hand goes round by atan(0.4), about 22 degrees. The upward
    // direction (0, 1) then leans to x = -0.37, well past the limit.
    kit::Drag(*space, Pixel({10, 0, 0}), Pixel({10, 4, 0}), Qt::LeftButton, Qt::ShiftModifier | Qt::ControlModifier);
    EXPECT_NEAR(plane.GetNormal().z, 1, 1e-6);
    EXPECT_LT(plane.GetViewUp().x, -0.2) << "it turns about its normal, with the hand";

    // Has to be read before the click, which moves the camera. Row 100 of 300 is 199 counted from
    // below.
    const vec3d under = view.DisplayToWorld(200, view.height() - 1 - 100);
    kit::Click(view, {200, 100}, Qt::MiddleButton);
    EXPECT_LT(ml::distance(vec3d(view.GetCamera()->GetFocalPoint()), under), 0.1);
}

TEST_F(Sections, OpenWhatTheyClip) {
    EXPECT_NEAR(Height({0, 0, 0}), 10, 0.1);
    {
        xClippingPlanes planes(*space);
        planes.AddClippingPlane();
        // The plane goes through the ball's middle and takes the half next to the viewer away, so
        // the pick falls through to the bottom at -10.
        EXPECT_NEAR(Height({0, 0, 0}), -10, 0.1) << "what is cut away can't be picked";
        planes.Invert(*planes.GetPlanes()[0]);
        EXPECT_NEAR(Height({0, 0, 0}), 10, 0.1);
        while (planes.CanAddClippingPlane()) planes.AddClippingPlane();
        EXPECT_EQ(planes.GetPlanes().size(), 6u);
        // The ball leaves while it is clipped, and the planes go after it. The undo below must
        // still bring it back whole.
        document.DeleteVisualObject(ball.get(), true);
    }
    xDocument::GetUndoManager()->Undo();
    xDocument::GetDocumentState()->SceneRepaint();
    EXPECT_NEAR(Height({0, 0, 0}), 10, 0.1);
    EXPECT_FALSE(ball->GetMapper()->GetClippingPlanes() && ball->GetMapper()->GetClippingPlanes()->GetNumberOfItems());
}

/// What is edited as voxels is cut like a mesh, also after a brush stroke.
TEST_F(Sections, OpenBodiesOfVoxels) {
    const auto body =
        std::make_shared<xVolumeLabel>("Body", TCADObjectType::Generic, document.GetFirstAvailableObjectId());
    constexpr int Size = 25;
    body->GetVolume()->SetDimensions(Size, Size, Size);
    // With a spacing of 1 and 25 voxels a side, the middle voxel 12 lies at 12 + 12 = 24 in x and
    // at 0 in y and z. The values fall from 8 there to 0 at a radius of 8, so the body ends at x =
    // 16, clear of the ball of 10 mm.
    body->GetVolume()->SetOrigin(12, -12, -12);
    body->GetVolume()->AllocateScalars(VTK_FLOAT, 1);
    auto* value = static_cast<float*>(body->GetVolume()->GetScalarPointer());
    for (int z = 0; z < Size; ++z)
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x) *value++ = 8 - static_cast<float>(std::hypot(x - 12, y - 12, z - 12));
    body->Reconstruct();
    document.AddVisualObject(body, false);
    xDocument::GetDocumentState()->SceneRepaint(true);
    EXPECT_NEAR(Height({24, 0, 0}), 8, 0.2);
    xClippingPlanes planes(*space);
    planes.AddClippingPlane();
    EXPECT_NEAR(Height({24, 0, 0}), -8, 0.2);
    kit::Save(window, "clipped-voxels");
}

TEST_F(Sections, AreMeasuredUnderTheMouse) {
    xSectionAnalysisWidget tool(ball.get());
    // A cut at distance x from the middle is a circle of area pi * (100 - x * x): about 314 at 0
    // and 201 at 6.
    for (const double x : {0., 6.}) {
        const vec3d at = space->WorldToDisplay({x, 0, 0});
        EXPECT_TRUE(tool.OnMouseMove(static_cast<int>(at.x), static_cast<int>(at.y), 0, 0, TModifierKeys::None, space));
        EXPECT_NEAR(tool.GetArea(), M_PI * (100 - x * x), 3);
    }
    EXPECT_FALSE(tool.OnMouseMove(1, 1, 0, 0, TModifierKeys::None, space));
}

TEST_F(Sections, StandAcrossRowsOfTeeth) {
    xSectionalViewPlane plane;
    xSectionalViewPlaneWidget tool(plane, *space);
    tool.GetRows = [] {
        xSectionalViewPlaneWidget::Row row{{}, {0, 0, 1}};  // a quarter of a circle around the ball
        // Places 12 / 120 = 0.1 mm apart, from (12, 0, 0) nearly to (0, 12, 0), as 188 / 120 =
        // 1.567 is just short of a quarter turn.
        for (int i = 0; i <= 188; ++i) row.places.push_back(vec3d(std::cos(i / 120.), std::sin(i / 120.), 0) * 12.);
        return std::vector{row};
    };
    plane.Update({0, 0, 0}, {0, 0, 1}, {0, 1, 0});
    tool.SetVisibility(true);
    tool.SetPlacementMode(true);
    // The click lies about 20.5 mm from the middle, 8.5 mm outside the row, and the plane still
    // goes to the nearest place on it, at 45 degrees.
    kit::Click(*space, Pixel({14.5, 14.5, 0}), Qt::LeftButton, Qt::ControlModifier);
    const double side = 12 * std::sqrt(0.5);
    EXPECT_LT(ml::distance(plane.GetOrigin(), vec3d(side, side, 0)), 0.2);
    EXPECT_NEAR(plane.GetNormal().x, -std::sqrt(0.5), 0.02);
    EXPECT_NEAR(plane.GetViewUp().z, 1, 1e-6);
    // Longer than the whole row of about 18.8 mm. The plane ends at the first place, so this push
    // runs against its normal.
    plane.Push(200);
    EXPECT_LT(ml::distance(plane.GetOrigin(), vec3d(12, 0, 0)), 1e-6) << "it stops at the end";
    EXPECT_NEAR(plane.GetNormal().y, 1, 0.02) << "and has turned with the row";
}
