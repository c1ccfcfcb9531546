/*
 * Tests the curve and the resampling along it with made-up volumes whose values tell the x index,
 * so that expected lengths, sizes and grey values can be worked out by hand. A list of points
 * becomes a sampled curve, its samples are converted to voxel positions, and the reslicer turns
 * them into an image. Further tests cover slab projection, spline sampling, saving and loading,
 * shifting, and the function that tells the side of the surface. Degenerate or false input must
 * give a defined result and leave an existing curve as it was.
 */
#include <gtest/gtest.h>
#include <vtkNew.h>
#include <vtkPoints.h>

#include <QTemporaryDir>
#include <cmath>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/panorama/TKochanekSpline.h"
#include "VexelView/panorama/tests/PanoramaDesk.h"
#include "VexelView/panorama/xCPRPlaneFunction.h"

using namespace views;

namespace {

/// A volume whose value tells the place: 10 * x index.
std::unique_ptr<TRawData> Ramp(std::array<int, 3> dims, std::array<double, 3> spacing) {
    // x runs fastest in memory, so i % dims[0] is the x index. The values fit a short up to x
    // index 3276.
    VolumeSource source;
    source.Dims = dims, source.Spacing = spacing, source.Arrange = false;
    source.Count = std::uint64_t(dims[0]) * dims[1] * dims[2];
    source.Voxels = std::shared_ptr<short[]>(new short[source.Count]);
    for (std::uint64_t i = 0; i < source.Count; ++i) source.Voxels[i] = short(10 * (i % dims[0]));
    return std::move(*TRawData::Create(std::move(source)));
}

// An arc around (50, 50) at z = 20 with both ends included, so count must be at least 2.
// Circle(40, 0, M_PI, 9) goes in steps of 22.5 degrees from (90, 50) over (50, 90) to (10, 50).
std::vector<VolumePoint> Circle(double radius, double from, double to, int count) {
    std::vector<VolumePoint> points;
    for (int i = 0; i < count; ++i) {
        const double a = from + (to - from) * i / (count - 1);
        points.push_back({{50 + radius * std::cos(a), 50 + radius * std::sin(a), 20}});
    }
    return points;
}

double LengthOf(const TCPRReslicer& curve) {
    // n columns have n - 1 gaps: 401 columns at 0.25 mm make 100 mm.
    return curve.GetOutputImage().ColumnSpacing * (curve.GetOutputImage().Columns - 1);
}

}  // namespace

TEST(Panorama, EveryCurveHasADefinedResult) {
    const auto volume = Ramp({420, 100, 40}, {0.25, 0.25, 0.3});
    const VolumePoint a{{4, 50, 20}}, b{{404, 50, 20}}, c{{200, 90, 20}};
    // Columns is 0 where no image may come out and -1 where the number is left open; a Length of 0
    // isn't checked. From a to b there are 400 voxels of 0.25 mm, that is 100 mm, or 400 gaps
    // between 401 columns.
    const struct {
        const char* Name;
        std::vector<VolumePoint> Points;
        int Columns;
        double Length;
    } cases[] = {{"none", {}, 0, 0},
                 {"one point", {a}, 0, 0},
                 {"two points", {a, b}, 401, 100},
                 {"the same point twice", {a, a}, 0, 0},
                 {"a doubled point on the way", {a, {{204, 50, 20}}, {{204, 50, 20}}, b}, 401, 100},
                 {"there and back", {a, b, a}, -1, 200},
                 {"closed", {a, c, b, a}, -1, 0}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.Name);
        TCurveSource curve;
        curve.SetSimpleSpline(test.Points, {{0, 0, 1}});
        TCPRReslicer reslicer(*volume);
        std::vector<VoxelPoint> voxels;
        for (const VolumePoint& p : curve.Points()) voxels.push_back(volume->Convert3D_Raw(p));
        reslicer.SetInput(voxels, curve.Binormals());
        EXPECT_EQ(reslicer.PerformCPR(), test.Columns != 0);
        const CPRImage& image = reslicer.GetOutputImage();
        if (test.Columns >= 0) {
            EXPECT_EQ(image.Columns, test.Columns);
        }
        if (test.Columns > 0) {
            // 161 is 2 * 80 + 1: a middle row on the curve and 80 rows on each side of it.
            EXPECT_EQ(image.Rows, 161);
        }
        if (test.Length > 0) {
            EXPECT_NEAR(LengthOf(reslicer), test.Length, test.Length / 50);
        }
        // Runs for the refused curves too: whatever samples they have must not contain a division
        // by zero.
        for (int i = 0; i < reslicer.Count(); ++i) {
            const CurveFrame frame = reslicer.GetCrossImageVectors(i);
            ASSERT_TRUE(std::isfinite(frame.Point.v[0]) && std::isfinite(frame.Normal.v[0])) << i;
            if (test.Columns > 0) {
                ASSERT_NEAR(std::abs(Dot(frame.Tangent, frame.Normal)), 0, 1e-9) << i;
            }
        }
        if (test.Columns > 0) {
            // Column 200 lies 200 voxels on from x = 4, and row 80 is the middle of 161 rows, so
            // the value is that of x index 204.
            EXPECT_EQ(image.At(200, 80), 10 * 204);
        }
    }
}

