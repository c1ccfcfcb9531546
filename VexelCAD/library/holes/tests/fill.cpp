/*
 * Checks that filling holes gives closed, manifold meshes without new crossings, and that it
 * refuses where no proper filling exists. The tests open a mesh by leaving out triangles or build
 * one from points, fill it in place and then count rims or compare volumes and bounds.
 * ExpectClosed serves meshes that should end without crossings. As a fill changes its mesh, tests
 * that need the same start twice work on copies. A refused or cancelled fill has to leave the
 * triangles as they were.
 */
#include <gtest/gtest.h>
#include <vtkPoints.h>

#include <chrono>
#include <functional>
#include <random>
#include <thread>

#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/holes/xOpenMesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "VexelCAD/library/volume/tests/arch.h"

namespace {

using namespace xMeshLibrary;

// Gives a mesh of its own, so that filling it leaves the source open for the next run.
xPolyDataPtr Copy(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    CopyMesh(mesh, copy.get(), false, false);
    return copy;
}

/// Takes out the triangles that the test names by their middle.
template <class Goes>
xPolyDataPtr Open(xPolyData* mesh, Goes&& goes) {
    // The test is asked once for each triangle, in order, so it may count its calls. Points are
    // handed on whole, even those that no triangle uses any more.
    std::vector<ml::triangle_ids> kept;
    for (const auto& t : mesh->Triangles())
        if (!goes((mesh->Points()[t[0]] + mesh->Points()[t[1]] + mesh->Points()[t[2]]) / 3.f)) kept.push_back(t);
    return MakeMesh({mesh->Points().begin(), mesh->Points().end()}, kept);
}

// The three are checked apart, since a mesh without a border can still pass through itself or have
// more than two triangles on an edge.
void ExpectClosed(xPolyData* mesh) {
    EXPECT_TRUE(IsMeshClosed(mesh));
    EXPECT_TRUE(IsMeshManifold(mesh));
    EXPECT_TRUE(ml::csg::find_crossings(mesh->Points(), mesh->Triangles()).empty());
}

}  // namespace

TEST(FillAllHoles, ClosesAScan) {
    const xPolyDataPtr scan = MakeArch({.triangles = 60000, .holes = 12, .noise = 0.01});
    // The noise may make the scan cross itself already, so the fill is measured by whether this
    // count stays the same.
    const long before = static_cast<long>(ml::csg::find_crossings(scan->Points(), scan->Triangles()).size());
    for (const bool fairing : {false, true}) {
        const xPolyDataPtr mesh = Copy(scan.get());
        ASSERT_TRUE(FillAllHoles(mesh.get(), {.taut = fairing}));
        EXPECT_TRUE(IsMeshClosed(mesh.get()));
        EXPECT_TRUE(IsMeshManifold(mesh.get()));
        EXPECT_EQ(ml::csg::find_crossings(mesh->Points(), mesh->Triangles()).size(), before);
        EXPECT_GT(mesh->ComputeVolume(), 0);
    }
    const xPolyDataPtr mesh = Copy(scan.get());
    ASSERT_TRUE(FillAllHoles(mesh.get(), {.keepLongest = true}));
    std::vector<xPolyDataPtr> rims;
    BoundaryEdges(mesh.get(), rims);
    EXPECT_EQ(rims.size(), 1u);
}

TEST(FillAllHoles, FollowsTheSurface) {
    const xPolyDataPtr ball = MakeBall(60);
    const double whole = ball->ComputeVolume();
    const xPolyDataPtr open = Open(ball.get(), [](const vec3f& p) { return p.x > 8; });
    const xPolyDataPtr curved = Copy(open.get()), taut = Copy(open.get());
    ASSERT_TRUE(FillAllHoles(curved.get()));
    ASSERT_TRUE(FillAllHoles(taut.get(), {.taut = true}));
    ExpectClosed(curved.get());
    ExpectClosed(taut.get());
    EXPECT_NEAR(curved->ComputeVolume(), whole, 0.01 * whole);
    // A cap of height 2 on a ball of radius 10 holds pi * 4 * 28 / 3, about 117. One per cent of
    // the ball is about 42, so a flat filling cannot pass for a curved one.
    EXPECT_NEAR(taut->ComputeVolume(), whole - M_PI * 4 * (30 - 2) / 3, 0.01 * whole);  // without the cap
}

