/*
 * Tests how meshes with defects are handled: missing triangles, walls that face the wrong way,
 * bodies that cross themselves, borders with a triangle too many. `Without` and `Turned` damage a
 * mesh, `Left` subtracts a tool and checks the result, and the volume is compared with that of the
 * undamaged body or with one worked out by hand. A cut through a larger hole must be refused and
 * leave the mesh alone. The last tests put defects and large numbers of bodies through `UniteAll`
 * and `SolidChain`.
 */
#include <gtest/gtest.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/tests/bodies.h"

namespace {

// Passes on all points, also those no triangle uses any more, so the remaining indices still fit.
// The mesh given isn't changed.
xPolyDataPtr Without(const xPolyDataPtr& mesh, const std::vector<std::size_t>& triangles) {
    std::vector<ml::triangle_ids> rest;
    for (std::size_t i = 0; i < mesh->Triangles().size(); ++i)
        if (std::ranges::find(triangles, i) == triangles.end()) rest.push_back(mesh->Triangles()[i]);
    return MakeMesh({mesh->Points().begin(), mesh->Points().end()}, rest);
}

// Swapping two corners reverses the side that a triangle faces. This changes the mesh it's given,
// from `from` up to but without `to`; the default `to` is cut down to the number of triangles.
xPolyDataPtr Turned(xPolyDataPtr mesh, std::size_t from = 0, std::size_t to = ~0ul) {
    const auto triangles = mesh->Triangles();
    for (std::size_t i = from; i < std::min(to, triangles.size()); ++i) std::swap(triangles[i][0], triangles[i][1]);
    mesh->PolysModified();
    return mesh;
}

/// The first minus the second.
double Left(xPolyData* body, xPolyData* tool) {
    const auto rest = MakePolyData();
    // `Combine` puts its result into its first argument. With a copy there, `body` can serve for
    // the next call, as the loops below need.
    rest->ShallowCopy(body);
    const Status done = xMeshLibrary::Combine(rest.get(), tool, BooleanDifference, Job::Silent());
    EXPECT_TRUE(done) << done.error().text;
    EXPECT_TRUE(IsClosed(rest.get()));
    return Volume(rest.get());
}

}  // namespace

TEST(OddBodies, AMissingTriangleChangesNothing) {
    const auto ball = MakeBall(12), tool = MakeBall(9, 6, {8, 1, 2});
    const double whole = Left(ball.get(), tool.get());
    // A hole of one triangle has a single flat filling, so each damaged ball must give the volume
    // of the whole one.
    for (std::size_t i = 0; i < ball->Triangles().size(); ++i) {
        SCOPED_TRACE(i);
        const auto damaged = Without(ball, {i});
        ASSERT_NEAR(Left(damaged.get(), tool.get()), whole, 1e-3);
    }
    const auto block = Placed(MakeCube(), {-5, -5, 0}, 20);
    for (std::size_t i = 0; i < 12; ++i) {
        SCOPED_TRACE(i);
        ASSERT_NEAR(Left(Without(block, {i}).get(), tool.get()), Left(block.get(), tool.get()), 1e-2);
    }
    for (std::size_t i = 0; i < tool->Triangles().size(); ++i) {
        SCOPED_TRACE(i);
        ASSERT_NEAR(Left(ball.get(), Without(tool, {i}).get()), whole, 1e-3);
    }
}

