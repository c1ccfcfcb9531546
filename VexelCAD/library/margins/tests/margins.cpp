/*
 * Tests margin lines from click to cut mesh, on scans made from shapes whose true edge is known.
 * Two kinds of scan are used: jaws with prepared teeth, and round stumps turned from a profile,
 * where the error is plain geometry. The tests trace a line through clicks placed beside the edge,
 * compare it with the truth, and check that doubts are raised for displaced lines and that
 * unusable input is refused. Results are asserted before they are read, since most calls can
 * return an error instead.
 */
#include <gtest/gtest.h>

#include <vtkTransform.h>

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/margins/MarginSection.h"
#include "VexelCAD/library/margins/tests/stumps.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// With turned set, the scan is rotated about an oblique axis, so that nothing can pass by relying
// on z as the upward direction.
struct Patient {
    phantom::Jaw jaw;
    std::vector<int> stumps;
    bool turned;
};

TEST(Margins, FollowTheEdgeThroughClicksBesideIt) {
    for (const Patient& patient :
         {Patient{phantom::Jaw::Lower, {35, 37}, false}, {phantom::Jaw::Upper, {15, 26}, true}}) {
        const phantom::Head head = MakePrepared(patient.stumps);
        const xPolyDataPtr scan = ToMesh(head.Scan({.jaw = patient.jaw}));
        // Stays the identity for a patient that isn't turned. The true line and the tooth's axis
        // go through the same transform as the scan, so one set of checks serves both.
        const vtkNew<vtkTransform> place;
        if (patient.turned) place->RotateWXYZ(30, 1, 2, 0.5);
        scan->TransformPoints(place, false);
        const auto detection = xMarginLineDetection::Make(scan.get());
        ASSERT_TRUE(detection);
        for (const auto& margin : head.Truth().margins) {
            SCOPED_TRACE(margin.fdi);
            phantom::Line truth = margin.line;
            for (auto& p : truth) place->TransformPoint(p.data(), p.data());
            std::vector<vec3f> clicks;
            // The indices jump back and forth along the edge, so the trace has to find the order
            // around the tooth itself. Each click is moved by 0.3 mm and then put back on the
            // surface.
            for (const int at : {20, 200, 110, 290})  // as it comes
                clicks.push_back(
                    scan->polygon_tree()->closest(vec3f(truth[at].data()) + vec3f(0.2f, 0.1f, 0.2f)).point);
            const auto line = detection->Trace(clicks);
            ASSERT_TRUE(line) << line.error().text;
            EXPECT_LT(MarginError(*line, truth), 0.05f);

            const xMarginLine defined{margin.fdi, clicks, *line, {}, true};
            const auto tooth = ExtractMarginMesh(scan.get(), defined);
            ASSERT_TRUE(tooth) << tooth.error().text;
            const auto& teeth = head.Truth().teeth;
            const auto known =
                std::find_if(teeth.begin(), teeth.end(), [&](const auto& t) { return t.fdi == margin.fdi; });
            vec3d axis(known->axis.data());
            place->TransformVector(axis.data(), axis.data());
            // For unit vectors 0.97 allows about 14 degrees between the found direction and the
            // tooth's axis.
            EXPECT_GT(dot(FindInsertDirection(defined, tooth->get()), vec3f(axis)), 0.97f);
            EXPECT_GT((*tooth)->ComputeArea(), 60);
            EXPECT_LT((*tooth)->ComputeArea(), 200);

            // The stump stands on the inner side of the edge, in either jaw.
            const MarginSection section = CutAcrossMargin(scan.get(), defined, 30);
            // The line passes the section at its origin, so some piece has to run through it.
            // Starting at 1 makes the check fail if no piece comes near.
            float nearest = 1, stump = 0;
            for (const auto& [from, to] : section.pieces) {
                const float dx = to[0] - from[0], dy = to[1] - from[1];
                // The parameter of the point on the piece closest to the origin, held within its
                // ends. From (-1, 0) to (1, 0) it is 2 / 4 = 0.5, which gives a distance of 0.
                const float t = std::clamp(-(from[0] * dx + from[1] * dy) / (dx * dx + dy * dy), 0.f, 1.f);
                nearest = std::min(nearest, std::hypot(from[0] + t * dx, from[1] + t * dy));
                // Negative x is the inner side. The band leaves out the edge itself, and the
                // surface has to climb more than 1 there.
                if (from[0] < -0.3f && from[0] > -1.5f) stump = std::max(stump, from[1]);
            }
            EXPECT_LT(nearest, 0.01f);
            EXPECT_GT(section.pieces.size(), 20u);
            EXPECT_GT(stump, 1);
        }
    }
}