TEST(FillHoles, OnlyWhereMarked) {
    const xPolyDataPtr ball = MakeBall(60);
    // Opens two holes, one at each end of x; the marks lie round the one at positive x.
    const xPolyDataPtr open = Open(ball.get(), [](const vec3f& p) { return std::abs(p.x) > 9; });
    vtkNew<vtkPoints> marks;
    for (const vec3f& p : open->Points())
        if (p.x > 7) marks->InsertNextPoint(p.x, p.y, p.z);
    ASSERT_TRUE(FillHoles(open.get(), marks, 0, false));
    std::vector<xPolyDataPtr> rims;
    BoundaryEdges(open.get(), rims);
    ASSERT_EQ(rims.size(), 1u);
    EXPECT_LT(rims[0]->Points()[0].x, 0);
    const xPolyDataPtr patches = MakePolyData();
    ASSERT_TRUE(FillAllHolesPatches(open.get(), 0, false, patches.get()));
    // The patches go into a mesh of their own, and the surface itself has to stay open.
    EXPECT_TRUE(HasBoundaryEdges(open.get()));
    // A flat patch would end near x = -9, so reaching -10 shows that it follows the ball.
    EXPECT_NEAR(patches->GetBounds()[0], -10, 0.3);
    EXPECT_LT(patches->GetBounds()[1], -8);
}

TEST(OpenMesh, FillsPickedHoles) {
    const xPolyDataPtr ball = MakeBall(40);
    const xPolyDataPtr open = Open(ball.get(), [](const vec3f& p) { return p.x > 9 || p.y > 8 || p.z < -9.5f; });
    xOpenMesh mesh(open.get());
    mesh.InitializeFillHoles();
    mesh.InitializeXFillHoles();
    ASSERT_EQ(mesh.GetHoleCount(), 3);
    const float middle[3] = {0, 8, 0};
    const auto rims = [&] {
        const xPolyDataPtr now = MakePolyData();
        std::vector<xPolyDataPtr> loops;
        mesh.GetPolyData(now.get());
        BoundaryEdges(now.get(), loops);
        return loops.size();
    };
    ASSERT_TRUE(mesh.FillHole(middle, 0.5f));
    ASSERT_TRUE(mesh.FillHole(middle, 0.5f));  // it is filled already
    EXPECT_EQ(rims(), 2u);
    // With three holes there is none of this number, which has to give false.
    EXPECT_FALSE(mesh.FillHole(7));

    const xOpenMesh::HoleInfo hole = mesh.GetHoleInfo(0);
    const int count = static_cast<int>(hole.edgeCount);
    std::vector<std::array<int, 3>> triangles;
    ASSERT_TRUE(mesh.XFillHole(count, 1, hole.centroid.data(), 0.001f, false, &triangles));
    // A rim of n edges filled without new points takes n - 2 triangles.
    EXPECT_EQ(static_cast<int>(triangles.size()), count - 2);
    ASSERT_TRUE(mesh.FillAllHoles(false));
    EXPECT_EQ(rims(), 0u);
}

TEST(FillAllHoles, OddRims) {
    const xPolyDataPtr ball = MakeBall(24);
    const auto far = [](const vec3f& p, float x, float y, float z) { return distance(p, vec3f(x, y, z)); };
    const std::vector<std::pair<const char*, xPolyDataPtr>> cases = [&] {
        std::vector<std::pair<const char*, xPolyDataPtr>> c;
        // The count lives in the lambda, so the 500th triangle asked about is the one taken out.
        c.emplace_back("one triangle", Open(ball.get(), [n = 0](const vec3f&) mutable { return ++n == 500; }));
        c.emplace_back("a belt: two halves", Open(ball.get(), [](const vec3f& p) { return std::abs(p.z) < 1; }));
        c.emplace_back("half gone", Open(ball.get(), [](const vec3f& p) { return p.z > 0; }));
        // Distances of 3 to 5 from (10, 0, 0) go, so a small disc stays behind within the gap.
        c.emplace_back("a ring around an island",
                       Open(ball.get(), [&](const vec3f& p) { return std::abs(far(p, 10, 0, 0) - 4) < 1; }));
        c.emplace_back("checkered: holes that touch in points", Open(ball.get(), [](const vec3f& p) {
                           // The cells are 7.5 degrees wide and 1 high, and those with an even sum
                           // go, so holes meet at corners. Comparing with 0 also works for
                           // negative odd sums, where % gives -1.
                           return p.z > -3 && p.z < 3 &&
                                  (int(std::floor(std::atan2(p.y, p.x) * 24 / M_PI)) + int(std::floor(p.z))) % 2 == 0;
                       }));
        c.emplace_back("a fin at the rim, and one elsewhere", [&] {
            const auto open = Open(ball.get(), [](const vec3f& p) { return p.z > 8; });
            std::vector<vec3f> points(open->Points().begin(), open->Points().end());
            std::vector<ml::triangle_ids> triangles(open->Triangles().begin(), open->Triangles().end());
            for (const std::size_t at : {std::size_t{0}, triangles.size() / 2}) {
                // The corners are copied, as push_back may move the triangles.
                const auto [a, b, d] = triangles[at];
                // The edge a-b gets one more triangle than a manifold allows, with its tip a tenth
                // further out than the edge's middle. The size read here is the id of the point
                // added next.
                triangles.push_back({a, b, static_cast<long long>(points.size())});
                points.push_back((points[a] + points[b]) * .55f);
            }
            return MakeMesh(points, triangles);
        }());
        c.emplace_back("a long slit", Open(ball.get(), [](const vec3f& p) { return std::abs(p.y) < 0.7 && p.x > 0; }));
        return c;
    }();
    for (const auto& [name, mesh] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(FillAllHoles(mesh.get()));
        ExpectClosed(mesh.get());
    }
}

