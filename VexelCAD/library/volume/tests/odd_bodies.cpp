/*
 * Puts every listed operation to work on a sound block and on blocks with typical flaws, and
 * compares the results with volumes known from arithmetic. Operations() gives each operation with
 * the volume it should leave, and the cases give the bodies. Each pairing must end in a closed
 * body, free of crossings unless the operation is known to keep those the body brought along.
 */
#include <gtest/gtest.h>

#include <functional>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/tests/bodies.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

/// A block of 10 mm as files bring it, through everything that is done to bodies.
namespace {

constexpr float Side = 10;

xPolyDataPtr Block() {
    return Placed(MakeCube(), {}, Side);
}

xPolyDataPtr WithTriangle(const std::vector<vec3f>& corners) {
    return Joined(Block(), MakeMesh(corners, {{0, 1, 2}}));
}

xPolyDataPtr WithoutTriangle() {
    const xPolyDataPtr block = Block();
    // Without its first triangle the block has an opening with three sides.
    std::vector<ml::triangle_ids> rest(block->Triangles().begin() + 1, block->Triangles().end());
    return MakeMesh({block->Points().begin(), block->Points().end()}, rest);
}

/// Two halves that reach into each other.
xPolyDataPtr Crossing() {
    const auto half = [](float from, float to) {
        xPolyDataPtr box = Block();
        // The corners have x at 0 or at 10, so each goes to one of the two ends.
        for (vec3f& p : box->Points()) p.x = p.x > 0 ? to : from;
        return box;
    };
    // The halves share the part from 4 to 6, which is 2 * 10 * 10 = 200.
    return Joined(half(0, 6), half(4, Side));
}

struct Operation {
    const char* name;
    std::function<Status(xPolyData*)> run;
    double volume, tolerance;
    bool leavesCrossings = false;  ///< of the body itself
};

std::vector<Operation> Operations() {
    const auto combine = [](TBoolean how) {
        // The second block begins at (5, 5, 5), so the two have 5 * 5 * 5 = 125 in common.
        return [how](xPolyData* body) {
            return xMeshLibrary::Combine(body, Placed(MakeCube(), {5, 5, 5}, Side).get(), how, Job::Silent());
        };
    };
    const auto offset = [](float distance) {
        return [distance](xPolyData* body) -> Status {
            return xVolumeLibrary::MeshVolumeOffset(body, distance, true, 0, false, 80, true).map([](auto) {});
        };
    };
    const auto fill = [](xPolyData* body) { return xMeshLibrary::FillAllHoles(body); };
    // Holds a copy of the earlier step, because it runs after Operations() has returned. A step
    // that fails ends the chain with its error.
    const auto remesh = [fill](xPolyData* body) -> Status {
        return fill(body).and_then([&] { return xMeshLibrary::IsotropicRemesher(body, 1, false, body); });
    };
    const auto decimate = [remesh](xPolyData* body) -> Status {
        return remesh(body).and_then(
            [&]() -> Status { return xMeshLibrary::Decimate(body, body, 0.9f, 1, false).map([](auto) {}); });
    };
    // Growing by 1 rounds the outside: 12 edges of length 10 each add a quarter of a cylinder,
    // together 30 pi, and 8 corners each add an eighth of a ball, together 4 pi / 3. The six faces
    // add 600.
    constexpr double Whole = Side * Side * Side, Rounded = 30 * M_PI + 4 * M_PI / 3;
    // Shrinking by 1 on all sides leaves 8 * 8 * 8 = 512.
    return {{"fill", fill, Whole, 0.1, true},
            {"unite", combine(BooleanUnion), 2 * Whole - 125, 0.1},
            {"subtract", combine(BooleanDifference), Whole - 125, 0.1},
            {"intersect", combine(BooleanIntersection), 125, 0.1},
            {"grow", offset(1), Whole + 600 + Rounded, 2},
            {"shrink", offset(-1), 512, 2},
            {"remesh", remesh, Whole, 1, true},
            {"decimate", decimate, Whole, 1, true}};
}

}  // namespace

TEST(OddBodies, KeepTheirShapeThroughEverything) {
    struct Case {
        const char* name;
        std::function<xPolyDataPtr()> make;
        double twice = 0;  ///< what its parts have in common
    };
    const Case cases[]{{"sound", Block},
                       {"cracked", [] { return Placed(MakeCrackedCube(7), {}, Side); }},
                       {"a loose triangle",
                        [] {
                            // One side lies on an edge of the block, the other two hang free
                            // outside.
                            return WithTriangle({{0, 0, 0}, {Side, 0, 0}, {5, -3, -3}});
                        }},
                       {"a doubled triangle",
                        [] {
                            // Lies in the face at z = 0, which the block already covers.
                            return WithTriangle({{0, 0, 0}, {0, Side, 0}, {Side, Side, 0}});
                        }},
                       {"a missing triangle", WithoutTriangle},
                       {"crossing itself", Crossing, 200}};
    for (const auto& [name, make, twice] : cases)
        for (const Operation& operation : Operations()) {
            SCOPED_TRACE(std::string(operation.name) + ": " + name);
            // Made anew for each operation, since they change the body in place.
            const xPolyDataPtr body = make();
            const Status done = operation.run(body.get());
            ASSERT_TRUE(done) << done.error().text;
            EXPECT_TRUE(IsClosed(body.get()));
            // Filling, remeshing and decimating keep both halves, so the common 200 counts twice
            // and 1200 is expected. Booleans and offsets have to make one body of them.
            const bool crosses = twice > 0 && operation.leavesCrossings;
            EXPECT_NEAR(Volume(body.get()), operation.volume + (crosses ? twice : 0), operation.tolerance);
            EXPECT_TRUE(crosses || ml::csg::find_crossings(body->Points(), body->Triangles()).empty());
        }
}
