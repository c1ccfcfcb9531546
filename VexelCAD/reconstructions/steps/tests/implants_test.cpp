/*
 * Checks two rules for implants found on a scan: they hold only as long as the scan around them
 * stays where it was, and their places must follow the order of their teeth. The first test finds
 * two scan bodies, then swaps in moved copies of the scan and reads from the message which teeth
 * are lost. The second sets the places itself and exchanges two of them.
 */
#include "VexelCAD/reconstructions/steps/Implants.h"

#include <gtest/gtest.h>

#include "VexelCAD/library/scanbodies/tests/ScannedImplants.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

namespace {

// Gives a new mesh with the points moved one by one in their old order, so the polygons of the
// scan still fit and are shared.
MeshPtr Moved(xPolyData& scan, const std::function<ml::vec3d(const ml::vec3d&)>& move) {
    vtkNew<vtkPoints> points;
    for (const ml::vec3f& p : scan.Points()) points->InsertNextPoint(move(ml::vec3d(p)).data());
    MeshPtr moved(MakePolyData());
    moved->SetPoints(points);
    moved->SetPolys(scan.GetPolys());
    return moved;
}

}  // namespace

TEST(FoundImplants, HoldOnlyWhileTheScanStaysInItsPlace) {
    const ScannedImplants scanned(0.02);
    const auto entry = std::make_shared<xImplantLibraryEntry>(
        *xImplantsDatabase({"Resources/cad_implant_libraries"}).GetImplantLibraries()[0].Leaves().front());
    ASSERT_TRUE(entry->LoadMeshes());
    Design design;
    design.teeth = {{36, {}}, {46, {}}};
    const MeshPtr scan = design.meshes[{Roles::Model, 0}] = Moved(*scanned.mesh, [](const auto& p) { return p; });
    Job& job = Job::Silent();
    for (const int tooth : {36, 46}) {
        const Status found = ScanBodies::Find(tooth, entry, scanned.On(tooth, {1.6, 0, 10}), 1)(design, job);
        ASSERT_TRUE(found) << found.error().text;
    }
    // Turning an implant must not make it look as if the scan had changed.
    ASSERT_TRUE(ScanBodies::Rotate(46, 40)(design, job));
    EXPECT_TRUE(ScanBodies::NeedSameScan(design, job));

    // Starts from the unmoved scan in each call, so moves don't add up. Returns the message from
    // its last colon on, which lists the teeth, or an empty string when the implants hold.
    const auto put = [&](const std::function<ml::vec3d(const ml::vec3d&)>& move) {
        design.meshes[{Roles::Model, 0}] = Moved(*scan, move);
        const Status kept = ScanBodies::NeedSameScan(design, job);
        return kept ? std::string() : kept.error().text.substr(kept.error().text.rfind(':'));
    };
    // Moves along each axis, and ones as small as 0.2, have to be noticed for both teeth.
    for (const ml::vec3d& way : {ml::vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}, {0, 0.3, 0}, {-0.2, 0, 0}, {40, 0, 0}})
        EXPECT_EQ(put([&](const ml::vec3d& p) { return p + way; }), ": 36, 46")
            << way.x << " " << way.y << " " << way.z;
    // Only one side of it.
    EXPECT_EQ(
        put([&](const ml::vec3d& p) { return distance(p, scanned.On(36, {})) < 20 ? p + ml::vec3d(1, 0, 0) : p; }),
        ": 36");
    // Every point is a little off, as after smoothing, and the scan bodies are where they were.
    EXPECT_EQ(put([](const ml::vec3d& p) { return p + ml::vec3d(0.03, 0.03, 0.03); }), "");

    // The scan stays moved after this, and finding the scan bodies again at their new places must
    // make them valid for it.
    put([](const ml::vec3d& p) { return p + ml::vec3d(1, 0, 0); });
    for (const int tooth : {36, 46})
        ASSERT_TRUE(
            ScanBodies::Find(tooth, entry, scanned.On(tooth, {1.6, 0, 10}) + ml::vec3d(1, 0, 0), 1)(design, job));
    EXPECT_TRUE(ScanBodies::NeedSameScan(design, job));
}

TEST(FoundImplants, LieInTheOrderOfTheirTeeth) {
    const ScannedImplants scanned(0.02);
    Design design;
    design.meshes[{Roles::Model, 0}] = Moved(*scanned.mesh, [](const auto& p) { return p; });
    for (const auto& [tooth, place] : scanned.truth) {
        design.teeth[tooth];
        // An entry without meshes will do, as the order is judged by the places.
        design.implants[tooth].implant = std::make_shared<xImplantLibraryEntry>();
        design.implants[tooth].transform = place;
    }
    EXPECT_TRUE(ScanBodies::NeedImplants(design, Job::Silent()));
    // Now 36 lies where 46 belongs and the other way round.
    std::swap(design.implants[36].transform, design.implants[46].transform);
    const Status exchanged = ScanBodies::NeedImplants(design, Job::Silent());
    ASSERT_FALSE(exchanged);
    EXPECT_NE(exchanged.error().text.find("36"), std::string::npos) << exchanged.error().text;
}
