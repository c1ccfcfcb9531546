/*
 * Checks mesh repair, merging, measuring and smoothing on balls, cubes, a ring and a twisted strip
 * whose volume, area or length is known beforehand, so results are compared with geometry and not
 * with stored output. Part cuts open meshes out of closed ones and MakeRing builds a torus as
 * input for the tests. Signed volume serves as the test of orientation: it is above zero when the
 * triangles face outward. Several calls change a mesh in place, so within a test the later steps
 * depend on what the earlier ones left.
 */
#include <gtest/gtest.h>
#include <vtkPoints.h>
#include <vtkTransform.h>

#include <QString>
#include <cmath>

#include "VexelCAD/library/holes/CloseMeshBoundaryLoops.h"
#include "VexelCAD/library/holes/DetectMeshTunnels.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/GeodesicPath.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/MergeMeshesByBoundary.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/holes/MeshFrames.h"
#include "VexelCAD/library/holes/MeshOutline.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/holes/StraightenMesh.h"
#include "VexelCAD/library/holes/TaubinSmoothing.h"
#include "VexelCAD/library/holes/ValidateMesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

using namespace xMeshLibrary;

// Cuts a piece out of a mesh by asking `keep` about the centre of each triangle. Triangles are
// taken whole or not at all, so the border follows existing edges and is jagged. `keep` is called
// exactly once per triangle, in order, which StraightenMesh.EvensOutAJaggedBorder relies on for
// its counter.
template <class Keep>
xPolyDataPtr Part(xPolyData* mesh, Keep&& keep) {
    std::vector<ml::triangle_ids> kept;
    for (const auto& t : mesh->Triangles())
        if (keep((mesh->Points()[t[0]] + mesh->Points()[t[1]] + mesh->Points()[t[2]]) / 3.f)) kept.push_back(t);
    // All points go along at first so that the ids in `kept` stay valid; those that no triangle
    // uses are dropped afterwards.
    const xPolyDataPtr part = MakeMesh({mesh->Points().begin(), mesh->Points().end()}, kept);
    RemoveUnusedPoints(part.get());
    xPolyDataPtr result = MakePolyData();
    CopyMesh(part.get(), result.get(), false, false);
    return result;
}

// A closed torus around the z axis with tube radius 3 and its middle line at radius 10, so the
// hole has radius 7. It has `around` times `section` points and twice as many triangles: 40 and 16
// give 640 and 1280.
xPolyDataPtr MakeRing(int around, int section) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (long long i = 0; i < around; ++i)
        for (long long k = 0; k < section; ++k) {
            const double a = 2 * M_PI * i / around, b = 2 * M_PI * k / section, r = 10 + 3 * std::cos(b);
            points.emplace_back(float(r * std::cos(a)), float(r * std::sin(a)), float(3 * std::sin(b)));
            // `o` and `n` are the first points of this cross-section and the next, `m` the next
            // place within a section. Both wrap by modulo: with 40 sections, i = 39 gives n = 0,
            // which closes the ring without doubled points.
            const long long n = (i + 1) % around * section, m = (k + 1) % section, o = i * section;
            triangles.push_back({o + k, n + k, n + m});
            triangles.push_back({o + k, n + m, o + m});
        }
    return MakeMesh(points, triangles);
}

}  // namespace

// The volume is taken before the damage, since flipped triangles would count against it. Both
// balls must come out facing outward: one left inside out would subtract its share and miss the
// 0.1 percent tolerance.
TEST(Orientation, MixedTrianglesAgreeAgain) {
    const xPolyDataPtr ball = MakeBall(20), other = MakeBall(10, 4, {30, 0, 0});
    const double volume = ball->ComputeVolume() + other->ComputeVolume();
    const xPolyDataPtr mesh = MakePolyData();
    MergePolys({ball.get(), other.get()}, mesh.get(), true, false);
    int i = 0;
    // Swapping two corners reverses a triangle. This hits the third, sixth, ninth and so on,
    // leaving neighbours that disagree all over both balls.
    for (auto& t : mesh->Triangles())
        if (++i % 3 == 0) std::swap(t[0], t[1]);
    mesh->PolysModified();
    EXPECT_EQ(FixMeshFaceOrientations(mesh.get(), mesh.get(), true), 0);
    EXPECT_NEAR(mesh->ComputeVolume(), volume, 1e-3 * volume);

    // A strip with half a turn has one side only: that is told.
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> strip;
    constexpr int Count = 20;
    for (long long k = 0; k < Count; ++k) {
        const double a = 2 * M_PI * k / Count;
        for (const double side : {-1., 1.})
            points.emplace_back(float((5 + side * std::cos(a / 2)) * std::cos(a)),
                                float((5 + side * std::cos(a / 2)) * std::sin(a)), float(side * std::sin(a / 2)));
        const bool last = k + 1 == Count;
        // Half a turn brings the strip back with its sides exchanged, so the last step joins
        // crosswise: for k = 19, p = 38 and q = 39 meet r = 1 and s = 0. Joined as 0 and 1, the
        // band would cross itself at the seam.
        const long long p = 2 * k, q = p + 1, r = last ? 1 : p + 2, s = last ? 0 : p + 3;
        strip.push_back({p, r, q});
        strip.push_back({q, r, s});
    }
    const xPolyDataPtr moebius = MakeMesh(points, strip);
    EXPECT_GT(FixMeshFaceOrientations(moebius.get(), moebius.get(), true), 0);
}

