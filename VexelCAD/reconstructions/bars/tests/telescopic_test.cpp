/*
 * Builds telescopic bars on an artificial jaw with two telescopic abutments, at x = 0 for tooth 36
 * and x = 16 for tooth 34. MakeJaw sets up the design, MarginAround draws a margin line around
 * chosen abutments, and Finish runs the acts of the margin line and shape steps. The tests then
 * measure the meshes that come out, change the bar's curves by hand, and check that its shape is
 * the same after it was written to XML and read again.
 */
#include <gtest/gtest.h>

#include <QDomDocument>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

using ml::vec3f;

namespace {

constexpr vec3f up{0, 0, 1};

/// Two abutments on level gum.
BarDesign MakeJaw() {
    BarDesign design;
    design.up = design.telescopic.axis = up;
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    constexpr int Wide = 60, Deep = 40;
    for (int y = 0; y < Deep; ++y)
        for (int x = 0; x < Wide; ++x) {
            // Vertices are numbered row by row, so the next in the row is i + 1 and the one behind
            // it i + Wide. The first cell gives the triangles 0, 1, 61 and 0, 61, 60.
            const long long i = points.size();
            points.emplace_back(x - 20.f, y - 20.f, 2.3f);
            // The last column and the last row have vertices but begin no cell.
            if (x + 1 == Wide || y + 1 == Deep) continue;
            triangles.push_back({i, i + 1, i + Wide + 1});
            triangles.push_back({i, i + Wide + 1, i + Wide});
        }
    // Only triangles with all three corners within 3 mm of an abutment's axis go, so those across
    // the rim stay. The vertices are kept, which leaves the other triangles' numbers valid.
    std::erase_if(triangles, [&](const ml::triangle_ids& t) {  // the abutments come out of it
        return std::ranges::all_of(t, [&](long long i) {
            return std::min(std::hypot(points[i].x, points[i].y), std::hypot(points[i].x - 16, points[i].y)) < 3;
        });
    });
    design.Set(Roles::Model, 0, MakeMesh(points, triangles));
    for (const auto& [tooth, x] : {std::pair{36, 0.f}, {34, 16.f}}) {
        design.teeth[tooth] = {};
        abutments::Plan plan;
        plan.seat = {{x, 0, 0}, up};
        plan.direction = up;
        abutments::Ring margin;
        // Twelve points 30 degrees apart on a circle of radius 3. They lie at z = 2, which is 0.3
        // mm below the gum, and the first isn't repeated at the end.
        for (int i = 0; i < 12; ++i) margin.emplace_back(x + 3 * std::cos(i * 0.5236f), 3 * std::sin(i * 0.5236f), 2.f);
        // The order matters: the profile needs the seat and margin, the post stands on the
        // profile's last ring and needs the kind of abutment, and the mesh is made from the whole
        // plan. A step that fails throws from value() and so ends the test.
        plan.profile = abutments::StartProfile(plan.seat, margin);
        plan.params.Kind = TAbutmentKind::Telescopic;
        plan.post = abutments::StartPost(plan.profile.controls.back(), up, plan.params).value();
        BarWorkflow::AddAbutment(design, tooth, plan, abutments::MakeAbutment(plan, nullptr).value(), {});
    }
    return design;
}

// The places are the x of the abutments that the line goes around: {0, 16} takes both into one
// bar, {0} just the first.
std::vector<vec3f> MarginAround(const BarDesign& design, std::initializer_list<float> places) {
    std::vector<bars::Support> supports;
    for (const float x : places) supports.push_back({{x, 0, 2.3f}, 4});
    return bars::StartMargin(supports, up, design.Mesh(Roles::Model)).value();
}

// Returns nothing so that ASSERT can be used in it. A failure only leaves this function, which is
// why callers wrap it in ASSERT_NO_FATAL_FAILURE. The margin line's acts must come before those of
// the shape.
void Finish(BarDesign& design) {
    for (const int step : {TelescopicBar::MarginLine, TelescopicBar::Shape})
        for (const auto& act : BarWorkflow::Table().steps.at(step).ways.front().acts) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << done.error().text;
        }
}

}  // namespace

