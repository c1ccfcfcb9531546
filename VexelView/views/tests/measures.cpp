/*
 * Checks slice views against a phantom whose true measures are known. Each rod case samples a
 * small grid around the rod, lays a plane on it and measures the bright stretch in the captured
 * picture, so sampling, slicing and the mapping to the screen are tested together. The orientation
 * test compares the letters at the edges with the places where known points of the volume land on
 * the screen, before and after the plane turns.
 */
#include <gtest/gtest.h>

#include <QImage>
#include <cmath>

#include "VexelView/views/tests/fourviews.h"
#include "testing/kit/screen.h"
#include "testing/phantom/head.h"

using namespace views;

namespace {

/// Length of the bright stretch on the line through two points, read from the view's picture alone.
double BrightLength(xViewWidgetBase& view, const VolumePoint& a, const VolumePoint& b) {
    const QImage image = view.CaptureImage();
    const VolumeVector along = Unit(b - a);
    const VolumePoint middle = a + (b - a) * 0.5;
    // Grey at the distance t from the middle, blended from the four nearest pixels, so that the
    // length isn't tied to whole pixels.
    const auto grey = [&](double t) {
        const DisplayPoint p = view.WorldToDisplay(middle + along * t);
        // Display y counts from below, image rows from above, and pixel centres lie at halves: in
        // a picture 100 high, y = 60.5 is row 39.
        const double x = p.v[0] - 0.5, y = image.height() - p.v[1] - 0.5;
        const int i = int(std::floor(x)), j = int(std::floor(y));
        // Pixels outside the picture count as black, so the stretch ends at the border at the
        // latest.
        const auto at = [&](int u, int v) { return image.valid(u, v) ? double(qGray(image.pixel(u, v))) : 0; };
        const double fx = x - i, fy = y - j;
        return (at(i, j) * (1 - fx) + at(i + 1, j) * fx) * (1 - fy) +
               (at(i, j + 1) * (1 - fx) + at(i + 1, j + 1) * fx) * fy;
    };
    // The edge lies where the grey has fallen half way to 10: a middle of 210 gives a limit of
    // 110. A middle of 10 or less gives the length 0.
    const double half = (grey(0) + 10) / 2;
    double length = 0;
    for (const double side : {-1.0, 1.0}) {
        // Walks outwards from the middle on each side, by 0.02 at a time and no further than about
        // 100.
        double t = 0;
        while (t < 100 && grey(side * t) > half) t += 0.02;
        length += t;
    }
    // The walk counts in units of the volume: 50 of them at a spacing of 0.2 are 10 mm.
    return length * view.Volume()->GetDataSpacing();
}

struct RodCase {
    const char* Name;
    TImageType Type;
    phantom::Point Spacing;
    double Turn;  // of the plane about the rod, in degrees
};
// GoogleTest finds this through the argument's namespace and prints the name instead of the raw
// bytes of the case.
void PrintTo(const RodCase& rod, std::ostream* out) {
    *out << rod.Name;
}

class Rod : public testing::TestWithParam<RodCase> {};

}  // namespace

TEST_P(Rod, MeasuresItsLength) {
    const phantom::Head head;
    const auto& truth = head.Truth();
    phantom::Grid grid;
    grid.spacing = GetParam().Spacing;
    for (int a = 0; a < 3; ++a) {
        grid.centre[a] = (truth.rod[0][a] + truth.rod[1][a]) / 2;
        // The grid spans 40 mm on each axis whatever the spacing: 200 voxels at 0.2, 80 at 0.5.
        grid.size[a] = int(40 / grid.spacing[a]);
    }
    const phantom::Point corner = grid.At(0, 0, 0);
    FourViews views(Load(head.Volume(grid)), false);
    const auto place = [&](const phantom::Point& p) {
        // The phantom's points count from its own origin, the volume's from its first voxel, so
        // the corner is subtracted first.
        return views.Volume()->Convertmm_3D({{p[0] - corner[0], p[1] - corner[1], p[2] - corner[2]}});
    };
    const VolumePoint a = place(truth.rod[0]), b = place(truth.rod[1]);

    // The cast holds only for slice types, so a case must not name the 3-D view.
    auto* const window = static_cast<TPresenterWindow2D*>(views.FindPresenterWindow(GetParam().Type, false));
    // Takes the crosshair tool away, so that it can't cover the rod in the picture that is
    // measured.
    views.Tools.SetCursorWidget(nullptr);
    window->SetWidgetOrigin(a + (b - a) * 0.5);
    // The turn goes about the rod itself, so the rod stays in a plane that held it before, also at
    // 33 degrees.
    window->RotateWidget(GetParam().Turn * M_PI / 180, b - a);
    window->SetWindowWL({9000, 3500});
    kit::Show(views.Window, {1366, 768});
    views.Fit();
    kit::Settle();
    xViewWidgetBase& view = *window->MainWidget();
    if (GetParam().Type == TImageType::Sagittal) {  // looks along the rod
        // Seen end on, the rod is a disc, so the diameter is measured. BrightLength takes only the
        // middle and the direction from its two points; the 5 doesn't limit the walk.
        const VolumeVector across = view.GetWidgetTangent() * 5;
        EXPECT_NEAR(BrightLength(view, a + -across, a + across), 2 * truth.rodRadius, 0.1);
    } else {
        EXPECT_NEAR(BrightLength(view, a, b), 10, 0.05);
    }
    kit::Save(*window, QString("planner-rod-") + GetParam().Name);
}