TEST(Orientation, WholeMeshesTurnOutward) {
    const xPolyDataPtr ball = MakeBall(20, 10, {}, 0.5f);
    // The ball without its top. A ray may leave through the opening, so counting crossings can't
    // tell inside from outside, and the next checks expect Unknown here.
    const xPolyDataPtr open = Part(ball.get(), [](const vec3f& p) { return p.z < 7; });
    EXPECT_EQ(DetectMeshFaceNormalsOrientationByRayParity(ball.get()), OrientationOutward);
    EXPECT_EQ(DetectMeshFaceNormalsOrientationByRayParity(open.get()), OrientationUnknown);
    // Each round turns the mesh inside out again, so every mode has real work to do and starts
    // from what the round before repaired.
    for (const auto mode : {SimpleFlat, HarmonicFill, FairedFill})
        for (const xPolyDataPtr* mesh : {&ball, &open}) {
            (*mesh)->ReversePolys();
            EXPECT_TRUE(FixMeshFaceOutwardOrientationsByRayParity(mesh->get(), mode, 0));
            EXPECT_GT((*mesh)->ComputeVolume(), 0);
        }
    // This variant runs on the open mesh alone. The loop above left it facing outward, so one
    // reversal makes it wrong again for each value of `smoothed`.
    for (const bool smoothed : {true, false}) {
        open->ReversePolys();
        FixMeshFaceOutwardOrientations(open.get(), 20, smoothed);
        EXPECT_GT(open->ComputeVolume(), 0);
    }
}

TEST(Components, SplitPickAndClean) {
    const xPolyDataPtr large = MakeBall(20), small = MakeBall(6, 2, {20, 0, 0}), tiny = MakeBall(3, 0.1f, {0, 20, 0});
    const xPolyDataPtr mesh = MakePolyData(), part = MakePolyData(), rest = MakePolyData();
    // The order matters: the pieces are expected in the order of merging, which makes pieces[1]
    // the small ball below.
    MergePolys({tiny.get(), small.get(), large.get()}, mesh.get(), false, false);
    EXPECT_EQ(GetNumberOfConnectedComponents(mesh.get()), 3);
    std::vector<xPolyDataPtr> pieces;
    ExtractMeshes(mesh.get(), pieces, false);
    ASSERT_EQ(pieces.size(), 3u);
    EXPECT_EQ(pieces[1]->GetNumberOfPolys(), small->GetNumberOfPolys());
    EXPECT_NEAR(pieces[1]->ComputeVolume(), small->ComputeVolume(), 1e-3);
    ExtractBiggestMesh(mesh.get(), part.get(), rest.get(), false);
    EXPECT_EQ(part->GetNumberOfPolys(), large->GetNumberOfPolys());
    EXPECT_EQ(rest->GetNumberOfPolys(), small->GetNumberOfPolys() + tiny->GetNumberOfPolys());
    // This point lies on the small ball, which has radius 2 around x = 20, and 8 away from the
    // large one, which ends at x = 10. The closest mesh is therefore not the biggest.
    const float near[3] = {18, 0, 0};
    ExtractClosestMesh(mesh.get(), part.get(), near, rest.get(), false);
    EXPECT_EQ(part->GetNumberOfPolys(), small->GetNumberOfPolys());
    EXPECT_EQ(ExtractClosestMesh(small.get(), pieces, 20), 1);

    // From here on `mesh` itself shrinks: three components become two, and the next call leaves
    // the large ball alone. The checks can't be reordered.
    const auto kept = FilterSmallParticles(mesh.get(), 1, false, false, "");
    ASSERT_TRUE(kept);
    EXPECT_EQ(GetNumberOfConnectedComponents(mesh.get()), 2);
    RemoveSmallConnectedComponents(mesh.get(), 0.5f);
    EXPECT_EQ(mesh->GetNumberOfPolys(), large->GetNumberOfPolys());
}

