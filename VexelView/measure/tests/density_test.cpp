/*
 * Checks bone density against a steel rod of known place, first as numbers and then as pictures.
 * The sector test works on the volume alone: it lays the sectors over the rod's end and compares
 * profile, lookup and exported table. The window test switches the colouring on and off around an
 * implant and then compares the graph along a drawn line with the voxels.
 */
#include <gmock/gmock.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelView/measure/TDensitySectors.h"
#include "VexelView/measure/TGraphVTK.h"
#include "VexelView/measure/tests/MeasureWindow.h"
#include "VexelView/measure/xMeasurementsTool.h"

using enum TItem2DCollection::Mode;

/// The steel rod stands for the bone: half of the sectors lie in it, half in the air behind its end.
TEST(Density, SectorsHoldWhatLiesInThem) {
    phantom::Grid grid{{120, 100, 100}, {0.25, 0.25, 0.25}, {30, -14, -30}};
    const PlanWindow window(grid, false);
    const VolumePoint a = window.At(PlanWindow::Truth().rod[0]), b = window.At(PlanWindow::Truth().rod[1]);
    // Voxels of 0.25 mm make 4 units to the millimetre.
    const double mm = 4;  // units
    const VolumeVector axis = views::Unit(b - a);
    TDensitySectors sectors(*window.Volume());
    sectors.InitArray(10, 2, 8);
    sectors.SetThickness(0.7 * mm);
    sectors.Set3DPosition(b, axis, {{0, 0, 1}}, 10 * mm, 0.4 * mm);
    double mean = 0;
    const std::vector<double> profile = sectors.GetBoneDensityFunction(mean);  // from the top, which is in the air
    ASSERT_EQ(profile.size(), 10u);
    // Compares four levels from either end: 0 to 3 in air, 9 to 6 in steel. Levels 4 and 5 meet at
    // the rod's end and are left out.
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(profile[i], -1000, 20);
        EXPECT_NEAR(profile[9 - i], 7500, 1);
    }
    EXPECT_NEAR(mean, sectors.GetBoneDensityStatistic().Mean, 1);

    for (const auto& [level, ring, sector] : {std::tuple{0, 0, 0}, {3, 1, 5}, {9, 0, 7}}) {
        // The middle between two opposite corners lies inside the sector. Level 3, ring 1, sector
        // 5 gives (3 * 2 + 1) * 8 + 5 = 61; for sector 7 the far corner is number 8, a full turn.
        const VolumePoint near = sectors.GetSectorPoint(level, ring, sector),
                          far = sectors.GetSectorPoint(level + 1, ring + 1, sector + 1);
        EXPECT_EQ(sectors.GetSectorIndex(near + (far - near) * 0.5), (level * 2 + ring) * 8 + sector);
    }
    EXPECT_EQ(sectors.GetSectorIndex(b), -1);  // within the implant itself

    QTemporaryDir folder;
    ASSERT_TRUE(sectors.ExportBoneDensity(folder.filePath("density.csv")));
    QFile file(folder.filePath("density.csv"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QList<QByteArray> lines = file.readAll().split('\n');
    // A header and three lines for each of ten levels make 31. The last one has no line break
    // after it, or the split would add an empty piece.
    EXPECT_EQ(lines.size(), 1 + 10 * 3);
    EXPECT_EQ(lines[0], ";Vox0;Vox1;Vox2;Vox3;Vox4;Vox5;Vox6;Vox7;");
    EXPECT_TRUE(lines.last().startsWith("Level10_Cap1;7500; 7500; "));
    EXPECT_FALSE(sectors.ExportBoneDensity(folder.filePath("missing/density.csv")));
}

TEST(Density, ShowsAroundImplantsAndAlongLines) {
    MeasureWindow window;
    TImplant* const implant = window.PlaceInGap(36, 4.1, 10);
    window.Cross->SetCenter(implant->GetOrigin(), nullptr);
    window.Draw();
    kit::Settle();
    for (TPresenterWindow2D* const presenter : {window.Axial, window.Coronal}) {
        const VolumePoint at = implant->GetOrigin();
        // Brings the implant to the middle before zooming, so that its surroundings fill the
        // pictures compared below.
        presenter->MainWidget()->PanToPosition3D(&at);
        presenter->MainWidget()->StepZoom(4);
    }
    auto& tool = dynamic_cast<xMeasurementsTool&>(*window.Tools.MeasurementsTool());
    tool.ShowBoneDensity(true);
    window.Draw();
    kit::Settle();
    const QImage coloured = kit::Grab(*window.Coronal);
    kit::Save(window.Window, "measure-density");
    tool.ShowBoneDensity(false);
    window.Draw();
    kit::Settle();
    EXPECT_NE(kit::Grab(*window.Coronal), coloured);

    // Across the left half of the lower jaw.
    xViewWidgetBase& view = *window.Sagittal->MainWidget();
    const VolumePoint middle = view.DisplayToWorld(view.width() / 2, view.height() / 2);
    auto& line =
        dynamic_cast<TDistance&>(*window.Draw(DrawDistance, view, {middle, middle - view.GetWidgetTangent() * 50}));
    line.popupTriggered("showhugraph");
    kit::Settle();
    kit::Save(window.Window, "measure-profile");

    TGraphVTK graph(view);
    graph.SetPosition(100, 300);
    graph.UpdateGraphInfo(line.Points()[0], line.Points()[1]);
    // About one value per unit of length, both ends included: 49.7 units give int(50.7) = 50
    // values.
    ASSERT_EQ(int(graph.Values().size()), int(views::Length(line.Points()[1] - line.Points()[0]) + 1));
    EXPECT_NEAR(graph.Values().back(), *window.Volume()->GetRawIntensityValue(line.Points()[1]), 20);
    // A mouse far beyond the right edge selects the last value, not an index past the end.
    graph.MouseMove(100000);
    EXPECT_EQ(graph.GetSelectedPoint(), int(graph.Values().size()) - 1);
}