TEST(TelescopicBar, LeavesTheScrewsTheirWay) {
    BarDesign design = MakeJaw();
    design.telescopic.margin = MarginAround(design, {0, 16});
    ASSERT_NO_FATAL_FAILURE(Finish(design));
    // A bar over several teeth is one mesh, kept under the first of them.
    xPolyData* const bar = design.Mesh(BarRoles::Merged, design.Restored().front());
    ASSERT_TRUE(bar);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bar));
    for (const vec3f& p : bar->Points()) {
        // Checked at every height, so a channel that is closed or too narrow anywhere along the
        // screw shows up. The implants' seats are at z = 0.
        for (const float x : {0.f, 16.f}) EXPECT_GT(std::hypot(p.x - x, p.y), 1.4f);
        EXPECT_GT(p.z, -0.01f) << "it reaches down to the implant";
    }
}

TEST(TelescopicBar, ExtendsTheWallsOfScrewsThroughASlopingTop) {
    // Gives the lowest point on the upper edge of the screw's tube at tooth 36. Each call starts
    // from a new jaw, so the two results differ only by ExtendTube.
    const auto lowest = [](bool extended) {
        BarDesign design = MakeJaw();
        design.telescopic.margin = MarginAround(design, {0, 16});
        design.telescopic.params.ExtendTube = extended;
        // The top falls 0.3 mm for each mm of x. It has to be found again after its normal has
        // changed.
        design.telescopic.topNormal = normalized(vec3f(0.3f, 0, 1));
        design.telescopic.top = bars::FindTop(design.telescopic);
        for (const auto& act : BarWorkflow::Table().steps.at(TelescopicBar::MarginLine).ways.front().acts)
            EXPECT_TRUE(act(design, Job::Silent()));
        const auto body = design.Mesh(BarRoles::Bar)->polygon_tree();
        const abutments::Plan& plan = design.abutments.at(36);
        // The middle of the tube's wall. Abutment 36 stands at the origin, so the circle needs no
        // offset.
        const double radius = plan.channel.SlotRadii + design.telescopic.params.TubeThickness / 2;
        double least = 30;
        for (int i = 0; i < 12; ++i) {
            const double angle = i * 0.5236;
            const auto hit =
                body->first_hit({ml::vec3d(radius * std::cos(angle), radius * std::sin(angle), 30), {0, 0, -1}}, 0, 30);
            // A ray that misses counts as height 0, so a gap in the wall makes the result fall and
            // can't go unnoticed.
            least = std::min(least, hit ? 30 - hit.t : 0);
        }
        return least;
    };
    EXPECT_GT(lowest(true), lowest(false) + 0.3) << "on the lower side, too";
}

TEST(TelescopicBar, IsOneForEachMarginLine) {
    BarDesign design = MakeJaw();
    design.telescopic.margin = MarginAround(design, {0});
    // Starts with the first bar's settings and gets its own line, diameter and axis, so a value
    // taken from the wrong bar would show.
    OneBar other = design.telescopic;
    other.margin = MarginAround(design, {16});
    other.params.Diameter = 0.6f;
    other.axis = normalized(vec3f(0, 0.2f, 1));
    design.telescopic.others = {other};
    ASSERT_NO_FATAL_FAILURE(Finish(design));
    const std::vector<BarDesign> bars = BarWorkflow::TakeBars(design);
    ASSERT_EQ(bars.size(), 2u);
    for (const BarDesign& bar : bars) {
        ASSERT_EQ(bar.Restored().size(), 1u);
        const int tooth = bar.Restored().front();
        xPolyData* const body = bar.Mesh(BarRoles::Merged, tooth);
        ASSERT_TRUE(body);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
        EXPECT_EQ(body->GetNumberOfRegions(), 1);
        // Tooth 36 is at x = 0 and tooth 34 at 16, so bars that were swapped or joined fail here.
        EXPECT_NEAR(body->GetPointsCenter()[0], tooth == 36 ? 0 : 16, 1);
    }

    // The whole shape goes through XML, including the second bar with settings of its own, and
    // must come back equal.
    QDomDocument file;
    QDomElement root = file.createElement("Root");
    design.telescopic.Write(file, root, "TelescopicBar");
    TelescopicShape read;
    read.Read(root.firstChildElement("TelescopicBar"));
    EXPECT_EQ(read, design.telescopic);
}

