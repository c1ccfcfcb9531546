/*
 * Drives the slice tools as a user would, with strokes in the views and buttons of the panels, and
 * measures the voxels that result. The fixture puts an empty volume into the CT of a ball; Open
 * starts a tool, GetParams reaches its panel, and Layers and Area turn voxels above 0 into mm2.
 * Expected sizes come from plain geometry, with tolerances for the voxel grid. Many tests undo
 * between strokes, so that each one starts from a known state and the undo steps are checked along
 * the way.
 */
#include <vtkTransform.h>

#include <QTest>
#include <numbers>

#include "VexelCAD/tools/slices/SliceTools.h"
#include "VexelCAD/tools/slices/xBrushWidget.h"
#include "VexelCAD/tools/slices/xDeleteRegionWidget.h"
#include "VexelCAD/tools/slices/xDrawWidget.h"
#include "VexelCAD/tools/slices/xEditWidget.h"
#include "VexelCAD/tools/slices/xInterpolateWidget.h"
#include "VexelCAD/tools/slices/xShapeWidget.h"
#include "VexelCAD/tools/slices/xSplineContouringWidget.h"
#include "VexelCAD/tools/slices/xThresholdWidget.h"
#include "VexelCAD/tools/voxels/tests/BallInViews.h"
#include "VexelCAD/tools/voxels/xVolumeLassoWidget.h"

namespace {

/// An empty volume of flat voxels, in the CT of a ball.
struct SliceTools : BallInViews {
    SliceTools() {
        RegisterSliceTools();
        vtkImageData* const volume = label->GetVolume();
        volume->SetDimensions(101, 101, 41);
        volume->SetSpacing(0.25, 0.25, 0.6);
        // The grid is centred on the origin: 100 steps of 0.25 reach from -12.5 to 12.5, and 40
        // steps of 0.6 from -12 to 12. Layer 20 across z therefore lies at 0.
        volume->SetOrigin(-12.5, -12.5, -12);
        volume->AllocateScalars(VTK_FLOAT, 1);
        // Voxels count as inside above 0, so a negative value everywhere means an empty body.
        std::fill_n(static_cast<float*>(volume->GetScalarPointer()), volume->GetNumberOfPoints(), -0.6f);
        label->Reconstruct();
        xDocument::GetDocumentState()->SceneRepaint();
    }
    template <class Tool>
    Tool& Open() {
        Start(static_cast<int>(Tool::Kind));
        xDocument::GetDocumentState()->SceneRepaint();
        kit::Settle();
        // The cast to a reference throws if another tool, or one of another type, is active, so a
        // test cannot go on with the wrong one.
        return dynamic_cast<Tool&>(*xDocument::GetInputMode()->GetToolWidget());
    }
    template <class Params>
    static Params& GetParams(xWidget& tool) {
        // Unchecked: Params must be the type of the tool's first parameter page.
        return static_cast<Params&>(*tool.GetParams()[0].mParams);
    }
    /// How much of each layer across an axis is inside, in mm2.
    std::vector<double> Layers(int axis) const {
        vtkImageData* const volume = label->GetVolume();
        const int* const size = volume->GetDimensions();
        const double* const spacing = volume->GetSpacing();
        // A voxel adds the area of its face across the axis, its volume divided by its thickness:
        // 0.25 * 0.25 = 0.0625 mm2 seen along z, but 0.25 * 0.6 = 0.15 mm2 along x or y.
        std::vector<double> layers(size[axis]);
        for (int z = 0; z < size[2]; ++z)
            for (int y = 0; y < size[1]; ++y)
                for (int x = 0; x < size[0]; ++x)
                    if (volume->GetScalarComponentAsDouble(x, y, z, 0) > 0)
                        layers[axis == 0   ? x
                               : axis == 1 ? y
                                           : z] += spacing[0] * spacing[1] * spacing[2] / spacing[axis];
        return layers;
    }
    /// Of what was drawn in one slice. Those of the CT are as thick as one voxel from above, and as two from the side.
    double Area(int axis) const {
        const auto layers = Layers(axis);
        // Also fails when nothing was drawn, as the count is then 0, or when a stroke reached into
        // further slices.
        EXPECT_EQ(std::ranges::count_if(layers, [](double area) { return area > 0; }), axis == 2 ? 1 : 3);
        return *std::ranges::max_element(layers);
    }
    void Undo(int steps = 1) const {
        for (int i = 0; i < steps; ++i) EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    }
};

}  // namespace