TEST(OddBodies, WhatFacesInwardsIsTurned) {
    const auto cube = [](float size, const vec3f& by) { return Placed(MakeCube(), by, size); };
    const auto body = cube(10, {}), tool = cube(4, {3, 3, 8});
    const auto hollow = Joined(cube(10, {}), Turned(cube(6, {2, 2, 2})));
    const auto pair = Joined(cube(10, {}), Turned(cube(2, {20, 0, 0})));
    // The tool goes 2 deep into the body on a base of 4 * 4, which takes away 32.
    EXPECT_NEAR(Left(body.get(), Turned(cube(4, {3, 3, 8})).get()), 1000 - 32, 1e-3);
    EXPECT_NEAR(Left(Turned(cube(10, {})).get(), tool.get()), 1000 - 32, 1e-3);
    EXPECT_NEAR(Left(Turned(cube(10, {}), 2, 5).get(), tool.get()), 1000 - 32, 1e-3);
    // An inward cube inside another is a cavity of 6 * 6 * 6 = 216. Its ceiling is at z = 8, just
    // where the tool ends, so the tool still removes its full 32.
    EXPECT_NEAR(Left(hollow.get(), tool.get()), 1000 - 216 - 32, 1e-3);
    // Turned as a whole, the outer walls face inwards and the cavity's outwards, yet the volume
    // must be the same.
    EXPECT_NEAR(Left(Turned(Joined(cube(10, {}), Turned(cube(6, {2, 2, 2})))).get(), tool.get()), 1000 - 216 - 32,
                1e-3);
    // This small cube faces inwards too, but lies outside the large one. It can't be a cavity and
    // counts as a body of 2 * 2 * 2 = 8.
    EXPECT_NEAR(Left(pair.get(), tool.get()), 1000 + 8 - 32, 1e-3);
}

/// Two bodies in one mesh that cross far from the cut are one afterwards, with their colours.
TEST(OddBodies, WhatCrossesItselfBecomesWhatItEncloses) {
    const auto body = Joined(Placed(MakeCube(), {}, 10), Placed(MakeCube(), {8, 2, 2}, 6));
    vtkNew<vtkFloatArray> values;
    values->SetName("Values");
    for (const vec3f& p : body->Points()) values->InsertNextValue(p.x);
    body->GetPointData()->AddArray(values);
    ASSERT_TRUE(
        xMeshLibrary::Combine(body.get(), Placed(MakeCube(), {-1, 4, 4}, 2).get(), BooleanDifference, Job::Silent()));
    EXPECT_TRUE(IsClosed(body.get()));
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(body.get()));
    // The cubes overlap from x = 8 to 10 in 2 * 6 * 6 = 72, and the tool reaches in by 1 * 2 * 2 =
    // 4.
    EXPECT_NEAR(Volume(body.get()), 1000 + 216 - 72 - 4, 1e-3);
    // The values were set to x, so points made where the two cubes cross must carry the x of their
    // place.
    auto* const carried = body->GetPointData()->GetArray("Values");
    ASSERT_TRUE(carried);
    for (int i = 0; i < body->GetNumberOfPoints(); ++i) {
        if (body->Points()[i].x == 1) continue;  // the tool's own
        EXPECT_NEAR(carried->GetComponent(i, 0), body->Points()[i].x, 1e-4);
    }
}

TEST(OddBodies, ACutThroughALargerHoleIsRefused) {
    const auto ball = MakeBall(20);
    std::vector<std::size_t> hole;
    for (std::size_t i = 0; i < ball->Triangles().size(); ++i)
        if (ball->Points()[ball->Triangles()[i][0]].x > 8.5f) hole.push_back(i);
    const auto open = Without(ball, hole);
    const auto before = open->GetNumberOfPolys();
    // This tool is on the side of the hole. The refusal must leave the mesh as it was, and the
    // same mesh then takes a tool on the far side: a hole that the cut doesn't meet is no
    // obstacle.
    const Status through =
        xMeshLibrary::Combine(open.get(), MakeBall(9, 4, {8, 4, 0}).get(), BooleanDifference, Job::Silent());
    ASSERT_FALSE(through);
    EXPECT_NE(through.error().text.find("hole"), std::string::npos);
    EXPECT_EQ(open->GetNumberOfPolys(), before);
    const Status besides =
        xMeshLibrary::Combine(open.get(), MakeBall(9, 4, {-8, 4, 0}).get(), BooleanDifference, Job::Silent());
    EXPECT_TRUE(besides) << besides.error().text;
}