INSTANTIATE_TEST_SUITE_P(Views, Rod,
                         testing::Values(RodCase{"axial", TImageType::Axial, {0.2, 0.2, 0.2}, 0},
                                         RodCase{"coronal", TImageType::Coronal, {0.2, 0.2, 0.2}, 0},
                                         RodCase{"sagittal", TImageType::Sagittal, {0.2, 0.2, 0.2}, 0},
                                         RodCase{"uneven", TImageType::Coronal, {0.2, 0.25, 0.5}, 0},
                                         RodCase{"oblique", TImageType::Axial, {0.25, 0.25, 0.4}, 33}),
                         [](const auto& info) { return info.param.Name; });

TEST(Orientation, LeftIsLeft) {
    // The rod is on the patient's left, and every view has to show it on the side that says L.
    const phantom::Head head;
    // Ties a positive first coordinate to the patient's left, on which the points below rely.
    ASSERT_GT(head.Truth().rod[0][0], 0);
    FourViews views(Load(head.Volume({100, 100, 80}, 1.2)), false);
    // In voxels, with the middle of the volume at (50, 50, 40): one point lies 40 along the first
    // axis, the other 30 along the third.
    const VolumePoint left{{90, 50, 40}}, top{{50, 50, 70}};
    const struct {
        TPresenterWindow2D* Window;
        // In the order upper, lower, left and right edge: "APRL" has A at the top and L on the
        // right.
        const char* Letters;
        VolumePoint Right, Up;
    } cases[] = {{views.Axial, "APRL", left, {{50, 10, 40}}},
                 {views.Coronal, "SIRL", left, top},
                 {views.Sagittal, "SIPA", {{50, 10, 40}}, top}};
    kit::Show(views.Window, {900, 600});
    for (const auto& each : cases) {
        xViewWidgetBase* const view = each.Window->MainWidget();
        EXPECT_EQ(view->GetOrientationLabels(), each.Letters);
        EXPECT_GT(view->WorldToDisplay(each.Right).v[0], view->DisplaySize().width() / 2.0) << each.Letters;
        // Display y grows upwards, so the upper half has the greater values.
        EXPECT_GT(view->WorldToDisplay(each.Up).v[1], view->DisplaySize().height() / 2.0) << each.Letters;
    }
    // A plane that lies across the patient's axes has no letters there.
    views.Axial->RotateWidget(M_PI / 4, {{0, 0, 1}});
    EXPECT_EQ(views.Axial->MainWidget()->GetOrientationLabels(), "    ");
    // Turned by a right angle, the patient's left is below.
    views.Axial->RotateWidget(M_PI / 4, {{0, 0, 1}});
    const QString letters = views.Axial->MainWidget()->GetOrientationLabels();
    views.Draw();
    const bool leftIsUp =
        views.Axial->MainWidget()->WorldToDisplay(left).v[1] > views.Axial->MainWidget()->DisplaySize().height() / 2.0;
    // Looks for L at the edge where the point really lands, so the check holds for either sense of
    // the turn.
    EXPECT_EQ(letters[leftIsUp ? 0 : 1], 'L');
}