TEST(TelescopicBar, FollowsItsCurvesAndStillComesOff) {
    BarDesign design = MakeJaw();
    design.telescopic.margin = MarginAround(design, {0, 16});
    bars::TelescopicPlan plan = design.telescopic;
    const auto made = bars::MakeTelescopicBar(plan, nullptr);
    ASSERT_TRUE(made) << made.error().text;
    // The curves started from a plan describe the bar that is made without them, so the volume
    // mustn't change until one is moved.
    plan.curves = bars::StartCurves(plan).value();
    const auto same = bars::MakeTelescopicBar(plan, nullptr);
    ASSERT_TRUE(same) << same.error().text;
    EXPECT_NEAR((*same)->ComputeVolume(), (*made)->ComputeVolume(), 0.1);

    constexpr std::size_t Shoulder = 1, WallTop = 2, Top = 3;
    // Raising the whole upper curve by 1 mm should raise the bar's highest point by as much, which
    // is checked below.
    for (vec3f& p : plan.curves[Top]) p += up;
    vec3f& pulled = plan.curves[WallTop][2];
    // The level direction from the wall's top towards the lowest curve, which is outwards. It is
    // found before the point moves, since it would change with it.
    const vec3f out = normalized(plan.curves[0][2] - pulled), side(out.x, out.y, 0);
    pulled += normalized(side) * 2.f;
    // Pulling the wall's top out by 2 mm could leave it hanging over the shoulder. This call puts
    // the curves right again, and the shoulder's point must then lie further out than the pulled
    // one.
    bars::KeepTaper(plan, plan.curves, WallTop);
    EXPECT_GT(dot(plan.curves[Shoulder][2] - pulled, side), 0) << "the denture couldn't come off";
    const auto moved = bars::MakeTelescopicBar(plan, nullptr);
    ASSERT_TRUE(moved) << moved.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(moved->get()));
    EXPECT_NEAR((*moved)->GetBounds()[5], (*made)->GetBounds()[5] + 1, 0.05);
    // This is a squared distance: 0.5 allows about 0.7 mm.
    EXPECT_LT((*moved)->polygon_tree()->closest(pulled).distance2, 0.5f);

    design.telescopic.curves = plan.curves;
    QDomDocument file;
    QDomElement root = file.createElement("Root");
    design.telescopic.Write(file, root, "TelescopicBar");
    TelescopicShape read;
    read.Read(root.firstChildElement("TelescopicBar"));
    EXPECT_EQ(read.curves, plan.curves);

    // Another line, and one that was moved a little.
    std::vector<vec3f> line = plan.margin;
    for (vec3f& p : line) p.z += 0.5f;
    // The line is only 0.5 mm higher, so it has to be taken for the same bar, and its curves move
    // along instead of being started anew.
    design.telescopic.SetMargins({line});
    ASSERT_EQ(design.telescopic.Count(), 1u);
    const vec3f kept = design.telescopic.curves.at(WallTop).at(2);
    EXPECT_LT(distance(kept, pulled + vec3f(0, 0, 0.5f)), 0.05f) << "what the user has shaped goes with it";
    // A second line adds a bar without curves, while the first keeps its own unchanged.
    design.telescopic.SetMargins({line, MarginAround(design, {16})});
    ASSERT_EQ(design.telescopic.Count(), 2u);
    EXPECT_EQ(design.telescopic.curves.at(WallTop).at(2), kept);
    EXPECT_TRUE(design.telescopic.others.front().curves.empty());
}
