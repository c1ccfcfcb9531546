/*
 * Checks the articulators and movement markers under Resources, and how GetPose moves single
 * parts. The pose cases build an articulator in memory with one length and one setting, so the
 * other settings and lengths count as zero and the expected points can be worked out by hand. The
 * remaining tests need a working directory that holds Resources.
 */
#include <gtest/gtest.h>

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"

using Movement = TArticulatorMovement;

TEST(Articulators, ThatComeWithTheProgramStandAsTheyAreSet) {
    const auto found = xArticulatorLibrary::Find({"Resources/articulator_libraries"});
    ASSERT_EQ(found.size(), 2u);
    // Taken by value because LoadMeshes changes the articulator.
    for (xArticulatorLibrary articulator : found) {
        SCOPED_TRACE(articulator.name.toStdString());
        ASSERT_TRUE(articulator.LoadMeshes());
        // Where inserts can be chosen, one Bennett and one condylar insert may be shown on each
        // side, which makes 4.
        int inserts = 0;
        for (const auto& part : articulator.parts) {
            EXPECT_TRUE(part.mesh);
            inserts += articulator.IsShown(part) && !xArticulatorLibrary::InsertOf(part).isEmpty();
        }
        EXPECT_EQ(inserts, articulator.version == TArticulatorVersion::SAMSAM3Adjustable ? 4 : 0);
    }
}

TEST(Articulators, MoveTheirParts) {
    // Stratos turns its retrusion insert about an axis, so a point on that axis stays where it is.
    // An opening of 100 over a distance of 100 is a turn of 45 degrees. The pivot of the incisal
    // table lies at (0, 100, 0) here, so at 90 degrees a point 1 ahead of it ends 1 below it.
    const struct {
        TArticulatorVersion version;
        Movement movement;
        float value;
        const char* part;
        ml::vec3d from, to;
    } cases[] = {
        {TArticulatorVersion::AmannGirrbachArtexCRAverage,
         Movement::Retrusion,
         2,
         "RetrusionInsertLeft",
         {},
         {0, -2, 0}},
        {TArticulatorVersion::IvoclarStratos300Individual,
         Movement::Retrusion,
         2,
         "RetrusionInsertLeft",
         {-56.55, -14.25, -22.75},
         {-56.55, -14.25, -22.75}},
        {TArticulatorVersion::IvoclarStratos300Individual,
         Movement::CondylarAngleLeft,
         90,
         "BennettInsertLeft",
         {0, 1, 0},
         {0, 1, 0}},
        {TArticulatorVersion::SAMSAM3Standard,
         Movement::CondylarAngleLeft,
         90,
         "BennettInsertBlueLeft",
         {0, 1, 0},
         {0, 0, -1}},
        {TArticulatorVersion::SAMSAM3Standard,
         Movement::CondylarAngleLeft,
         90,
         "BennettInsertBlueRight",
         {0, 1, 0},
         {0, 1, 0}},
        {TArticulatorVersion::SAMSAM3Standard,
         Movement::OpeningOfBite,
         100,
         "LowerPart4",
         {0, 1, 0},
         {0, std::sqrt(.5), -std::sqrt(.5)}},
        {TArticulatorVersion::PanadentWhipMixPSHIndividual,
         Movement::IncisalTableInclination,
         90,
         "IncisalPlateMainLeft",
         {0, 101, 0},
         {0, 100, -1}},
        {TArticulatorVersion::GammaDentalSLIndividualIncisalGuidance,
         Movement::IncisalTableInclination,
         90,
         "IncisalPlateMainLeft",
         {0, 101, 0},
         {0, 101, 0}},
    };
    for (const auto& [version, movement, value, part, from, to] : cases) {
        xArticulatorLibrary articulator;
        articulator.version = version;
        articulator.lengths["AnteriorPosteriorDistance"] = 100;
        // The last three numbers are the value, the least and the most.
        articulator.settings = {{movement, "", "", "", value, 0, 100}};
        const ml::vec3d reached = articulator.GetPose({part, {}, nullptr})(from);
        EXPECT_LT(distance(reached, to), 1e-6) << part << ' ' << static_cast<int>(version);
    }
}

TEST(MovementMarkers, ComeBeforeTheSystemsThatAreKnown) {
    const QStringList folders("Resources/movement_markers");
    const auto found = xMovementMarkerLibrary::Find(folders);
    ASSERT_EQ(found.size(), 4u);
    EXPECT_EQ(found[0].name, "Bite Fork");
    // A marker without a known system has -1 and comes first.
    EXPECT_EQ(found[0].system, -1);
    EXPECT_TRUE(found[0].meshDecoration->HasPointsPolys());
    EXPECT_EQ(found[3].system, 2);
    EXPECT_EQ(xMovementMarkerLibrary::Find(folders, "BITE_FORK").size(), 1u);
    EXPECT_TRUE(xMovementMarkerLibrary::Find(folders, "velmar").empty());
}
