/*
 * Checks that places, directions and poses are written in the frame of the study, even if a design
 * began after its images were turned. The turn is shared state set by studyframe::Set, and a
 * Writing tells in which frame the design began.
 */
#include <gtest/gtest.h>

#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"

/// A quarter turn about z, and 10 mm along x.
static constexpr studyframe::Matrix Turned{0, -1, 0, 10, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

TEST(ConstructionWriter, TellsPlacesAsTheStudyHasThemHoweverItsImagesWereTurned) {
    // The turn takes (1, 2, 3) to (-2 + 10, 1, 3) = (8, 1, 3). The direction (1, 0, 0) becomes (0,
    // 1, 0) without the shift.
    studyframe::Set(Turned, Turned, Turned);
    // The same place and direction of the patient, in designs from before and after the turn.
    const std::tuple<studyframe::Matrix, ml::vec3f, ml::vec3f> designs[]{{studyframe::Identity, {1, 2, 3}, {1, 0, 0}},
                                                                         {Turned, {8, 1, 3}, {0, 1, 0}}};
    for (const auto& [begun, place, direction] : designs) {
        const studyframe::Writing writing(begun);
        ConstructionWriter writer;
        writer.Point(writer.root, "Center", place);
        writer.Point(writer.root, "Axis", direction);
        writer.Matrix(writer.root, "Pose",
                      studyframe::Matrix{1, 0, 0, place.x, 0, 1, 0, place.y, 0, 0, 1, place.z, 0, 0, 0, 1});
        const auto read = [&](const char* name, std::array<const char*, 3> parts) {
            const QDomElement element = writer.root.firstChildElement(name);
            ml::vec3f p;
            for (int a = 0; a < 3; ++a) p[a] = element.firstChildElement(parts[a]).text().toFloat();
            return p;
        };
        EXPECT_LT(distance(read("Center", {"x", "y", "z"}), ml::vec3f(1, 2, 3)), 1e-5f);
        EXPECT_LT(distance(read("Axis", {"x", "y", "z"}), ml::vec3f(1, 0, 0)), 1e-5f);
        EXPECT_LT(distance(read("Pose", {"_30", "_31", "_32"}), ml::vec3f(1, 2, 3)), 1e-5f);
    }
    // The frame outlives this test, so later ones would inherit the turn.
    studyframe::Set(studyframe::Identity, studyframe::Identity, studyframe::Identity);
}
