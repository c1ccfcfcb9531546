/*
 * Checks that recordings come out the same from XML and JSON, that unusable files fail with the
 * right kind, and that a recording survives being written to a project and read back. Xml and Json
 * describe one jaw movement with the same lost mark, so a single set of expectations serves both.
 */
#include <gtest/gtest.h>

#include <QDomDocument>
#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/io/movements/xMovements.h"

using ml::vec3f;

namespace {

Result<xMovements> Import(const char* name, const QByteArray& content) {
    // The folder is deleted when this returns. Nothing needs it later, as xMovements::Import has
    // read the whole content into memory by then.
    const QTemporaryDir folder;
    QFile file(folder.filePath(name));
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size()) return Fail({}, "no disk");
    file.close();
    return xMovements::Import(file.fileName());
}

// Besides the plain case, Bite_Fork has capitals and a line break after it, the second track has a
// quant without a usable x, the movement Empty has no tracks, and marker must not be taken for a
// mark.
const char Xml[] = R"(<?xml version="1.0"?><measurement><program>Tracker</program><coordinate_system>Bite_Fork
</coordinate_system><patient><last_name>Doe</last_name></patient><movements><movement><id>Open</id><type>Opening</type>
<tracks><track><id>a</id><frequency>50</frequency><quants>
<quant><x>0</x><y>0</y><z>0</z></quant><quant><x>1</x><y>0</y><z>0</z></quant><quant><x>2</x><y>0</y><z>0</z></quant>
<quant><x>3</x><y>0</y><z>0</z></quant></quants></track><track><quants>
<quant><x>0</x><y>5</y><z>0</z></quant><quant><x>lost</x><y>5</y><z>0</z></quant><quant><x>2</x><y>5</y><z>0</z></quant>
<quant><x>3</x><y>5</y><z>0</z></quant></quants></track></tracks></movement><movement><id>Empty</id></movement>
</movements><upper_position><type>habitual_occlusion</type><mark_1><x>1</x><y>2</y><z>3</z></mark_1>
<marker><x>1</x><y>2</y><z>3</z></marker></upper_position></measurement>)";

// Here the lost x is a null, the movements sit one level deeper in dental_measurement and the mark
// in points, so Read has to descend through names it doesn't know.
const char Json[] = R"({"program": "Tracker", "coordinate_system": "bite_fork", "dental_measurement": {
"patient": {"last_name": "Doe"}, "movements": {"movement": [{"id": "Open", "type": "Opening", "tracks": {"track": [
{"id": "a", "frequency": 50, "quants": {"quant": [{"x": 0, "y": 0, "z": 0}, {"x": 1, "y": 0, "z": 0},
{"x": 2, "y": 0, "z": 0}, {"x": 3, "y": 0, "z": 0}]}},
{"quants": {"quant": [{"x": 0, "y": 5, "z": 0}, {"x": null, "y": 5, "z": 0}, {"x": 2, "y": 5, "z": 0},
{"x": 3, "y": 5, "z": 0}]}}]}}]}}, "upper_position": {"type": "habitual_occlusion",
"points": {"mark_1": {"x": 1, "y": 2, "z": 3}}}})";

}  // namespace

TEST(Movements, AreReadFromBothKindsOfFiles) {
    for (const auto& [name, content] : {std::pair("day.one.xml", Xml), {"recording.jawMotion", Json}}) {
        const auto read = Import(name, content);
        ASSERT_TRUE(read) << read.error().text;
        EXPECT_EQ(read->program, "Tracker");
        EXPECT_EQ(read->patientLastName, "Doe");
        EXPECT_EQ(read->coordinateSystem, 0);
        ASSERT_EQ(read->movements.size(), 1u) << "the other one has no tracks";
        const xMovement& movement = read->movements[0];
        EXPECT_EQ(movement.type, TMovementType::Opening);
        ASSERT_EQ(movement.tracks.size(), 2u);
        EXPECT_EQ(movement.tracks[0].frequency, 50);
        // A mark was lost at the second moment: it goes from both, so that the others still belong together.
        for (const xMovementTrack& track : movement.tracks) {
            ASSERT_EQ(track.points.size(), 3u);
            // Moments 0, 2 and 3 are left, so the second point is now the one with x = 2.
            EXPECT_EQ(track.points[1].x, 2);
        }
        ASSERT_TRUE(read->upperPosition);
        ASSERT_EQ(read->upperPosition->points.size(), 1u);
        EXPECT_EQ(read->upperPosition->points[0], vec3f(1, 2, 3));
        // Neither text has positions, so even system 2 gets the upper position.
        EXPECT_EQ(read->GetRest(2), &*read->upperPosition);
    }
}

TEST(Movements, SayWhyAFileIsOfNoUse) {
    // Cut after 300 bytes, both texts end before their brackets and tags are closed, so the
    // parsers fail.
    EXPECT_EQ(Import("a.json", QByteArray(Json).left(300)).error().kind, Failure::Kind::BadFile);
    EXPECT_EQ(Import("a.xml", QByteArray(Xml).left(300)).error().kind, Failure::Kind::BadFile);
    EXPECT_EQ(Import("a.xml", "<measurement/>").error().kind, Failure::Kind::BadFile);
    // Values of the wrong type have no children: the movement is made but gets no tracks, and is
    // dropped.
    EXPECT_EQ(Import("a.json", R"({"movements": [1, {"movement": "none"}]})").error().kind, Failure::Kind::BadFile);
    EXPECT_EQ(xMovements::Import("/nowhere").error().kind, Failure::Kind::Io);
}

TEST(Movements, AreTheSameFromProjects) {
    const auto imported = Import("a.xml", Xml);
    ASSERT_TRUE(imported);
    xMovements movements = *imported;
    // The fourth group becomes ce. Whole numbers this small pass through float unchanged, so the
    // comparison below can be exact.
    movements.hinge = articulator::HingeAxis{{1, 2, 3}, {1, 0, 0}, {}, {{4, 5, 6}, {0, 0, 1}}, {}};
    movements.condylarAngleLeft = 33.f;
    QDomDocument document;
    QDomElement root = document.appendChild(document.createElement("Root")).toElement();
    movements.Write(document, root, "Movements", nullptr);
    const auto read = xMovements::Read(root.firstChildElement(), nullptr);
    EXPECT_EQ(read->program, "Tracker");
    ASSERT_EQ(read->movements.size(), 1u);
    EXPECT_EQ(read->movements[0].tracks[1].points, movements.movements[0].tracks[1].points);
    EXPECT_EQ(read->movements[0].id, "Open");
    ASSERT_TRUE(read->upperPosition);
    EXPECT_EQ(read->upperPosition->type, TMovementPositionType::HabitualOcclusion);
    ASSERT_TRUE(read->hinge);
    EXPECT_EQ(read->hinge->ce.origin, ml::vec3d(4, 5, 6));
    EXPECT_EQ(read->condylarAngleLeft, 33.f);
    // This angle was never set, so it must come back empty and not as 0.
    EXPECT_FALSE(read->condylarAngleRight);
}