TEST_F(SliceTools, DrawShapesOfTheirSizeInTheSliceOfAnyView) {
    auto& params = GetParams<xShapeWidgetParams>(Open<xShapeWidget>());
    params.InvokeAdd();
    for (const auto& [mode, axis] : {std::pair(TViewMode::Axial, 2), {TViewMode::Sagittal, 0}, {TViewMode::Coronal, 1}})
        for (const int shape : {0, 1}) {
            params.SetShapesSelected(shape);
            Stroke(mode, {-4, -3}, {4, 3}, axis == 2 && shape ? "shape" : nullptr);
            // The stroke spans 8 by 6 mm. Shape 0 fills the rectangle, 48 mm2; shape 1 the ellipse
            // with half axes 4 and 3, 12 pi or about 37.7 mm2.
            EXPECT_NEAR(Area(axis), shape ? 12 * std::numbers::pi : 48, 5) << axis;
            // A single undo must empty the volume again, which shows that a shape is one step and
            // gives the next one a clean start.
            Undo();
            EXPECT_EQ(std::ranges::max(Layers(axis)), 0);
        }
}

TEST_F(SliceTools, DrawInABodyThatWasTurned) {
    vtkNew<vtkTransform> place;
    // The turn takes the body's y axis to the z axis of the world, so an axial slice of the world
    // is a layer across axis 1 of the volume.
    place->RotateX(90);
    label->SetTransform(place);
    auto& params = GetParams<xShapeWidgetParams>(Open<xShapeWidget>());
    params.InvokeAdd();
    params.SetShapesSelected(0);
    Stroke(TViewMode::Axial, {-4, -3}, {4, 3});
    EXPECT_NEAR(Area(1), 48, 5);
}

TEST_F(SliceTools, CloseAFreeLineThatComesBackToItsStart) {
    Open<xDrawWidget>();
    const QPointF corners[]{{-4, -4}, {4, -4}, {4, 4}, {-4, 4}, {-4, -4}};
    // Three sides of a square, one stroke each. The line is still open, so no voxel may have
    // changed yet.
    for (int i = 1; i < 4; ++i) Stroke(TViewMode::Axial, corners[i - 1], corners[i], i == 3 ? "draw" : nullptr);
    EXPECT_EQ(std::ranges::max(Layers(2)), 0);
    // Takes back one side, not the whole line: the next two strokes go on from the third corner
    // and close the square.
    Undo();  // the last stroke
    Stroke(TViewMode::Axial, corners[2], corners[3]);
    Stroke(TViewMode::Axial, corners[3], corners[4]);
    // A square with sides of 8 mm.
    EXPECT_NEAR(Area(2), 64, 5);
    Undo();
    EXPECT_EQ(std::ranges::max(Layers(2)), 0);
}

