/*
 * Checks the reading of coded markers against synthetic scans whose pose is known, and the turning
 * apart of scan bodies on a tiny mesh. The library's markers and the reader are made once and
 * shared by the tests, so no test may change them. One half expects the right marker, place and
 * turn; the other expects a refusal where the rim is covered, too much is missing or the shape
 * differs.
 */
#include <gtest/gtest.h>

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/scanbodies/CodedMarker.h"
#include "VexelCAD/library/scanbodies/TurnScanBodies.h"
#include "VexelCAD/library/scanbodies/tests/ScannedMarker.h"

using ml::vec3d;

namespace {

using Meshes = std::vector<std::shared_ptr<xPolyData>>;

/// Conical 4.0, 5 and 7 mm high, and 4.5; and Internal Hex 4.2, which has the same head as the first.
const Meshes& Generic() {
    static const Meshes markers = [] {
        Meshes all;
        const xImplantsDatabase libraries({"Resources/tessaly_decoding_cad_libraries_v3/implants"},
                                          xImplantLibraryEntry::TImplantLibraryEntryType::TessalyDecoding);
        const auto entries = libraries.GetImplantLibraries().front().Leaves();
        // Places among the library's leaves. Their order here is what `kConical` and `kHex` count
        // by, and another order of the library would pick other markers.
        for (const std::size_t i : {4, 5, 7, 16}) {
            xImplantLibraryEntry entry = *entries[i];
            (void)entry.LoadMeshes();
            all.push_back(entry.Mesh(ImplantPart::Marker));
        }
        return all;
    }();
    return markers;
}

constexpr std::size_t kConical = 0, kHex = 3;

// Clicks on the marker's top, `top` above its origin and 1.5 mm beside its axis, since a click
// needn't hit the middle.
Result<CodedMarkerReading> Read(xPolyData& mesh, const teeth::ToothPose& pose, double top) {
    static const CodedMarkers markers(Generic());
    return markers.Read(mesh, pose({1.2, 0.9, top}));
}
Result<CodedMarkerReading> Read(const ScannedMarker& scan, double top) {
    return Read(*scan.mesh, scan.pose, top);
}

// From sine and cosine together, as an arc cosine alone is inaccurate for the small angles that
// are compared here.
double Degrees(const vec3d& a, const vec3d& b) {
    return std::atan2(length(cross(a, b)), dot(a, b)) * 180 / std::numbers::pi;
}

}  // namespace

TEST(CodedMarkers, AreReadWithTheirPlaceAndTurn) {
    const ScannedMarker scan(*Generic()[kHex], {});
    const auto read = Read(scan, 5);
    ASSERT_TRUE(read) << read.error().text;
    // Both have the same head, so both must be named, the one that was scanned first.
    EXPECT_EQ(read->markers, (std::vector{kHex, kConical}));
    EXPECT_LT(distance(read->fit.pose.origin, scan.pose.origin), 0.05);
    EXPECT_LT(Degrees(read->fit.pose.x, scan.pose.x), 1);
}

TEST(CodedMarkers, AreReadInCoarseScansBesideSmallHoles) {
    const ScannedMarker scan(*Generic()[kConical], {.noise = 0.015, .coarse = 2});
    const auto readWithHole = [&](double size) {
        // 2.25 mm beside the axis and 1.5 mm below the top at 5. Triangles go whose first corner
        // is within `size` of it.
        const vec3d hole = scan.pose({2.25, 0, 5 - 1.5});  // where a flat tells the turn
        vtkNew<vtkCellArray> kept;
        for (const ml::triangle_ids& t : scan.mesh->Triangles())
            if (distance(vec3d(scan.mesh->Points()[t[0]]), hole) > size) kept->InsertNextCell({t[0], t[1], t[2]});
        const xPolyDataPtr rest = MakePolyData();
        rest->SetPoints(scan.mesh->GetPoints());
        rest->SetPolys(kept);
        return Read(*rest, scan.pose, 5);
    };
    const auto read = readWithHole(0.5);
    ASSERT_TRUE(read) << read.error().text;
    EXPECT_EQ(read->markers.front(), kConical);
    EXPECT_LT(distance(read->fit.pose.origin, scan.pose.origin), 0.05);
    // A hole of 2.2 mm radius takes away so much of the head that it has to be refused, though 0.5
    // mm does no harm.
    EXPECT_FALSE(readWithHole(2.2));
}

