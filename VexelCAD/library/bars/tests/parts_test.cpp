/*
 * Builds slots, spacers, screw seats and telescopic bars, and checks that their meshes are closed
 * and agree with formulas for size, volume or taper. Most bodies stand in one leaning frame, and
 * their points are taken back into it before they are measured, so that a mix-up of world and own
 * axes shows. The telescopic tests first make a margin line, by hand or from a gum mesh, and then
 * build the bar from a plan holding it. Cases that must be refused are checked too.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/bars/Foothold.h"
#include "VexelCAD/library/bars/ScrewSeat.h"
#include "VexelCAD/library/bars/Slot.h"
#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/library/bars/TelescopicBar.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Pi = std::numbers::pi;

/// Anywhere, and leaning.
const ml::frame Place = ml::frame::upright({12, -7, 30}, normalized(vec3d(0.3, -0.2, 0.9)));

// Extent along the axes of Place, not of the world. The limits start inverted, so the first point
// sets both of them.
vec3d Size(xPolyData* mesh) {
    vec3d least(1e9, 1e9, 1e9), most = least * -1.;
    for (const vec3f& p : mesh->Points()) {
        const vec3d own = Place.In(p);
        for (int i = 0; i < 3; ++i) least[i] = std::min(least[i], own[i]), most[i] = std::max(most[i], own[i]);
    }
    return most - least;
}

// The volume may be off by 2 %, since flat facets enclose a little less than the round body of the
// formula. The size counts as the distance over all three axes together.
void ExpectBody(xPolyData* mesh, const vec3d& size, double volume) {
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(mesh));
    EXPECT_NEAR(mesh->ComputeVolume(), volume, 0.02 * volume);
    EXPECT_LT(distance(Size(mesh), size), 0.02) << Size(mesh).x << ' ' << Size(mesh).y << ' ' << Size(mesh).z;
}

}  // namespace

TEST(BarParts, AreClosedAndOfTheirSize) {
    // A frustum of a cone, and of a pyramid, without roundings.
    const double out = 5 / std::tan(60 * Pi / 180), wide = 4.5 + out;
    ExpectBody(bars::MakeSlot({.BaseRoundness = 0}, Place).get(), {2 * wide, 2 * wide, 5},
               Pi * 5 / 3 * (4.5 * 4.5 + wide * wide + 4.5 * wide));
    // At 90 degrees the walls are upright, which leaves a plain box.
    ExpectBody(bars::MakeSlot({.Angle = 90, .BaseRoundness = 0, .Cylinder = false}, Place).get(), {8.5, 4.5, 5},
               8.5 * 4.5 * 5);
    // A disc of radius 2.75 and height 0.3 under a cylinder of radius 2 and height 6.5, together
    // 6.8 high.
    ExpectBody(bars::MakeSpacer({.BottomIntRadii = 2, .TopRadii = 2, .TopRoundness = 0}, Place).get(), {5.5, 5.5, 6.8},
               Pi * (2.75 * 2.75 * 0.3 + 4 * 6.5));

    const auto seat = bars::MakeScrewSeat({}, Place);
    ASSERT_TRUE(seat);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(seat->get()));
    EXPECT_NEAR(Size(seat->get()).z, 5 + 0.2 + 2.5, 1e-3);
    for (const vec3f& p : (*seat)->Points()) {
        const vec3d own = Place.In(p);
        EXPECT_GE(std::hypot(own.x, own.y), 2.7 / 2 - 1e-3) << "the bore is coaxial and free";
    }
    EXPECT_FALSE(bars::MakeScrewSeat({.CollarDiameter = 3.4f}, Place));
}

TEST(Foothold, TellsWhereAPartWasMovedTo) {
    const xPolyDataPtr part = bars::MakeSpacer({}, ml::frame::upright({}, {0, 0, 1}));
    const bars::Foothold foothold = bars::TakeFoothold(part.get(), ml::frame::upright({}, {0, 0, 1}));
    // Moves the same mesh in place, so the foothold taken before has to be found again in points
    // that have since turned and shifted.
    for (vec3f& p : part->Points()) p = Place.Out(vec3d(p));
    const auto found = bars::FindPlace(part.get(), foothold);
    ASSERT_TRUE(found);
    EXPECT_LT(distance(found->origin, Place.origin), 1e-4);
    // The x axis counts as well, so the turn about the part's own axis must be found and not just
    // its direction.
    EXPECT_LT(distance(found->x, Place.x) + distance(found->z, Place.z), 1e-4);
    // Stretching is no rigid motion, so no frame can fit and the search has to fail.
    for (vec3f& p : part->Points()) p *= 1.1f;
    EXPECT_FALSE(bars::FindPlace(part.get(), foothold));
}

TEST(TelescopicBar, GoesAroundAStandingTooth) {
    // Level gum with the tooth behind the last implant.
    constexpr int Wide = 90, Deep = 50;
    constexpr float Tooth = 23, Radius = 4, High = 8;
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int y = 0; y < Deep; ++y)
        for (int x = 0; x < Wide; ++x) {
            // Taken before the point is added, so it is the point's own index; its neighbour in
            // the next row is at i + Wide.
            const long long i = std::ssize(points);
            vec3f& p = points.emplace_back(x * 0.5f - 12, (y - Deep / 2) * 0.5f, 0.f);
            // A plateau from x = 19 to 27, whose sides rise within one cell of the grid.
            if (std::hypot(p.x - Tooth, p.y) < Radius) p.z = High;
            // The last column and row have no cell beyond them, but their points are still needed.
            if (x + 1 == Wide || y + 1 == Deep) continue;
            triangles.push_back({i, i + 1, i + Wide + 1});
            triangles.push_back({i, i + Wide + 1, i + Wide});
        }
    const xPolyDataPtr gum = MakeMesh(points, triangles);
    const auto margin = bars::StartMargin({{{0, 0, 0}, 4.3f}, {{16, 0, 0}, 4.3f}}, {0, 0, 1}, gum.get());
    ASSERT_TRUE(margin) << margin.error().text;
    float first = 0, last = 0;
    for (const vec3f& p : *margin) {
        EXPECT_LT(p.z, 0.01f) << "it climbs";
        first = std::min(first, p.x), last = std::max(last, p.x);
    }
    EXPECT_NEAR(first, -4.3, 0.05) << "there it has its whole width";
    // Unhindered, the line would reach 16 + 4.3 = 20.3, which is inside the tooth. It should end
    // between 18 and 19 instead.
    EXPECT_NEAR(last, Tooth - Radius - 0.5, 0.5);
    bars::TelescopicPlan plan{.margin = *margin, .axis = {0, 0, 1}, .top = {}, .topNormal = {}, .params = {}};
    const auto bar = bars::MakeTelescopicBar(plan, nullptr);
    ASSERT_TRUE(bar) << bar.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bar->get()));
}

TEST(TelescopicBar, HasItsTaperAllAround) {
    // A bent band, 6 mm wide, on gum that goes up and down.
    bars::TelescopicPlan plan{
        .margin = {}, .axis = vec3f(Place.z), .top = {}, .topNormal = {}, .params = {.Height = 5}};
    const auto gum = [](double angle) { return 0.4 * std::cos(3 * angle); };
    // Out along the radius of 23 and back along 17, so that the line closes without crossing
    // itself.
    for (const bool back : {false, true})
        for (int i = 0; i <= 60; ++i) {
            const double angle = Pi * (back ? 60 - i : i) / 60, radius = back ? 17 : 23;
            plan.margin.push_back(Place.Out({radius * std::cos(angle), radius * std::sin(angle), gum(angle)}));
        }
    const auto bar = bars::MakeTelescopicBar(plan, nullptr);
    ASSERT_TRUE(bar) << bar.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bar->get()));
    // The plan is changed when a bar is too narrow for its rounding; 6 mm must be wide enough to
    // leave it alone.
    EXPECT_FLOAT_EQ(plan.params.Diameter, 0.8f);
    double top = 0;
    std::vector<double> low, high;  // where the outer wall is near its foot and its top
    for (const vec3f& p : (*bar)->Points()) {
        const vec3d own = Place.In(p);
        top = std::max(top, own.z);
    }
    // The gum's highest place, 0.4, plus the height of 5.
    EXPECT_NEAR(top, 5.4, 0.02);
    const auto tree = (*bar)->polygon_tree();
    // The angle of 3 degrees covers both sides, so each wall leans by half of it.
    const double taper = std::tan(1.5 * Pi / 180);
    // From 30 to 150 degrees, clear of the band's two ends.
    for (int i = 10; i <= 50; i += 5) {
        const double angle = Pi * i / 60;
        const vec3d in(-std::cos(angle), -std::sin(angle), 0);
        // Shoots a ray inwards from 30 mm off the middle, outside the wall at 23. Its direction is
        // the difference of two placed points and has unit length, so t is in mm.
        const auto wall = [&](double height) {
            const vec3d from = in * -30. + vec3d(0, 0, height);
            const vec3d start(Place.Out(from)), way = vec3d(Place.Out(from + in)) - start;
            return tree->first_hit({start, way}, 0, 40).t;
        };
        EXPECT_NEAR((wall(4.6) - wall(2)) / 2.6, taper, 0.006) << "at " << i;
    }
    plan.topNormal = normalized(vec3f(Place.z + Place.x * 0.2));
    // Needs the normal set first, as the height of this place depends on the tilt.
    plan.top = bars::FindTop(plan);
    const auto tilted = bars::MakeTelescopicBar(plan, nullptr);
    ASSERT_TRUE(tilted) << tilted.error().text;
    float above = -99;
    // Signed distance from the top plane: a largest value of 0 means that the bar reaches the
    // plane and nowhere passes it.
    for (const vec3f& p : (*tilted)->Points()) above = std::max(above, dot(p - plan.top, plan.topNormal));
    EXPECT_NEAR(above, 0, 0.01);
    // Puts the end back across the axis, so that the tilt has no part in the refusal.
    plan.topNormal = {};
    plan.params.Height = 1;
    EXPECT_FALSE(bars::MakeTelescopicBar(plan, nullptr)) << "no room for a wall";
}