TEST(Panorama, SlabsProjectWhatTheyHold) {
    const auto volume = Ramp({100, 60, 60}, {0.5, 0.5, 0.5});
    // The last initializer is the value for samples outside the volume.
    xCPR engine({volume->GetMainImageArray(), volume->GetRawDims(), volume->GetRawSpacing(), 0});
    engine.Thickness = 5;
    // The slab reaches 2.5 mm, five voxels, to each side of x = 50. MPR takes the surface alone
    // and gives 500, MIP the value at x = 55, MIN that at x = 45, and RAY the mean of all.
    const std::pair<TFilterMode, int> modes[] = {
        {TFilterMode::MPR, 500}, {TFilterMode::MIP, 550}, {TFilterMode::MIN, 450}, {TFilterMode::RAY, 500}};
    // Upright sections take a shorter way than leaning ones.
    for (const double lean : {1e-3, 0.0}) {
        // Across the ramp, so that a slab of 5 mm holds values from 450 to 550.
        engine.SetInputCurve({{{50, 5, 30}}, {{50, 55, 30}}}, {{{0, lean, 1}}, {{0, lean, 1}}});
        for (const auto& [mode, value] : modes) {
            engine.FilterMode = mode;
            const CPRImage image = engine.PerformCPR(10);
            for (const int row : {0, image.Rows / 2, image.Rows - 1}) EXPECT_EQ(image.At(20, row), value) << int(mode);
        }
    }
    // Of the eleven samples, the six from 500 to 550 keep their weight, and their mean is 525.
    engine.Opacity = {{0, 0}, {499, 0}, {500, 1}, {600, 1}};  // only the denser half counts
    engine.FilterMode = TFilterMode::RAY;
    EXPECT_NEAR(engine.PerformCPR(10).At(20, 10), 525, 5);
}

TEST(Curves, KochanekSplineIsSampledEveryTwoUnits) {
    TKochanekSpline spline;
    const auto arc = Circle(40, 0, M_PI, 15);
    spline.SetInput(arc);
    spline.CalculateSpline();
    // The half circle is 40 * pi = 125.7 units long, which makes about 63 samples two units apart.
    EXPECT_NEAR(spline.Count(), 40 * M_PI / 2, 1.5);
    EXPECT_NEAR(Length(spline.Points().front() - arc.front()), 0, 1e-9);
    EXPECT_NEAR(Length(spline.Points().back() - arc.back()), 0, 1e-9);
    for (const VolumePoint& p : spline.Points()) EXPECT_NEAR(std::hypot(p.v[0] - 50, p.v[1] - 50), 40, 0.2);
    // New input drops the old samples, and a single point gives no curve.
    spline.SetInput({arc[0]});
    EXPECT_EQ(spline.Count(), 0);
}