TEST(FillAllHoles, FlatBorders) {
    constexpr int Side = 20;
    const auto sheet = [](const std::function<float(int, int)>& height) {
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        for (int i = 0; i <= Side; ++i)
            for (int k = 0; k <= Side; ++k) {
                points.emplace_back(float(i), float(k), height(i, k));
                const long long a = i * (Side + 1) + k, b = a + Side + 1;
                // The last row and column have points but start no square.
                if (i == Side || k == Side) continue;
                triangles.push_back({a, b, b + 1});
                triangles.push_back({a, b + 1, a + 1});
            }
        return MakeMesh(points, triangles);
    };
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-0.03f, 0.03f);
    // More than five steps from the border the height is 5, which raises the 9 x 9 points with i
    // and k from 6 to 14.
    const auto block = [](int i, int k) { return std::min({i, k, Side - i, Side - k}) > 5 ? 5.f : 0.f; };
    struct Case {
        const char* name;
        xPolyDataPtr mesh;
        bool closes;
    };
    // A lid over a flat sheet would lie on the sheet itself, and a roughness of 0.03 hardly
    // changes that, so the first two have to be refused. The block gives a lid something to
    // enclose, and the last case adds an inner hole to the outer border.
    Case cases[] = {
        {"flat", sheet([](int, int) { return 0.f; }), false},
        {"flat and rough", sheet([&](int, int) { return noise(random); }), false},
        {"a block on a plate", sheet(block), true},
        {"a hole in the plate",
         Open(sheet(block).get(), [](const vec3f& p) { return p.x < 4 && p.x > 1 && std::abs(p.y - 9) < 5; }), true}};
    for (const auto& [name, mesh, closes] : cases) {
        SCOPED_TRACE(name);
        // Unused points go before the triangles are noted, since taking them out can renumber
        // corners.
        RemoveUnusedPoints(mesh.get());
        const std::vector<ml::triangle_ids> before(mesh->Triangles().begin(), mesh->Triangles().end());
        EXPECT_EQ(FillAllHoles(mesh.get()).has_value(), closes);
        ASSERT_GE(mesh->Triangles().size(), before.size());
        EXPECT_TRUE(std::equal(before.begin(), before.end(), mesh->Triangles().begin())) << "the surface stays whole";
        EXPECT_EQ(IsMeshClosed(mesh.get()), closes);
    }
}

TEST(FillAllHoles, CracksAreSewn) {
    for (const int pieces : {1, 2, 7}) {
        SCOPED_TRACE(pieces);
        const xPolyDataPtr cube = MakeCrackedCube(pieces);
        ASSERT_TRUE(FillAllHoles(cube.get()));
        ExpectClosed(cube.get());
        // These are the volume and the top of a whole unit cube, so sewing may not shift its
        // faces.
        EXPECT_NEAR(cube->ComputeVolume(), 1, 1e-4);
        EXPECT_NEAR(cube->GetBounds()[5], 1, 1e-4);
    }
}

TEST(FillAllHoles, BoxesGetALidAndBallsADome) {
    // A tube with a closed end, as fine as a cast, and the same with the half of a ball on its open end.
    constexpr int Around = 60, Rows = 12;
    const auto tube = [](bool ball) {
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        for (int i = 0; i <= Rows; ++i)
            for (int k = 0; k < Around; ++k) {
                // The ball's rows climb from -0.5 to -0.02 radians, just below the equator; the
                // box keeps the radius 10 and goes from z = -12 to 0.
                const double at = 2 * M_PI * k / Around, up = ball ? 0.04 * i - 0.5 : 0;
                points.push_back(vec3f(ml::vec3d(10 * std::cos(up) * std::cos(at), 10 * std::cos(up) * std::sin(at),
                                                 ball ? 10 * std::sin(up) : i - Rows)));
                if (i == Rows) continue;
                const long long a = i * Around + k, b = i * Around + (k + 1) % Around;
                triangles.push_back({a, b, b + Around});
                triangles.push_back({a, b + Around, a + Around});
            }
        points.push_back({0, 0, points[0].z});
        // The fan at the bottom passes its edges against the first row's triangles, so both face
        // outwards. The middle point has the id 60 * 13 = 780, after the points of the rows.
        for (long long k = 0; k < Around; ++k) triangles.push_back({(k + 1) % Around, k, Around * (Rows + 1)});
        return MakeMesh(points, triangles);
    };
    const xPolyDataPtr box = tube(false), ball = tube(true);
    for (xPolyData* const mesh : {box.get(), ball.get()}) {
        ASSERT_TRUE(FillAllHoles(mesh));
        ExpectClosed(mesh);
    }
    // The box ends at z = 0 and its lid may not rise. The ball ends at 10 * sin(-0.02), about
    // -0.2, where a flat lid would stay, so a top above 4 means a dome.
    EXPECT_NEAR(box->GetBounds()[5], 0, 1e-4);
    EXPECT_GT(ball->GetBounds()[5], 4);
}