TEST(Merge, SharedPointsUnionAndPlacedCopies) {
    const xPolyDataPtr ball = MakeBall(20), mesh = MakePolyData();
    // The two conditions exclude each other and cover everything, so each triangle lands in
    // exactly one half and both halves have the same rim.
    const xPolyDataPtr top = Part(ball.get(), [](const vec3f&p) { return p.z > 0; }),
                       bottom = Part(ball.get(), [](const vec3f&p) { return p.z <= 0; });
    const xPolyDataPtr rim = MakePolyData();
    BoundaryEdges(top.get(), rim.get());
    // The bottom goes in inside out. Were it left so, the halves' volumes would not add up to that
    // of the ball, as the check below demands.
    bottom->ReversePolys();
    MergeMeshesByBoundary(top.get(), bottom.get(), rim->GetPoints(), mesh.get(), true);
    EXPECT_TRUE(IsMeshClosed(mesh.get()));
    // An equal count means that each rim point, present in both halves, is stored once again.
    EXPECT_EQ(mesh->GetNumberOfPoints(), ball->GetNumberOfPoints());
    EXPECT_NEAR(mesh->ComputeVolume(), ball->ComputeVolume(), 1e-2);

    vtkNew<vtkTransform> away;
    away->Translate(5, 0, 0);
    // Appending only puts meshes side by side. The copies overlap, yet the volume is twice that of
    // one ball because the shared part counts double. A null transform leaves the mesh where it
    // is.
    xPolyDataAppender appender;
    appender.AddMesh(ball.get(), nullptr);
    appender.AddMesh(ball.get(), away);
    appender.AppendTo(mesh.get());
    EXPECT_NEAR(mesh->ComputeVolume(), 2 * ball->ComputeVolume(), 1);
    const xPolyDataPtr moved = MakePolyData();
    CopyMesh(ball.get(), moved.get(), false, false);
    TransformMesh(moved.get(), away, false);
    // A true union counts the overlap once. Two balls of radius 10 with centres 5 apart share
    // about 63 percent of one ball, so the union has about 1.37 times its volume, below the limit
    // of 1.5.
    ASSERT_TRUE(MakeUnion({ball.get(), moved.get()}, mesh.get(), false, ""));
    EXPECT_TRUE(IsMeshClosed(mesh.get()));
    EXPECT_LT(mesh->ComputeVolume(), 1.5 * ball->ComputeVolume());
}

TEST(Figures, PointsInsideAndAxes) {
    const xPolyDataPtr cube = MakeCube();
    // Below corners and edges of the lid too.
    for (const auto& [p, inside] : std::initializer_list<std::pair<vec3f, bool>>{{{0.5f, 0.5f, 0.5f}, true},
                                                                                 {{0.25f, 0.25f, 0.2f}, true},
                                                                                 {{0.5f, 0.5f, -1}, false},
                                                                                 {{0, 0, -1}, false},
                                                                                 {{0.5f, 0, -1}, false},
                                                                                 {{2, 0.5f, 0.5f}, false}})
        EXPECT_EQ(IsPointInsideClosedMesh(p.data(), cube.get()), inside) << p.x << " " << p.y << " " << p.z;

    const xPolyDataPtr box = MakeCube();
    // The box measures 4 by 2 by 1 along x, y and z, moved off the origin by 7. The aligned bounds
    // are expected shortest side first, 1, 2, 4, so the frame must turn the long side from x to z.
    for (vec3f& p : box->Points()) p = {p.x * 4 + 7, p.y * 2, p.z};
    box->PointsModified();
    vtkNew<vtkTransform> frame;
    double bounds[6];
    AlignedBoundingBox(box.get(), frame, bounds, 0, false);
    EXPECT_NEAR(bounds[1], 1, 1e-4);
    EXPECT_NEAR(bounds[3], 2, 1e-4);
    EXPECT_NEAR(bounds[5], 4, 1e-4);
    TransformMesh(box.get(), frame, false);
    EXPECT_NEAR(box->GetBounds()[0], 0, 1e-4);
    EXPECT_NEAR(box->GetBounds()[5], 4, 1e-4);

    // Calls on a vtkTransform apply to points in reverse order by default: the scale acts first,
    // then the rotation, then the shift.
    vtkNew<vtkTransform> scaled;
    scaled->Translate(1, 2, 3);
    scaled->RotateX(30);
    scaled->Scale(2, 2, 2);
    const xPolyDataPtr ball = MakeBall(10), placed = MakePolyData();
    // The copy must get the full transform before ApplyScale, which moves the scale out of
    // `scaled` and into the ball. Applying what remains to the ball must then give the same
    // points.
    CopyMesh(ball.get(), placed.get(), false, false);
    TransformMesh(placed.get(), scaled, false);
    double center[3];
    ApplyScale(ball.get(), center, scaled, {});
    TransformMesh(ball.get(), scaled, false);
    for (long long i = 0; i < ball->GetNumberOfPoints(); ++i)
        EXPECT_LT(distance(ball->Points()[i], placed->Points()[i]), 1e-4);
    EXPECT_NEAR(scaled->GetScale()[0], 1, 1e-9);
}