TEST_F(SliceTools, PaintWithABrushAlsoOnlyWhatTheCtShows) {
    auto& tool = Open<xBrushWidget>();
    auto& params = GetParams<xBrushWidgetParams>(tool);
    params.InvokeAdd();
    params.SetBrushSize(4);
    params.SetThresholdEnabled(false);
    Stroke(TViewMode::Axial, {-5, 0}, {5, 0}, "brush");
    // A brush of size 4 is 4 mm across. Pulled over 10 mm it leaves a strip of 10 * 4 = 40 mm2 and
    // a half disc of radius 2 at either end, together 4 pi.
    EXPECT_NEAR(Area(2), 40 + 4 * std::numbers::pi, 4);
    params.InvokeRemove();
    Stroke(TViewMode::Axial, {-5, 0}, {5, 0});
    EXPECT_EQ(std::ranges::max(Layers(2)), 0);
    params.InvokeAdd();
    params.SetThresholdEnabled(true);
    // Lies between the values of the CT, 1500 in the ball and 0 around it.
    params.SetLowerThreshold(700);
    // Only half of it lies in the ball.
    Stroke(TViewMode::Axial, {radius, 0}, {radius, 0}, "brush-threshold");
    // A dab of radius 2 has 4 pi mm2, and its centre is on the surface of the ball, so about half
    // of that remains.
    EXPECT_NEAR(Area(2), 2 * std::numbers::pi, 1.5);
}

TEST_F(SliceTools, FillASplineAndUseItAgainInTheNextSlice) {
    auto& tool = Open<xSplineContouringWidget>();
    auto& params = GetParams<xSplineContouringWidgetParams>(tool);
    params.InvokeAdd();
    // A stroke that ends where it starts is a click; the four clicks set points on a circle of
    // radius 5.
    for (const QPointF& corner : {QPointF(5, 0), {0, 5}, {-5, 0}, {0, -5}}) Stroke(TViewMode::Axial, corner, corner);
    kit::Save(window, "spline");
    EXPECT_TRUE(params.Apply.Enable);
    params.InvokeApply();
    kit::Settle();
    // Bounds for a curve through the four points: the square with diagonals of 10 mm has 50 mm2,
    // the circle about 78.5. More than the square shows that the sides are bent outwards.
    const double square = 50, circle = 25 * std::numbers::pi;
    EXPECT_GT(Area(2), square + 5);
    EXPECT_LT(Area(2), circle);
    ct.SetOrigin({0, 0, 3});
    params.InvokeDuplicate();
    params.InvokeApply();
    kit::Settle();
    const auto layers = Layers(2);
    // The first slice has to keep its area while the second gets the same outline.
    EXPECT_EQ(std::ranges::count_if(layers, [](double area) { return area > 60; }), 2);
    // Layer 25 lies at -12 + 25 * 0.6 = 3, where the slice was moved to.
    EXPECT_GT(layers[25], 60);
}

TEST_F(SliceTools, TakeFromTheCtWhatLiesInABox) {
    auto& params = GetParams<xThresholdWidgetParams>(Open<xThresholdWidget>());
    params.SetIndividualSliceMode(false);
    params.SetLowerThreshold(700);
    params.SetUpperThreshold(1e6);
    kit::Settle();
    kit::Save(window, "threshold-all");
    params.InvokeApply();
    kit::Settle();
    const double ball = 4 / 3. * std::numbers::pi * std::pow(radius, 3);
    EXPECT_NEAR(Volume(), ball, ball * 0.04);
    Undo();
    // The box starts at the middle of the ball and goes beyond it on the other sides. Not being
    // bound to the slice, it also reaches through the whole depth, so it takes half of the ball.
    Stroke(TViewMode::Axial, {-11, 0}, {11, 11}, "threshold-box");
    params.InvokeApply();
    kit::Settle();
    EXPECT_NEAR(Volume(), ball / 2, ball * 0.04);
    Undo();
    // The same box, moved to the other half, and then pulled over the whole ball.
    Stroke(TViewMode::Axial, {-11, 0}, {11, 11});
    // Starts inside the box and so moves it by 11 mm, from 0..11 to -11..0.
    Stroke(TViewMode::Axial, {0, 5}, {0, -6});
    params.InvokeApply();
    kit::Settle();
    EXPECT_NEAR(Volume(), ball / 2, ball * 0.04);
    EXPECT_GT(*label->GetValue({0, 4, 0}), 0);  // the front lies at the top, below 0
    Undo();
    Stroke(TViewMode::Axial, {-11, 0}, {11, 11});
    // Starts on the side of the box at 0 instead, so only this side follows, and the box grows to
    // -11..11.
    Stroke(TViewMode::Axial, {0, 0}, {0, -11});
    params.InvokeApply();
    kit::Settle();
    EXPECT_NEAR(Volume(), ball, ball * 0.04);
    Undo();
    params.SetUpperEyedropper(true);
    Stroke(TViewMode::Axial, {0, 0}, {0, 0});
    params.SetLowerEyedropper(true);
    // This place is about 14 mm from the centre, outside the ball, where the CT has 0.
    Stroke(TViewMode::Axial, {10, 10}, {10, 10});
    EXPECT_FALSE(params.UpperEyedropper.Value);
    EXPECT_EQ(params.UpperThreshold.Value, 1500);
    EXPECT_EQ(params.LowerThreshold.Value, 0);
    params.SetLowerEyedropper(false);
    // Picking has left the lower threshold at 0, which would take in the surroundings. The upper
    // one stays at 1500, the value of the ball itself, so the disc below is full only if a
    // threshold counts itself.
    params.SetLowerThreshold(700);
    params.SetIndividualSliceMode(true);
    params.InvokeResetROI();
    params.InvokeApply();
    kit::Settle();
    // Bound to the slice and with the box reset, the tool fills only the disc through the middle
    // of the ball.
    EXPECT_NEAR(Area(2), std::numbers::pi * radius * radius, 8);
    params.SetIndividualSliceMode(false);
}