TEST(FillAllHoles, NoLidPassesThroughASoundSurface) {
    // A pole stands in a cup.
    const xPolyDataPtr cup = Open(MakeBall(24).get(), [](const vec3f&p) { return p.z > 0; }), pole = MakeCube();
    std::vector<vec3f> points(cup->Points().begin(), cup->Points().end());
    std::vector<ml::triangle_ids> triangles(cup->Triangles().begin(), cup->Triangles().end());
    const auto first = static_cast<long long>(points.size());
    // A cube from 0 to 1 becomes a pole 4 wide from z = -5 to 40. It stands in the opening and
    // rises past the ball's radius of 10, so a flat lid and a dome would both run into it.
    for (const vec3f& p : pole->Points()) points.emplace_back(4 * p.x - 2, 4 * p.y - 2, 45 * p.z - 5);
    for (const auto& [a, b, c] : pole->Triangles()) triangles.push_back({a + first, b + first, c + first});
    const xPolyDataPtr both = MakeMesh(points, triangles);
    EXPECT_FALSE(FillAllHoles(both.get()));
    EXPECT_EQ(both->Triangles().size(), triangles.size());
}

TEST(FillAllHoles, RimsWithPointsAtOnePlace) {
    // A rim folded onto itself, and one with a point twice under two ids.
    const xPolyDataPtr folded = MakeMesh({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 1, 1}, {1, 1, 1}},
                                         {{0, 1, 4}, {1, 2, 4}, {2, 3, 5}, {3, 0, 5}});
    // Points 4 and 5 lie at one place, so besides the open square base there is a gap 0-4-2-5
    // without width, and both have to close.
    ASSERT_TRUE(FillAllHoles(folded.get()));
    EXPECT_FALSE(HasBoundaryEdges(folded.get()));
    // A rim with a corner at infinity has to be refused.
    const xPolyDataPtr broken = MakeMesh({{0, 0, 0}, {INFINITY, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    EXPECT_FALSE(FillAllHoles(broken.get()));
    const xPolyDataPtr single = MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    ASSERT_TRUE(FillAllHoles(single.get()));
    EXPECT_TRUE(IsMeshClosed(single.get()));
}

TEST(FillAllHoles, LongRimAndCancel) {
    // 5,000 edges around half a ball, up and down in turns.
    constexpr int Around = 5000, Rows = 4;
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> polys;
    for (int i = 0; i < Rows; ++i)
        for (int k = 0; k < Around; ++k) {
            // Odd points of the top row rise by 0.002 radians, about 0.06 at radius 30, which is
            // more than their spacing of about 0.038. The rows are shifted by half a step.
            const double at = 2 * M_PI * (k + i * 0.5) / Around, up = -0.05 * i + (i == 0 && k % 2 ? 0.002 : 0);
            points.emplace_back(float(30 * std::cos(up) * std::cos(at)), float(30 * std::cos(up) * std::sin(at)),
                                float(30 * std::sin(up)));
            const long long a = i * Around + k, b = i * Around + (k + 1) % Around;
            if (i + 1 < Rows) {
                polys.push_back({a, a + Around, b});
                polys.push_back({b, a + Around, b + Around});
            }
        }
    const xPolyDataPtr open = MakeMesh(points, polys);
    const long long triangles = open->GetNumberOfPolys();
    Job job;
    std::thread user([&] {
        // The fill has to be still at work when this wait ends, or it would succeed and the test
        // would fail.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        job.Cancel();
    });
    const auto cancelled = FillAllHoles(open.get(), {}, job);
    // The join comes before the assertion, because a failed ASSERT returns at once and destroying
    // a joinable thread ends the program.
    user.join();
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().kind, Failure::Kind::Cancelled);
    // The cancelled fill has added nothing, so the same mesh can be filled again below.
    EXPECT_EQ(open->GetNumberOfPolys(), triangles);

    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(FillAllHoles(open.get()));
    RecordProperty("seconds",
                   std::to_string(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count()));
    EXPECT_TRUE(IsMeshClosed(open.get()));
}