/// Scans and exports have triangles on one edge too many, or twice, and faces with points of their own.
TEST(OddBodies, AnOddBorderChangesNothing) {
    const auto tool = Placed(MakeCube(), {.5f, .5f, .5f});
    const auto with = [](const std::vector<vec3f>& triangle) {
        return Joined(MakeCube(), MakeMesh(triangle, {{0, 1, 2}}));
    };
    // First a triangle that sticks out from an edge of the cube, so that three meet there, then
    // one that lies on the bottom face.
    const xPolyDataPtr bodies[]{with({{0, 0, 0}, {1, 0, 0}, {.5f, -.3f, -.3f}}),
                                with({{0, 0, 0}, {0, 1, 0}, {1, 1, 0}}), MakeCrackedCube(3)};
    for (const xPolyDataPtr& body : bodies) {
        // Gives the body's index, which works because the loop binds by reference.
        SCOPED_TRACE(&body - bodies);
        // The cubes share .5 * .5 * .5 = .125, so the same volume is left whichever is the tool.
        EXPECT_NEAR(Left(body.get(), tool.get()), 1 - .125, 1e-4);
        EXPECT_NEAR(Left(tool.get(), body.get()), 1 - .125, 1e-4);
    }
}

TEST(OddBodies, OpenOnesThatCrossThemselvesAreRightOrRefused) {
    // Two balls through each other, one with a hole at its tip, which the cut doesn't meet.
    const auto make = [](bool isOpen, const vec3f& by) {
        const auto small = MakeBall(12, 6, {9, 0, 0});
        std::vector<std::size_t> hole;
        for (std::size_t i = 0; isOpen && i < small->Triangles().size(); ++i) {
            const auto [a, b, c] = small->Triangles()[i];
            const vec3f middle = (small->Points()[a] + small->Points()[b] + small->Points()[c]) / 3.f;
            if (distance(middle, vec3f(15, .5f, .5f)) < 1.6f) hole.push_back(i);
        }
        // Makes sure that the distance above still picks the 8 triangles at the tip.
        EXPECT_EQ(hole.size(), isOpen ? 8u : 0u);
        return Placed(Joined(MakeBall(12), Without(small, hole)), by);
    };
    for (const TBoolean operation : {BooleanUnion, BooleanIntersection, BooleanDifference}) {
        double volumes[2]{};
        for (const bool isOpen : {false, true}) {
            const auto body = make(isOpen, {});
            const Status done =
                xMeshLibrary::Combine(body.get(), make(isOpen, {.1f, .2f, .1f}).get(), operation, Job::Silent());
            EXPECT_TRUE(done || isOpen);
            // The closed pair comes first, since its volume stands in for that of a refused open
            // pair, which then passes the comparison below. An open pair that is accepted must
            // come close to it.
            volumes[isOpen] = done ? Volume(body.get()) : volumes[0];
        }
        EXPECT_NEAR(volumes[1], volumes[0], 10) << operation;
    }
}

TEST(OddBodies, AThousandPiecesBecomeOne) {
    std::vector<xPolyDataPtr> bodies;
    std::vector<xPolyData*> all;
    for (int i = 0; i < 1000; ++i) {
        // Index 237 gives 7, 3, 2. `bodies` owns the meshes, and the plain pointers in `all` stay
        // good when it grows, as the meshes themselves don't move.
        const vec3f at(static_cast<float>(i % 10), static_cast<float>(i / 10 % 10), static_cast<float>(i / 100));
        all.push_back(bodies.emplace_back(Placed(MakeCube(), at * .75f)).get());
    }
    const auto whole = UniteAll(all, Job::Silent());
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_TRUE(IsClosed(whole->get()));
    // Cubes of side 1 at steps of .75 overlap by .25 and fill a cube of side 9 * .75 + 1 = 7.75
    // without gaps.
    EXPECT_NEAR(Volume(whole->get()), std::pow(9 * .75 + 1, 3), 1e-3);

    // Cancels itself at the first report of progress, so the stop comes while the work is under
    // way.
    Job job([&](double) { job.Cancel(); });
    const auto stopped = UniteAll(all, job);
    ASSERT_FALSE(stopped);
    EXPECT_EQ(stopped.error().kind, Failure::Kind::Cancelled);
}