TEST_F(SliceTools, EmptyABoxAndPullAnOutline) {
    MakeBall(label->GetVolume(), radius, 0.3);
    label->Reconstruct();
    const double whole = Volume();
    auto& params = GetParams<xDeleteRegionWidgetParams>(Open<xDeleteRegionWidget>());
    params.SetIndividualSliceMode(false);
    Stroke(TViewMode::Axial, {-11, 0}, {11, 11}, "delete");
    params.InvokeDeleteInsideROI();
    kit::Settle();
    EXPECT_NEAR(Volume(), whole / 2, whole * 0.03);
    params.InvokeDeleteAll();
    kit::Settle();
    EXPECT_NEAR(Volume(), 0, 1e-6);
    // One step for the half that was deleted and one for the rest.
    Undo(2);
    EXPECT_NEAR(Volume(), whole, 1e-6);

    auto& edit = GetParams<xEditParams>(Open<xEditWidget>());
    edit.SetHandleSize(0.3f);
    edit.SetDeformSize(0.3f);
    // Takes hold of the outline at its rightmost point and pulls it 2 mm outwards.
    Stroke(TViewMode::Axial, {radius, 0}, {radius + 2, 0}, "edit");
    EXPECT_GT(*label->GetValue({radius + 1.5, 0, 0}), 0);
    // The bulge must stay in its slice: 0.9 mm above it the same place is still outside. The next
    // check does the same for the far side of the outline.
    EXPECT_LT(*label->GetValue({radius + 1.5, 0, 0.9}), 0);
    EXPECT_LT(*label->GetValue({-radius - 0.5, 0, 0}), 0);
    Undo();
    EXPECT_NEAR(Volume(), whole, 1e-6);
}

TEST_F(SliceTools, DeleteWhatASliceShowsAndFillItFromItsNeighbours) {
    MakeBall(label->GetVolume(), radius, 0.3);
    label->Reconstruct();
    const std::string before = Voxels(*label);
    const double whole = Volume();
    GetParams<xVolumeLassoParams>(Open<xVolumeLassoWidget>()).InvokeDeleteAxial();
    const double disc = M_PI * radius * radius;
    // A disc through the middle is missing, and its volume is its area times its thickness, so the
    // two bounds allow for a gap between 0.4 and 1.5 mm.
    EXPECT_LT(Volume(), whole - 0.4 * disc);
    EXPECT_GT(Volume(), whole - 1.5 * disc);
    kit::Settle();
    kit::Save(window, "slice-deleted");
    GetParams<xInterpolateWidgetParams>(Open<xInterpolateWidget>()).InvokeApply();
    kit::Settle();
    EXPECT_NEAR(Volume(), whole, whole / 100);
    // One step each for the deletion and the interpolation, made by different tools. Afterwards
    // the voxels must match exactly, not just in volume.
    for (int step = 0; step < 2; ++step) EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(Voxels(*label) == before);
}