TEST(Margins, ThatRunBackTheirOwnWayAreToBeTracedAgain) {
    const phantom::Head head = MakePrepared({35});
    const xPolyDataPtr scan = ToMesh(head.Scan({.triangles = 60000}));
    xMarginLine line{35, {}, {}, {}, true};
    const phantom::Line truth = head.Truth().margins.front().line;
    // Half of the true line is laid on the scan, then the same points are added in reverse. The
    // result closes but encloses no area.
    for (std::size_t i = 0; i < truth.size() / 2; ++i)
        line.points.push_back(scan->polygon_tree()->closest(vec3f(truth[i].data())).point);
    // Neither the turning point nor the first one is repeated: points 0 1 2 3 are followed by 2 1.
    // The size is read before the line grows.
    for (std::size_t i = line.points.size() - 1; i-- > 1;) line.points.push_back(line.points[i]);
    const auto tooth = ExtractMarginMesh(scan.get(), line);
    ASSERT_FALSE(tooth);
    EXPECT_NE(tooth.error().text.find("Trace it again"), std::string::npos) << tooth.error().text;
}

TEST(Margins, HoldOnCoarseAndNoisyScansThroughFewClicksAndMany) {
    const phantom::Head head = MakePrepared({35, 37});
    for (const auto& [triangles, noise] :
         std::vector<std::pair<int, double>>{{100000, 0.03}, {60000, 0}, {60000, 0.03}}) {
        const xPolyDataPtr scan = ToMesh(head.Scan({.triangles = triangles, .noise = noise}));
        const auto detection = xMarginLineDetection::Make(scan.get());
        ASSERT_TRUE(detection);
        for (const auto& margin : head.Truth().margins) {
            for (const int count : {3, 6, 12}) {
                SCOPED_TRACE(testing::Message()
                             << triangles << ", noise " << noise << ", " << margin.fdi << ", " << count << " clicks");
                xMarginLine line{.tooth = margin.fdi};
                for (int i = 0; i < count; ++i) {
                    // The signs change with different periods, so clicks fall on varying sides of
                    // the edge instead of shifting the whole line one way.
                    const vec3f beside(i % 2 ? 0.25f : -0.25f, i % 3 ? 0.2f : -0.2f, 0.1f);
                    // Spreads the clicks evenly over 360 places from 15 on: three clicks take 15,
                    // 135 and 255, and twelve end at 345.
                    const vec3f onEdge(margin.line[15 + i * 360 / count].data());
                    line.seeds.push_back(scan->polygon_tree()->closest(onEdge + beside).point);
                }
                auto found = detection->Trace(line.seeds);
                ASSERT_TRUE(found) << found.error().text;
                line.points = std::move(*found);
                EXPECT_LT(MarginError(line.points, margin.line), noise > 0 ? 0.15f : 0.1f);
                EXPECT_EQ(detection->FindDoubt(line).text, "");
                // Lifts 20 neighbouring points by 0.6 mm. Point 20 lies in the middle of them and
                // has to be flagged, while point 60 is far enough away to stay clear, so the doubt
                // is local.
                for (std::size_t i = 10; i < 30; ++i) line.points[i].z += 0.6f;
                const MarginDoubt doubt = detection->FindDoubt(line);
                EXPECT_NE(doubt.text, "") << "beside the edge";
                EXPECT_TRUE(doubt.unclear[20]);
                EXPECT_FALSE(doubt.unclear[60]);
            }
        }
    }
}

TEST(Margins, StayOnAFaintEdgeThoughAClickFellOnTheGum) {
    // The edge lies at a distance of 4 mm and turns by 35 degrees; then come the groove and the round gum.
    const std::vector<std::array<float, 2>> faint{{0.3f, 5},      {2, 4.8f},      {2.6f, 4.3f},   {3.4f, 1},
                                                  {3.6f, 0.5f},   {4, 0},         {4.05f, -0.6f}, {4.2f, -0.75f},
                                                  {4.35f, -0.6f}, {4.45f, -0.3f}, {4.65f, -0.1f}, {4.95f, 0},
                                                  {5.3f, -0.05f}, {7, -1},        {8, -3}};
    for (const auto& [spacing, noise] : {std::pair{0.15f, 0.f}, {0.25f, 0.f}, {0.15f, 0.03f}, {0.25f, 0.03f}}) {
        const xPolyDataPtr scan = MakeRoundStump(faint, spacing, noise);
        const auto detection = xMarginLineDetection::Make(scan.get());
        ASSERT_TRUE(detection);
        for (const int count : {3, 6}) {
            SCOPED_TRACE(testing::Message() << spacing << " mm, noise " << noise << ", " << count << " clicks");
            xMarginLine line{.tooth = 35};
            for (int i = 0; i < count; ++i) {
                const float a = 6.2831853f * static_cast<float>(i) / static_cast<float>(count);
                // The second click lands on the gum beyond the groove, 0.6 mm outside the edge.
                // The others alternate 0.1 mm to either side of it.
                const float radius = i == 1 ? 4.6f : i % 2 ? 4.1f : 3.9f;
                line.seeds.push_back(
                    scan->polygon_tree()->closest(vec3f(radius * std::cos(a), radius * std::sin(a), 0)).point);
            }
            const auto found = detection->Trace(line.seeds);
            ASSERT_TRUE(found) << found.error().text;
            float worst = 0;
            // The true edge is a circle of radius 4 at height 0, so the error combines the offset
            // from that radius with the height.
            for (const vec3f& p : *found) worst = std::max(worst, std::hypot(std::hypot(p.x, p.y) - 4, p.z));
            EXPECT_LT(worst, noise > 0 ? 0.2f : 0.15f);
            line.points = *found;
            const auto unclear = detection->FindDoubt(line).unclear;
            std::swap(line.seeds[1], line.seeds[count / 2]);
            EXPECT_EQ(detection->FindDoubt(line).unclear, unclear) << "clicks come in any order";
            // On the gum all around: an edge, but not the sharpest one here.
            for (vec3f& p : line.points) p = {p.x * 4.65f / 4, p.y * 4.65f / 4, -0.1f};
            // Scaling by 4.65 / 4 brings a point from the edge to the profile's corner at 4.65 and
            // -0.1. The line is as smooth as before, so only its place can raise the doubt.
            EXPECT_NE(detection->FindDoubt(line).text, "");
        }
    }
}