/// A dome whose rim has no width stands on a block.
TEST(OddBodies, WhatTouchesItselfAlongALineStaysWhole) {
    // Points 0 and 1 are the dome's outer and inner tip. The loop adds the block's bottom as 2 to
    // 5, its top as 6 to 9 and the rim as 10 to 13.
    std::vector<vec3f> points{{10, 10, 1}, {10, 10, .8f}};
    for (const auto& [low, high, height] : {std::tuple(0.f, 20.f, -20.f), {0.f, 20.f, 0.f}, {9.f, 11.f, 0.f}})
        for (const auto& [x, y] : {std::pair(low, low), {high, low}, {high, high}, {low, high}})
            points.emplace_back(x, y, height);
    std::vector<ml::triangle_ids> triangles{{2, 4, 3}, {2, 5, 4}, {10, 11, 12}, {10, 12, 13}};
    for (long long i = 0; i < 4; ++i) {
        const long long next = (i + 1) % 4, rim = 10 + i, beside = 10 + next;
        // Ring 2 gives the walls of the block and ring 6 its top around the rim. Below, both sides
        // of the dome use the same rim points, the inner one in reverse, so four triangles meet at
        // each rim edge.
        for (const long long ring : {2, 6}) {
            triangles.push_back({ring + i, ring + next, ring + 4 + next});
            triangles.push_back({ring + i, ring + 4 + next, ring + 4 + i});
        }
        triangles.push_back({rim, beside, 0});
        triangles.push_back({beside, rim, 1});
    }
    const auto body = MakeMesh(points, triangles);
    EXPECT_EQ(body->GetNumberOfRegions(), 1);
    const auto whole = SolidChain(body.get(), 1, Job::Silent()).DropSmall("", 0.01).Take();
    ASSERT_TRUE(whole) << whole.error().text;
    // The dome holds 4 * (1 - .8) / 3, about .27, so its loss would show at this tolerance.
    EXPECT_NEAR(Volume(whole->get()), Volume(body.get()), 1e-3);
}

/// The diagonal of a cube's upper face runs through two points beside it, one of them too low.
TEST(OddBodies, SliversThatRoundingTurnedLeaveFacesFlat) {
    // Seen from above, points 8 and 9 lie beyond the diagonal from 4 to 6, on the side of point 7.
    // The slivers 4, 8, 9 and 4, 9, 6 therefore run clockwise, against the rest of the face, and
    // overlap 4, 6, 7.
    constexpr float Side = 20, Off = 1e-3f;
    const xPolyDataPtr cube = MakeMesh({{0, 0, 0},
                                        {Side, 0, 0},
                                        {Side, Side, 0},
                                        {0, Side, 0},
                                        {0, 0, Side},
                                        {Side, 0, Side},
                                        {Side, Side, Side},
                                        {0, Side, Side},
                                        {7 - Off, 7 + Off, Side + Off},
                                        {14 - Off, 14 + Off, Side - Off}},
                                       {{0, 2, 1}, {0, 3, 2}, {0, 1, 5}, {0, 5, 4}, {1, 2, 6}, {1, 6, 5},
                                        {2, 3, 7}, {2, 7, 6}, {3, 0, 4}, {3, 4, 7}, {4, 6, 7}, {4, 5, 8},
                                        {8, 5, 9}, {9, 5, 6}, {4, 8, 9}, {4, 9, 6}});
    // These two make sure that the input is the case meant: closed, yet crossing itself.
    ASSERT_TRUE(IsClosed(cube.get()));
    ASSERT_TRUE(xMeshLibrary::IsSelfIntersecting(cube.get()));
    const auto whole = SolidChain(cube.get(), 1, Job::Silent()).Take();
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_NEAR((*whole)->ComputeVolume(), Side * Side * Side, 10);
}