TEST(Curves, ComeBackFromTheProjectAndFalseCountsAreRefused) {
    PanoramaDesk desk(Ramp({100, 100, 40}, {0.5, 0.5, 0.5}));
    TCPRCurve* const curve = AddCprCurve(desk, "Mandible_CPR");
    curve->SetPoints(Circle(40, 0, M_PI, 9));
    xVarororAzerudiDocument document;
    ASSERT_TRUE(curve->SaveToXML(document, "C::"));
    TCPRCurve other(desk);
    ASSERT_TRUE(other.LoadFromXML(document, "C::"));
    EXPECT_EQ(other.Points(), curve->Points());
    EXPECT_EQ(other.GetMaxilla_0_Mandibla(), -1);
    // The document holds nine points, so a count of 10 promises one that isn't there. After each
    // refusal the curve must still have its nine points.
    for (const int count : {-1, 10, 501, 2'000'000'000}) {
        document.SetData("C::SHAPE_POINTS", count);
        EXPECT_FALSE(other.LoadFromXML(document, "C::")) << count;
        EXPECT_EQ(other.GetPointCount(), 9);
    }
    const double far[] = {0, -1e9, 0};  // would take hours to sample
    // The true count is put back, so that only the distant point can be the reason for the
    // refusal.
    document.SetData("C::SHAPE_POINTS", 9);
    document.SetVector("C::POINT_1::", far, 3);
    EXPECT_FALSE(other.LoadFromXML(document, "C::"));
}

TEST(Curves, ShapesKeepTheirMillimetresInAnotherStudy) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Mandible.xml");
    // Both volumes are 50 mm wide, with voxels of 0.5 and 0.2 mm.
    PanoramaDesk coarse(Ramp({100, 100, 40}, {0.5, 0.5, 0.5})), fine(Ramp({250, 250, 40}, {0.2, 0.2, 0.2}));
    TCPRCurve* const drawn = AddCprCurve(coarse, "Mandible_CPR");
    drawn->SetPoints(Circle(40, 0, M_PI, 9));
    ASSERT_TRUE(SaveCPRShapeData(*drawn, path));
    TCPRCurve* const placed = AddCprCurve(fine, "Mandible_CPR");
    ASSERT_TRUE(LoadCPRShapeData(*placed, path));
    EXPECT_EQ(placed->GetPointCount(), 9);
    // The arc is 125.7 units, or about 63 mm, in the coarse volume. Were the bare units carried
    // over, it would shrink to about 25 mm in the fine one.
    EXPECT_NEAR(placed->GetCurveLength().mm, drawn->GetCurveLength().mm, 0.2);
    EXPECT_FALSE(LoadCPRShapeData(*placed, folder.filePath("missing.xml")));
    EXPECT_EQ(placed->GetPointCount(), 9);
}

TEST(Curves, ShiftsStopAtTenMillimetresAndGoBack) {
    PanoramaDesk desk(Ramp({100, 100, 40}, {0.5, 0.5, 0.5}));
    TCPRCurve* const curve = AddCprCurve(desk, "Mandible_CPR");
    const auto drawn = Circle(30, M_PI, 0, 9);
    curve->SetPoints(drawn);
    // Ten millimetres are 20 units here. The second call can go only 5 of its 15 units and still
    // reports a move; the third can't move at all and returns false.
    EXPECT_TRUE(curve->ShiftCurve(15));
    EXPECT_TRUE(curve->ShiftCurve(15));
    EXPECT_FALSE(curve->ShiftCurve(1));
    EXPECT_EQ(curve->GetOffset(), 20);
    EXPECT_NEAR(Length(curve->GetPoint(4) - drawn[4]), 20, 1e-6);
    curve->ResetOffset();
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(Length(curve->GetPoint(i) - drawn[i]), 0, 1e-9) << i;
}

TEST(PlaneFunction, TellsTheSideOfTheSurface) {
    TCurveSource curve;
    vtkNew<xCPRPlaneFunction> surface;
    VolumePoint middle{{50, 50, 20}};
    EXPECT_EQ(surface->FindNearestPoint(middle), -1);
    curve.SetSimpleSpline(Circle(32, 0, M_PI, 200), {{0, 0, 1}});
    EXPECT_TRUE(surface->SetCurveSource(&curve, nullptr));
    // The curve hasn't changed since it was set, so there is nothing to update.
    EXPECT_FALSE(surface->UpdateCurveSource());
    vtkNew<vtkPoints> points;
    // The points lie inside, on and outside a circle of radius 32. Their z of 35 is off the
    // curve's 20, but that shift runs along the surface and must not count.
    for (const double radius : {22, 32, 42}) points->InsertNextPoint(50, 50 + radius, 35);
    float values[3];
    surface->EvaluateFunction(points, values);
    EXPECT_NEAR(std::abs(values[0]), 10, 0.05);
    EXPECT_NEAR(values[1], 0, 0.05);
    // A point on the surface gets a tiny value, not exactly zero.
    EXPECT_NE(values[1], 0);
    EXPECT_NEAR(values[2], -values[0], 0.1);
}