TEST(Tunnels, RingAndBall) {
    TDetectMeshTunnelsResult found;
    const xPolyDataPtr ring = MakeRing(40, 16);
    ASSERT_TRUE(DetectMeshTunnels(ring.get(), {}, found));
    // The ring has 640 points, 1920 edges and 1280 triangles: 640 - 1920 + 1280 = 0, as for any
    // torus.
    EXPECT_EQ(found.eulerCharacteristic, 0);
    ASSERT_EQ(found.loops.size(), 2u);
    // The shorter loop runs around the tube, about 18.8 long. The longer one runs around the hole
    // at radius 7, about 44; 6.9 leaves room for chords being shorter than the arc.
    EXPECT_NEAR(found.loops[0].length, 2 * M_PI * 3, 2);
    EXPECT_GT(found.loops[1].length, 2 * M_PI * 6.9);
    EXPECT_EQ(found.loops[0].points.front(), found.loops[0].points.back());
    ASSERT_TRUE(DetectMeshTunnels(MakeBall(10).get(), {}, found));
    EXPECT_TRUE(found.loops.empty());
    const xPolyDataPtr tube = Part(MakeBall(20).get(), [](const vec3f& p) { return std::abs(p.z) < 5; });
    ASSERT_TRUE(DetectMeshTunnels(tube.get(), {}, found));  // holes alone make no tunnel
    EXPECT_EQ(found.boundaryLoopCount, 2);
}

TEST(Surfaces, ExtrudeOffsetSmoothAndTrace) {
    const xPolyDataPtr half = Part(MakeBall(30).get(), [](const vec3f& p) { return p.z > 0; });
    const double area = half->ComputeArea();
    const float down[3] = {0, 0, -1};
    const xPolyDataPtr wall = MakePolyData();
    CopyMesh(half.get(), wall.get(), false, false);
    ExtrudeMesh(wall.get(), 4, down, false, std::monostate(), 2);
    // Pulling the rim of radius 10 down by 4 adds a cylinder wall of 2 pi * 10 * 4, about 251; the
    // half ball itself keeps its area.
    EXPECT_NEAR(wall->ComputeArea() - area, 2 * M_PI * 10 * 4, 5);
    EXPECT_TRUE(IsMeshManifold(wall.get()));

    const xPolyDataPtr ball = MakeBall(30);
    MeshOffsetAlongNormals(ball.get(), 1, false, 2);
    for (const vec3f& p : ball->Points()) EXPECT_NEAR(length(p), 11, 0.05);

    const xPolyDataPtr rough = MakeBall(40);
    const std::vector<vec3f> noise = RandomPoints(static_cast<int>(rough->GetNumberOfPoints()), 0.05f);
    for (std::size_t i = 0; i < noise.size(); ++i) rough->Points()[i] += noise[i];
    rough->PointsModified();
    const double before = rough->ComputeArea(), volume = rough->ComputeVolume();
    // Noise adds area, so smoothing must lower it. Plain averaging would also shrink the ball;
    // Taubin's method counters that, hence the tight limit on volume. The flags need one entry per
    // point.
    TaubinSmoothing(rough.get(), std::vector<unsigned char>(noise.size(), 0), 10);
    EXPECT_LT(rough->ComputeArea(), before);
    EXPECT_NEAR(rough->ComputeVolume(), volume, 0.01 * volume);

    const xPolyDataPtr globe = MakeBall(40);
    std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>> ways;
    // The first and last point are opposite poles, so the shortest way is half a great circle, pi
    // * 10 or about 31.4.
    GeodesicPath(globe.get(), {0, globe->GetNumberOfPoints() - 1}, ways, 1, 10);
    ASSERT_EQ(ways.size(), 1u);
    double way = 0;
    for (int i = 1; i < ways[0]->GetNumberOfPoints(); ++i)
        way += distance(vec3f(ways[0]->GetPoint(i)), vec3f(ways[0]->GetPoint(i - 1)));
    EXPECT_NEAR(way, M_PI * 10, 0.5);

    double side[3] = {1, 0, 0};
    const xPolyDataPtr outline = MakePolyData();
    MeshOutline(globe.get(), outline.get(), side, false);
    ASSERT_TRUE(outline->HasPointsLines());
    // Seen along x, the outline of a ball is the circle where x is 0. It follows the mesh, so its
    // points may stray a little.
    for (const vec3f& p : outline->Points()) EXPECT_LT(std::abs(p.x), 2);
    MeshProjectionOutline(globe.get(), outline.get(), side, false);
    for (const vec3f& p : outline->Points()) EXPECT_NEAR(std::hypot(p.y, p.z), 9.6, 0.5);
}