TEST_F(SliceTools, ShowWhatComesBetweenSlicesAndKeepToABox) {
    MakeBall(label->GetVolume(), radius, 0.3);
    // Two discs, and the cone between them.
    float* const voxels = static_cast<float*>(label->GetVolume()->GetScalarPointer());
    // Wipes out the ball, so that only the two discs drawn next are inside.
    std::fill_n(voxels, label->GetVolume()->GetNumberOfPoints(), -1.f);
    for (const double z : {-3., 3.})
        label->LocalFilter({.filter = TVolumeBrushFilter::Paint2D,
                            .centre = {0, 0, z},
                            .radius = 4 + z / 3,
                            .direction = {0, 0, 1},
                            .thickness = 0.3});
    label->Reconstruct();
    auto& params = GetParams<xInterpolateWidgetParams>(Open<xInterpolateWidget>());
    // Apply is not enabled at once after opening, so the test waits, up to 30 seconds, before it
    // presses it.
    EXPECT_TRUE(QTest::qWaitFor([&] { return params.Apply.Enable; }, 30000));
    kit::Settle();
    kit::Save(window, "interpolation");
    params.InvokeApply();
    kit::Settle();
    // A cone cut off at both discs, pi * h / 3 * (R * R + R * r + r * r), with h = 6, R = 5 and r
    // = 3: 98 pi, about 308 mm3.
    const double cone = M_PI * 6 / 3 * (5 * 5 + 5 * 3 + 3 * 3);
    EXPECT_NEAR(Volume(), cone, cone * 0.08);
    Undo();
    // Seen from the side, the box begins at the axis of the cone and reaches past both discs, so
    // it keeps one half.
    Stroke(TViewMode::Sagittal, {0, -11}, {11, 11});
    params.InvokeApply();
    kit::Settle();
    EXPECT_NEAR(Volume(), cone / 2, cone * 0.1);
}

TEST_F(SliceTools, LeaveEverythingAsItWasWhenTheyOnlyLook) {
    MakeBall(label->GetVolume(), radius, 0.3);
    label->Reconstruct();
    const std::string before = Voxels(*label);
    // Kinds of tools, as Open passes them to Start.
    for (const int tool : {139, 140, 141, 142, 143, 144, 145, 148}) {
        Start(tool);
        xDocument::GetDocumentState()->SceneRepaint();
        for (const TViewMode mode : {TViewMode::View3D, TViewMode::Axial}) {
            xViewWidget* const view = views->GetViewWidget(mode);
            for (const double share : {0.5, 0.6, 0.99}) {
                const QPointF at(view->width() * share, view->height() / 2.);
                // A move without a button pressed: the tools may show a preview but must not edit.
                QMouseEvent event(QEvent::MouseMove, at, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
                QCoreApplication::sendEvent(view, &event);
            }
            kit::Wheel(*view, view->rect().center(), 1, Qt::ShiftModifier);
        }
        // The object may go while a tool is on, and come back.
        document.DeleteVisualObject(label, true);
        kit::Settle();
        Stroke(TViewMode::Axial, {-2, 0}, {2, 2});
        EXPECT_TRUE(xDocument::GetUndoManager()->Undo()) << tool;
        xDocument::GetInputMode()->ResetTools();
        kit::Settle();
        EXPECT_TRUE(Voxels(*label) == before) << tool;
        EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo()) << tool;
    }
}