TEST(CodedMarkers, AreRefusedWhereTheGumCoversTheirRim) {
    // The gum rises by 1.6 mm on one side while the middle of the top is only 0.6 mm up, so it
    // closes over the rim there.
    const ScannedMarker scan(*Generic()[kConical], {.out = 0.6, .rise = 1});
    const auto read = Read(scan, 5);
    ASSERT_FALSE(read);
    EXPECT_NE(read.error().text.find("rim"), std::string::npos) << read.error().text;
}

TEST(CodedMarkers, AreNotMistakenForThoseOfOthers) {
    // Scales each point's distance from the axis by what `change` returns and leaves its height
    // alone. It works on a deep copy, because the markers are shared.
    const auto changed = [](const auto& change) {
        xPolyDataPtr other = MakePolyData();
        other->DeepCopy(Generic()[kConical].get());
        for (ml::vec3f& point : other->Points()) {
            const float factor = change(point, std::hypot(point.x, point.y));
            point.x *= factor, point.y *= factor;
        }
        other->PointsModified();
        return other;
    };
    const auto wider = changed([](const ml::vec3f&, float) { return 1.05f; });
    // Moves all points of the recess above 4 mm to a radius of 1.09: one at 1.2 gets the factor
    // 0.908. That wipes out the shape that isn't round. Points on the axis are left out, as they
    // would divide by zero.
    const auto roundRecess =
        changed([](const ml::vec3f& p, float r) { return p.z > 4 && r > 0 && r < 1.3 ? 1.09f / r : 1; });
    // Five waves around the outside, by 4 percent: 0.08 mm at a radius of 2. The recess within 1.5
    // mm stays as it is.
    const auto wavy = changed([](const ml::vec3f& p, float r) {
        constexpr float Recess = 1.5f;
        return r > Recess ? 1 + 0.04f * std::cos(5 * std::atan2(p.y, p.x)) : 1;
    });
    EXPECT_FALSE(Read(ScannedMarker(*wavy, {}), 5));
    EXPECT_FALSE(Read(ScannedMarker(*wider, {}), 5));
    EXPECT_FALSE(Read(ScannedMarker(*roundRecess, {}), 5));
}

TEST(ScanBodiesInExports, AreTurnedAwayFromEachOther) {
    const xPolyDataPtr scan = MakePolyData(), body = MakePolyData();
    vtkNew<vtkPoints> points;  // a fin that sticks out to one side
    for (const auto& p : {vec3d(0, 0, 0), vec3d(3, 0, 0), vec3d(3, 0, 5), vec3d(0, 0, 5), vec3d(0, 1, 2)})
        points->InsertNextPoint(p.data());
    vtkNew<vtkCellArray> polys;
    for (const auto& t : {std::array<vtkIdType, 3>{0, 1, 2}, {0, 2, 3}, {1, 2, 4}}) polys->InsertNextCell(3, t.data());
    body->SetPoints(points);
    body->SetPolys(polys);
    std::vector<TurnableScanBody> bodies(2);
    bodies[0].mesh = bodies[1].mesh = body.get();
    bodies[0].step = bodies[1].step = 180;
    // Its fin reaches from (4, 1) to about (1.2, 0) and so cuts through the first one, which lies
    // along x from 0 to 3.
    bodies[1].pose = teeth::Rotation({0, 0, 1}, 200, {}).Moved({4, 1, 0});  // both stick out to the other one
    TurnApart(bodies, *scan);
    // Turning either one by 180 degrees frees both, and so does turning both. Equal costs keep the
    // earliest way, so just one is turned.
    EXPECT_EQ(bodies[0].steps + bodies[1].steps, 1);
}
