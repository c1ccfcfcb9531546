/*
 * Checks that the table of coded abutments and the library of their bodies agree. Each library
 * entry is looked up in the table, and its platform, height and matching points are compared with
 * the loaded mesh. The data come from the relative Resources folder.
 */
#include <gtest/gtest.h>

#include <vtkPointData.h>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/io/implants/xTessalyDatabase.h"
#include "VexelCAD/library/mesh/xPolyData.h"

TEST(CodedAbutments, AreInTheTableAndInTheLibrary) {
    using Type = xImplantLibraryEntry::TImplantLibraryEntryType;
    const xTessalyDatabase table({"Resources"});
    const xImplantsDatabase libraries({"Resources/tessaly_decoding_cad_libraries_v3/implants"}, Type::TessalyDecoding);
    ASSERT_EQ(libraries.GetImplantLibraries().size(), 1u);
    const auto entries = libraries.GetImplantLibraries().front().Leaves();
    ASSERT_EQ(entries.size(), 21u);
    EXPECT_EQ(table.GetMarkers().size(), entries.size());
    for (const xImplantLibraryEntry* const known : entries) {
        xImplantLibraryEntry entry = *known;
        const auto* const marker = table.Find(&entry);
        ASSERT_TRUE(marker) << entry.keywords.join(' ').toStdString();
        EXPECT_EQ(xTessalyDatabase::GetFamily(marker->family), TTessalyDecodingFamily::Tessaly2);
        // The table may write a space before the unit, which the entry's size never has.
        EXPECT_EQ(entry.GetPlatformSize(true), QString(marker->platformSize).remove(' '));
        const Status loaded = entry.LoadMeshes();
        ASSERT_TRUE(loaded) << loaded.error().text;
        EXPECT_TRUE(entry.IsValid());
        xPolyData& body = *entry.Mesh(ImplantPart::Marker);
        EXPECT_TRUE(body.GetPointData()->GetArray("Colors"));
        // The sixth bound is the largest z, so the body must end exactly at the height in the
        // table.
        EXPECT_FLOAT_EQ(body.GetBounds()[5], xTessalyDatabase::GetDisplaySize(marker->displayHeight));
        EXPECT_GT(body.ComputeVolume(), 10);
        // The distance is squared, so 1e-6 allows points to lie 0.001 off the surface.
        for (const ml::vec3f& point : marker->matchingPoints)
            EXPECT_LT(body.polygon_tree()->closest(point).distance2, 1e-6);
        entry.libraryType = Type::Cloud;
        EXPECT_FALSE(table.Find(&entry)) << "others may have the same keyword";
    }
    EXPECT_EQ(xTessalyDatabase::GetDisplaySize("4.5mm wide"), 4.5f);
    // A decimal comma isn't understood and gives 0 instead of 4.
    EXPECT_EQ(xTessalyDatabase::GetDisplaySize("4,5 mm"), 0);
}
