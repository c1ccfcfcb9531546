/*
 * Renders whole desks with a phantom head and saves them as pictures, in several window sizes,
 * filter modes and layouts. Where a result is checked, it is only that a picture was saved and
 * isn't empty; what it looks like is left to whoever opens it.
 */
#include <gtest/gtest.h>

#include "VexelView/panorama/tests/PanoramaDesk.h"
#include "testing/kit/screen.h"

/// Pictures for the eye, and the check that there is something to see in each.
TEST(Screens, PanoramaOfAHead) {
    const phantom::Head head;
    PanoramaDesk desk(Load(head.Volume({400, 400, 320}, 0.3)));
    TCPRCurve* const curve = AddCprCurve(desk, "Mandible_CPR");
    curve->SetPoints(ArchPoints(*desk.Volume(), head.Truth().lowerArch, 10));
    FinishCPRCurve(desk);
    for (const QSize size : {QSize(1366, 768), QSize(1920, 1080), QSize(900, 900)}) {
        kit::Show(desk.Window, size);
        // Follows the resize, so that the views are reset for the size in which they are saved.
        desk.Dental->Reset(1);
        desk.Draw();
        kit::Settle();
        EXPECT_FALSE(kit::Save(desk.Window, QString("panorama-%1").arg(size.width())).isEmpty());
    }
    desk.View().SetFilterMode(TFilterMode::TMP1, desk.Volume()->ConvertScalar_mm_3D({20}).units);
    kit::Settle();
    kit::Save(*desk.Panorama, "panorama-radiograph");
    // These settings add up on the same desk: the last picture shows a 10 mm slab, several
    // cross-sections 5 mm apart, and the drawing mode.
    desk.View().SetFilterMode(TFilterMode::RAY, desk.Volume()->ConvertScalar_mm_3D({10}).units);
    desk.Cross->CreateCrossSection(3, 1);
    desk.Cross->SetSpacing(desk.Volume()->ConvertScalar_mm_3D({5}).units);
    // A fifth of the way along the curve, so the sections stand to one side instead of in the
    // middle.
    desk.Dental->SetCPRCenter(curve->GetSplinePointCount() / 5);
    StartCPRDrawing(desk);
    kit::Show(desk.Window, {1366, 768});
    desk.Draw();
    kit::Settle();
    kit::Save(desk.Window, "panorama-drawing");
}

TEST(Screens, PanoramaBesideTheVolume) {
    const phantom::Head head;
    PanoramaDesk desk(Load(head.Volume({300, 300, 240}, 0.4)), true);
    kit::Show(desk.Window, {1366, 768});
    AddCprCurve(desk, "Mandible_CPR")->SetPoints(ArchPoints(*desk.Volume(), head.Truth().lowerArch, 10));
    FinishCPRCurve(desk);
    desk.Space->Widget3D()->ShowScoutPlanes(int(TScoutMode::Lines));
    desk.Space->Widget3D()->SetAxialView(1);
    desk.Draw();
    kit::Settle(5000);
    EXPECT_FALSE(kit::Save(desk.Window, "panorama-3d").isEmpty());
}