TEST(Margins, AreMeantByClicksThatTheEyeSeesPastTheEdge) {
    // The edge lies at a distance of 4 mm and turns by 20 degrees; the gum beside it is as high.
    const std::vector<std::array<float, 2>> feather{{0.3f, 5},       {2, 4.8f},       {2.8f, 4.5f},    {3.1f, 4},
                                                    {4, 0},          {3.91f, -0.6f},  {3.98f, -0.74f}, {4.11f, -0.8f},
                                                    {4.21f, -0.77f}, {4.27f, -0.47f}, {4.4f, -0.19f},  {4.61f, -0.03f},
                                                    {4.86f, 0.03f},  {6.4f, -0.6f},   {7.4f, -2}};
    for (const float noise : {0.f, 0.01f}) {
        const xPolyDataPtr scan = MakeRoundStump(feather, 0.2f, noise);
        const auto detection = xMarginLineDetection::Make(scan.get());
        ASSERT_TRUE(detection);
        // All four places lie on the profile. The first two are on the stump's wall above the
        // edge: at 3.7 it has come down from 4 by two thirds, to 1.33. The other two lie past the
        // edge, in the groove and on the rise to the gum.
        for (const auto& [radius, height] : {std::pair{3.7f, 1.33f}, {3.85f, 0.67f}, {4.15f, -0.79f}, {4.35f, -0.3f}})
            for (const float a : {0.f, 1.f, 3.f}) {
                const vec3f click(radius * std::cos(a), radius * std::sin(a), height);
                const vec3f meant = detection->Snap(click, {0, 0, -1});
                EXPECT_LT(std::hypot(std::hypot(meant.x, meant.y) - 4, meant.z), 0.2f)
                    << radius << " mm from the axis, noise " << noise;
                // The check before accepts any point of the circle. This one also requires the
                // place at the click's own angle.
                EXPECT_LT(distance(meant, vec3f(4 * std::cos(a), 4 * std::sin(a), 0)), 0.5f) << "beside the click";
            }
    }
}

TEST(Margins, RefuseWhatIsNoMargin) {
    const phantom::Head head = MakePrepared({35});
    const xPolyDataPtr scan = ToMesh(head.Scan({.triangles = 60000, .loosePieces = 1}));
    const auto detection = xMarginLineDetection::Make(scan.get());
    ASSERT_TRUE(detection);
    const auto& truth = head.Truth().margins[0].line;
    const vec3f onEdge(truth[0].data());
    // The last point of the scan serves as the one on the loose piece, which relies on that piece
    // coming last among the points.
    const auto pieces = scan->Points();
    EXPECT_FALSE(detection->Trace({}));
    EXPECT_FALSE(detection->Trace(std::vector{onEdge + vec3f(0, 0, 20)})) << "off the scan";
    EXPECT_FALSE(detection->Trace(std::vector{onEdge, pieces.back()})) << "on a loose piece";
    EXPECT_FALSE(xMarginLineDetection::Make(MakePolyData().get()));
    EXPECT_FALSE(ExtractMarginMesh(scan.get(), {}));
    xMarginLine line{.tooth = 35};
    for (const auto& p : truth) line.points.emplace_back(p.data());
    // The true line has to work first, so that the refusal below can only come from the shift by 1
    // mm.
    EXPECT_TRUE(ExtractMarginMesh(scan.get(), line));
    for (vec3f& p : line.points) p.x -= 1;
    EXPECT_FALSE(ExtractMarginMesh(scan.get(), line)) << "the scan was moved";
}

}  // namespace