TEST(StraightenMesh, EvensOutAJaggedBorder) {
    int i = 0;
    // The counter makes every third triangle need a centre above 0.8 instead of 0, which bites
    // notches into the rim.
    const xPolyDataPtr half =
        Part(MakeBall(40).get(), [&](const vec3f& p) { return p.z > (++i % 3 == 0 ? 0.8f : 0.f); });
    const auto border = [](xPolyData* mesh) {
        const xPolyDataPtr rim = MakePolyData();
        BoundaryEdges(mesh, rim.get());
        double length = 0;
        const auto lines = rim->Lines();
        for (int l = 0; l < lines.size(); ++l)
            for (std::size_t k = 1; k < lines[l].size(); ++k)
                length += distance(rim->Points()[lines[l][k]], rim->Points()[lines[l][k - 1]]);
        return length;
    };
    const xPolyDataPtr even = MakePolyData();
    StraightenMeshOnBoundary(half.get(), 1.5f, 10, even.get());
    // The jagged rim must lose a tenth of its length and come near the circle of 62.8, while the
    // area check keeps the surface from being eaten away.
    EXPECT_LT(border(even.get()), 0.9 * border(half.get()));
    EXPECT_NEAR(border(even.get()), 2 * M_PI * 10, 5);
    EXPECT_NEAR(even->ComputeArea(), half->ComputeArea(), 0.05 * half->ComputeArea());
}

TEST(ValidateMesh, TellsFlaws) {
    const xPolyDataPtr mesh = MakeCube();
    EXPECT_FALSE(ValidateMesh(mesh.get())->any());
    mesh->Points()[0].x = NAN;
    mesh->Triangles()[0][0] = 99;
    const auto flaws = ValidateMesh(mesh.get());
    EXPECT_TRUE(flaws->nan && flaws->outOfBounds && !flaws->negative);
    // An empty mesh gives no result at all, so the result has to be tested before its flags are
    // read.
    EXPECT_FALSE(ValidateMesh(MakePolyData().get()));
}

TEST(ClosingLoops, NearestRimAndFlatLids) {
    const xPolyDataPtr tube = Part(MakeBall(30).get(), [](const vec3f& p) { return std::abs(p.z) < 5; });
    const float above[3] = {0, 0, 9};
    vtkNew<vtkPoints> loop;
    // The tube has rims near z = 5 and z = -5; from z = 9 the upper one is nearer.
    ClosestBoundaryLoop(tube.get(), loop, above);
    ASSERT_GT(loop->GetNumberOfPoints(), 3);
    EXPECT_GT(loop->GetPoint(0)[2], 4);
    const xPolyDataPtr closed = CloseMeshBoundaryLoopsSimpleFlat(tube.get());
    EXPECT_TRUE(IsMeshClosed(closed.get()));
    EXPECT_GT(closed->ComputeVolume(), 0);
    // Input and output are the same mesh here, so this also covers filling in place.
    FillHolesByTriangulateOnPlaneContour(tube.get(), tube.get());
    EXPECT_TRUE(IsMeshClosed(tube.get()));
}
