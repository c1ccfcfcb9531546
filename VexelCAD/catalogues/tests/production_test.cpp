/*
 * Feeds the database of production centers with small files and follows one material through its
 * uses: limiting parameters, setting defaults, and a round trip through XML. The last test loads
 * the list under Resources and expects materials for each center.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/catalogues/xProductionCenterDatabase.h"

TEST(ProductionCenters, GiveTheirMaterialsLimitsToDesigns) {
    QTemporaryDir folder;
    const auto load = [&](const QByteArray& content, xProductionCenterDatabase& centers) {
        // The file is still open while the database reads it, so flush has to push the content out
        // first.
        QFile file(folder.filePath("productionCenterMaterials.json"));
        return file.open(QFile::WriteOnly) && file.write(content) == content.size() && file.flush() &&
               centers.LoadDatabase({folder.path()});
    };
    xProductionCenterDatabase centers;
    // A folder without the file is no failure, unlike a file that can't be parsed.
    EXPECT_TRUE(centers.LoadDatabase({folder.path()}));
    EXPECT_FALSE(load("[{", centers));
    ASSERT_TRUE(load(R"([{"id": 7, "displayString": "b"}, {"id": 3, "displayString": "A", "materials": [
        {"id": 2, "name": "Tin", "color": "A1", "colors": ["B2"], "gap": null, "reconstructionDesigns": [0, 3.7],
         "border": {"angleRange": [30, 60], "angleDefault": 90},
         "minimalThickness": {"minimalThicknessRange": [0.5, 1], "minimalThicknessDefault": 0.6}}]}])",
                     centers));
    // The center that stands second in the file comes first in the list.
    EXPECT_EQ(centers.GetProductionCenters()[0].Id, 3);
    EXPECT_FALSE(centers.GetProductionCenterMaterial(7, 2));
    const auto* const tin = centers.GetProductionCenterMaterial(3, 2);
    ASSERT_TRUE(tin);
    EXPECT_EQ(tin->GetDisplayText(), "Tin A1, A");

    TMilledBottomParams params;
    params.MinimalThickness = 0.2f;
    params.Offset = 0.07f;
    // A material without limits leaves the parameters as they are.
    TProductionCenterMaterial().Hold(params);
    EXPECT_EQ(params.MinimalThickness, 0.2f);
    // 0.2 lies below the range of 0.5 to 1 and is raised to 0.5. The gap is null, so the offset
    // isn't touched.
    tin->Hold(params);
    EXPECT_EQ(params.MinimalThickness, 0.5f);
    EXPECT_EQ(params.Offset, 0.07f);
    tin->SetDefaults(params);
    EXPECT_EQ(params.MinimalThickness, 0.6f);
    EXPECT_EQ(params.Offset, 0.03f);
    // The default of 90 lies outside 30 to 60 and is held to 60 degrees, which is 1.0472 in
    // radians.
    EXPECT_NEAR(params.Angle, 1.0472, 1e-4);

    QDomDocument document;
    QDomElement root = document.createElement("Design");
    tin->Write(document, root, "ProductionCenterMaterial");
    TProductionCenterMaterial read;
    read.Read(root.firstChildElement());
    EXPECT_EQ(read, *tin);
    EXPECT_EQ(read.GetDisplayText(), tin->GetDisplayText());
    EXPECT_EQ(read.MinimalThickness.least, 0.5f);
}

TEST(ProductionCenters, ComeWithTheProgram) {
    xProductionCenterDatabase centers;
    ASSERT_TRUE(centers.LoadDatabase({"Resources"}));
    ASSERT_FALSE(centers.GetProductionCenters().empty());
    for (const auto& center : centers.GetProductionCenters()) EXPECT_FALSE(center.Materials.empty());
}
