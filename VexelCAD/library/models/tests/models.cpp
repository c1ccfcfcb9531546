/*
 * Tests printable models made from synthetic scans, and the parts they are built from: the grid,
 * the extruded base, the trimming of the rim and the chain of boolean steps. Whole models are
 * judged by their geometry, with rays, closest points and a cross section, and not against stored
 * meshes. Smaller cases use rods, balls and a flat sheet, whose results can be worked out by hand.
 * Their tolerances leave room for round shapes made of flat facets.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/BottomGrid.h"
#include "VexelCAD/library/models/xBoundaryExtrude.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

namespace {

// A closed rod that faces outwards, with a ring of 60 points at each end; point i + 60 lies
// opposite point i. It can't run along (1, 2, 3), where the cross product for x vanishes.
xPolyDataPtr MakeRod(const vec3d& from, const vec3d& to, double radius) {
    constexpr long long Sides = 60;
    const vec3d x = normalized(cross(to - from, {1, 2, 3})), y = cross(normalized(to - from), x);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const vec3d& end : {from, to})
        for (int i = 0; i < Sides; ++i) {
            const double angle = 2 * M_PI * i / Sides;
            points.emplace_back(end + x * (radius * std::cos(angle)) + y * (radius * std::sin(angle)));
        }
    for (long long i = 0, k = 1; i < Sides; ++i, k = (i + 1) % Sides) {
        triangles.push_back({i, k, k + Sides});
        triangles.push_back({i, k + Sides, i + Sides});
        // The caps are fans from the first point of each ring. At i = 0 and k = 0 a triangle would
        // hold that point twice, so each cap has 58.
        if (i == 0 || k == 0) continue;
        triangles.push_back({0, k, i});
        triangles.push_back({Sides, i + Sides, k + Sides});
    }
    return MakeMesh(points, triangles);
}

}  // namespace

TEST(PrintableModel, KeepsTheJawAndStandsFlatWithWallsAndHoles) {
    const auto scan = MakeArch({.triangles = 80'000, .holes = 2, .loosePieces = 1});
    const phantom::Head head;
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const vec3d crest(gap->crest.data()), up(gap->axis.data());
    // Reaches 12 below the crest and 8 above it, so it passes through the surface.
    const auto analog = MakeRod(crest - up * 12., crest + up * 8., 2);
    const std::vector<xModelBuilder::Extrusion> holes{{"36", analog.get(), up}};
    xModelBuilder::ModelShape shape;
    shape.Up = {0, 0, 1};
    shape.Drain = true;
    shape.Front = {0, -1, 0};
    const auto hollow = xModelBuilder::CreateModel(scan.get(), holes, shape);
    ASSERT_TRUE(hollow) << hollow.error().text;
    shape.Shell = shape.Drain = false;
    const auto solid = xModelBuilder::CreateModel(scan.get(), {}, shape);
    ASSERT_TRUE(solid) << solid.error().text;

    // Index 0 is for the hollow model and 1 for the solid one, as the comparison below gives them.
    double bottom[2];
    for (xPolyData* const model : {hollow->get(), solid->get()}) {
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(model));
        EXPECT_EQ(model->GetNumberOfRegions(), 1);
        const double low = model->GetBounds()[4];
        bottom[model == solid->get()] = low;
        double area = 0;
        const auto points = model->Points();
        // Adds up the triangles that lie flat at the lowest level. The hollow model stands there
        // on less area than the solid one, hence its lower limit.
        for (const auto& [a, b, c] : model->Triangles())
            if (std::max({points[a].z, points[b].z, points[c].z}) < low + 1e-3)
                area += length(cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a]))) / 2;
        EXPECT_GT(area, model == solid->get() ? 1000 : 200);
    }

    // Away from holes and rim the surface stays as it was scanned.
    const auto outside = (*solid)->polygon_tree(), whole = (*hollow)->polygon_tree();
    const auto border = MakePolyData();
    xMeshLibrary::BoundaryEdges(scan.get(), border.get());
    // Distances are squared here: 4 leaves out points within 2 of the border, and 1e-4 lets a
    // point stray by 0.01.
    int moved = 0;
    for (const vec3f& p : scan->Points())
        if (p.z > crest.z + 2 && !border->point_tree()->closest(p, 4)) moved += whole->closest(p).distance2 > 1e-4f;
    EXPECT_LT(moved, 5);  // the scan crosses itself in a crevice between teeth

    // The solid model's surface stands for the outer skin, so the distance of an inner point from
    // it is the wall's thickness, which should be 2. Points nearer than 1 count as the skin
    // itself. The bottom and the surroundings of the hole are shaped otherwise and are skipped.
    int inner = 0, wrong = 0;
    for (const vec3f& p : (*hollow)->Points()) {
        const double deep = std::sqrt(outside->closest(p).distance2);
        if (deep < 1 || p.z < bottom[0] + 4 || length(cross(vec3d(p) - crest, up)) < 6) continue;
        ++inner;
        wrong += std::abs(deep - 2) > 0.2;
    }
    EXPECT_GT(inner, 1000);
    EXPECT_EQ(wrong, 0);

    // Rays from the rod's axis have to meet the hole's wall at the radius of 2, and opposite ones
    // at the same distance, which shows that the hole is centred. The middle of a flat side lies
    // at about 1.997, well within 0.02.
    for (const double depth : {3., 6., 10.})
        for (int i = 0; i < 6; ++i) {
            const vec3d side = normalized(cross(up, {std::cos(i), std::sin(i), 0.3})), at = crest - up * depth;
            const auto one = whole->first_hit({at, side}), other = whole->first_hit({at, -side});
            ASSERT_TRUE(one && other);
            EXPECT_NEAR(one.t, 2, 0.02);
            EXPECT_NEAR(one.t, other.t, 0.02);
        }
}

// A dense scan with noise and three holes still has to give one closed body.
TEST(PrintableModel, StandsUnderDenseAndNoisyScans) {
    const auto scan = MakeArch({.triangles = 400'000, .holes = 3, .noise = 0.01});
    xModelBuilder::ModelShape shape;
    shape.Shell = false;
    shape.Up = {0, 0, 1};
    const auto model = xModelBuilder::CreateModel(scan.get(), {}, shape);
    ASSERT_TRUE(model) << model.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(model->get()));
    EXPECT_EQ((*model)->GetNumberOfRegions(), 1);
}

TEST(PrintableModel, HasSmoothWallsUnderARoughRim) {
    const auto scan = MakeArch({.triangles = 100'000, .noise = 0.01});
    xModelBuilder::ModelShape shape;
    shape.Shell = false;
    shape.Up = {0, 0, 1};
    const auto model = xModelBuilder::CreateModel(scan.get(), {}, shape);
    ASSERT_TRUE(model) << model.error().text;
    const double bottom = (*model)->GetBounds()[4];
    std::vector<float> heights;
    // Zero lies 2 above the bottom, so the cut at 0 is a level section through the wall.
    for (const vec3f& p : (*model)->Points()) heights.push_back(p.z - static_cast<float>(bottom) - 2);
    const auto cut =
        ml::vtk::poly::make_embedded_graph<float>(model->get(), heights, 0, ml::csg::classification::below);
    ASSERT_EQ(cut.paths.size(), 1);
    std::vector<vec3d> line;
    // Points within 0.5 of the last one kept are skipped. The directions of tiny edges would add
    // turns that say nothing of the wall's shape.
    for (const auto id : cut.paths[0])
        if (line.empty() || distance(line.back(), vec3d(cut.points[id])) > 0.5) line.emplace_back(cut.points[id]);
    ASSERT_GT(line.size(), 100u);
    // An arch turns round outside, and back again inside.
    double turned = 0;
    // Angles count without a sign, so wiggles add up and don't cancel. A smooth arch makes about
    // 4π: half a turn outside, one inside and one at each end. The limit leaves another 2π for
    // roughness.
    for (std::size_t i = 2; i < line.size(); ++i) {
        const vec3d a = line[i - 1] - line[i - 2], b = line[i] - line[i - 1];
        turned += std::atan2(length(cross(a, b)), dot(a, b));
    }
    EXPECT_LT(turned, 6 * M_PI);
}

TEST(PrintableModel, KeepsTeethThatArePiecesOfTheirOwn) {
    phantom::HeadOptions toothless;
    toothless.edentulous = true;
    const phantom::Head head, gums(toothless);
    const auto add = [](const phantom::Mesh& from, std::vector<vec3f>& points,
                        std::vector<ml::triangle_ids>& triangles) {
        // Read before the points go in, since the triangles of the added mesh count from here.
        const auto first = static_cast<long long>(points.size());
        for (const auto& p : from.points) points.emplace_back(p[0], p[1], p[2]);
        for (const auto& t : from.triangles) triangles.push_back({first + t[0], first + t[1], first + t[2]});
    };
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    add(gums.Scan({.triangles = 40'000}), points, triangles);
    // Points from this number on belong to the teeth.
    const std::size_t teeth = points.size();
    add(head.Scan({.triangles = 60'000, .gingiva = false}), points, triangles);
    const auto scan = MakeMesh(points, triangles);
    xModelBuilder::ModelShape shape;
    shape.Shell = false;
    shape.Up = {0, 0, 1};
    const auto model = xModelBuilder::CreateModel(scan.get(), {}, shape);
    ASSERT_TRUE(model) << model.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(model->get()));
    const auto surface = (*model)->polygon_tree();
    std::size_t kept = 0;
    // The search radius is squared, so a tooth's point counts as kept when the model's surface
    // passes within 0.01 of it.
    for (std::size_t i = teeth; i < points.size(); ++i) kept += surface->closest(points[i], 1e-4f).id >= 0;
    EXPECT_GT(kept, (points.size() - teeth) / 2);  // the rest lies within gums and neighbours
}

TEST(PrintableModel, LetsAnalogsInFromOutside) {
    const double radius = 10, way = 25;
    const auto ball = MakeBall(40, float(radius));
    const auto hole = xModelBuilder::CloseExtrusion({"11", ball.get(), {0, 1, 1}, way});
    ASSERT_TRUE(hole) << hole.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(hole->get()));
    // A ball drawn along a straight way fills a cylinder and one more ball: π · 100 · (25 +
    // 13.33), about 12043. The axis (0, 1, 1) is longer than 1, so this also shows that the way is
    // a true length and not a multiple of the axis.
    EXPECT_NEAR((*hole)->ComputeVolume(), M_PI * radius * radius * (way + radius * 4 / 3), 100);
}

TEST(BottomGrid, StaysOpenBetweenThickBars) {
    const auto body = MakeRod({0, 0, 0}, {0, 0, 10}, 20);
    // Gaps of 1 between bars of 5 leave one sixth open in each set of bars. If the bars within a
    // set crossed each other, it would be 1 in 36.
    for (const xPolyDataPtr& bars : BottomGridPattern(body.get(), {0, 0, 1}, 0, {.SquareSize = 1, .Thickness = 5})) {
        int open = 0, all = 0;
        const auto tree = bars->polygon_tree();
        // The rays fall from above on a grid of 96 by 96. Its side of 24 holds four whole periods
        // of 6, and its corners, about 17 from the middle, stay within the rod's radius of 20.
        for (double x = -12; x < 12; x += 0.25)
            for (double y = -12; y < 12; y += 0.25, ++all) open += !tree->first_hit({{x, y, 50}, {0, 0, -1}});
        EXPECT_NEAR(double(open) / all, 1. / 6, 0.03);
    }
}

TEST(BoundaryExtrude, ClosesASheetDownToItsBottom) {
    // The sheet faces up, so the axis has to point down, away from its front.
    const auto sheet = MakeMesh({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, {{0, 1, 2}, {0, 2, 3}});
    xBoundaryExtrude base(sheet.get(), 5, nullptr, nullptr, 1);
    EXPECT_NEAR(base.GetAxis()[2], -1, 1e-6);
    base.Update();
    EXPECT_NEAR(base.GetOrigin()[2], -6, 1e-5);
    EXPECT_NEAR(base.GetHeightCorrection(), 6, 1e-5);
    const auto wall = MakePolyData(), bottom = MakePolyData(), body = MakePolyData();
    base.Triangulate(wall.get(), bottom.get(), nullptr);
    xMeshLibrary::MergePolys({sheet.get(), wall.get(), bottom.get()}, body.get(), false, false);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body.get()));
    // The sheet's area of 100 times the depth of 6.
    EXPECT_NEAR(body->ComputeVolume(), 600, 1e-2);

    const float up[3]{0, 0, 1}, plane[3]{0, 0, -3}, tilted[3]{0.5f, 0, 1}, front[3]{0, -1, 0};
    EXPECT_NEAR(base.CalculateExtrudeHeight(up, plane), 3, 1e-5);
    EXPECT_TRUE(base.IsExtrudeDirNeg(up, plane));
    // The plane goes through (0, 0, -3) with the normal (0.5, 0, 1), so 0.5x + z = -3. Straight
    // below the edge at x = 10 that gives z = -8, the lowest place.
    base.Update(5, nullptr, nullptr, tilted, plane);
    EXPECT_NEAR(base.GetExtrudeMesh()->GetBounds()[4], -8, 1e-4);
    ASSERT_TRUE(base.UpdateDrain(2, 3, front));
    EXPECT_EQ(base.GetDrainPatternMesh()->GetNumberOfRegions(), 3);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(base.GetDrainPatternMesh()));
    const ml::vec3f from = base.GetDrainOrigin();
    // The front is -y, so going 1 ahead has to lower y by 1.
    ASSERT_TRUE(base.UpdateDrain(2, 3, front, {.Aside = 2, .Ahead = 1}));
    EXPECT_NEAR(base.GetDrainOrigin().y - from.y, -1, 1e-4) << "towards the front teeth";
    // A front that points straight up gives no direction along the bottom and has to be refused.
    EXPECT_FALSE(base.UpdateDrain(2, 3, up));
}

TEST(PrintableModel, LeavesNoFoldsInTheRim) {
    const auto scan = MakeArch({.triangles = 60'000});
    const auto cut = xModelBuilder::FixExtrusionLoops(scan.get(), {0, 0, -1});
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_TRUE(*cut);
    // The first call has changed the scan in place, so this one looks at the trimmed rim and has
    // to find nothing to cut. With value_or(true) an error fails the test as well.
    EXPECT_FALSE(xModelBuilder::FixExtrusionLoops(scan.get(), {0, 0, -1}).value_or(true));
}

TEST(PrintableModel, LeavesNoTinyEdgesInTheRim) {
    const auto scan = MakeArch({.triangles = 60'000}), rim = MakePolyData();
    // Measured first, because the trimming changes the scan.
    const float usual = xMeshLibrary::MeanEdgeLength(scan.get(), false);
    ASSERT_TRUE(xModelBuilder::TrimRim(scan.get()));
    xMeshLibrary::BoundaryEdges(scan.get(), rim.get());
    const auto points = rim->Points();
    ASSERT_GT(points.size(), 100u);
    // The limit is a tenth of the distance, 0.2 mean edges, at which the cut is drawn onto a point
    // of the mesh.
    for (std::size_t i = 1; i < points.size(); ++i) EXPECT_GT(distance(points[i - 1], points[i]), 0.02f * usual);
}

TEST(SolidChain, StopsAtTheStepThatFailsAndLeavesInputsAlone) {
    const auto rod = MakeRod({0, 0, 0}, {0, 0, 20}, 1);
    // Four steps run against the three announced, so the last progress report relies on the cap at
    // 1.
    const auto chain = [&](xPolyData* cut, Job& job) {
        return SolidChain(MakeBall(40), 3, job)
            .Subtract("Hole 11", rod.get())
            .KeepLargest("Hole 11")
            .Subtract("Hole 12", cut)
            .KeepLargest("Hole 12")
            .Take();
    };
    const auto done = chain(rod.get(), Job::Silent());
    ASSERT_TRUE(done) << done.error().text;
    // The rod starts in the ball's middle and 10 of its 20 lie inside, so it takes away π · 1² ·
    // 10, about 31.4. The second hole is the same rod again and finds nothing left to take. The
    // ball is compared with its own mesh volume, as its facets enclose less than a true sphere.
    EXPECT_NEAR((*done)->ComputeVolume(), MakeBall(40)->ComputeVolume() - M_PI * 10, 0.5);

    // Lies wholly inside the ball, so cutting it leaves a sealed cavity. Subtract accepts that, as
    // the mesh is closed and its volume fits; KeepLargest then fails under the name of its step.
    const auto buried = MakeRod({5, 0, 0}, {7, 0, 0}, 1);
    const auto failed = chain(buried.get(), Job::Silent());
    ASSERT_FALSE(failed);
    EXPECT_NE(failed.error().text.find("Hole 12"), std::string::npos) << failed.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(buried.get()));

    Job job;
    // The job is cancelled before the first step, so Begin turns that step down and Take returns
    // the state it set.
    job.Cancel();
    const auto cancelled = chain(rod.get(), job);
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().kind, Failure::Kind::Cancelled);
}
