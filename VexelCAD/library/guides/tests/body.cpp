/*
 * Builds guides on phantom scans and measures them against the scan and the sleeves they were made
 * for. The usual path is a circle projected onto the scan around a tooth gap, a recipe with
 * sleeves and bore cylinders, the finished mesh, and then rays or nearest-point queries on its
 * polygon tree. Failures are tested as well, partly by the tooth or reason that their text names.
 * Supports hold plain pointers to their bores, so the test has to keep those meshes alive until
 * the guide is made.
 */
#include <gtest/gtest.h>
#include <vtkCellArray.h>
#include <vtkImageData.h>
#include <vtkLineSource.h>
#include <vtkSphereSource.h>
#include <vtkTubeFilter.h>

#include "VexelCAD/library/guides/GuideBody.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/tests/arch.h"

namespace {

/// A circle on the chewing side of a scan.
vtkNew<vtkPoints> CircleOn(xPolyData* scan, vec3f middle, float radius) {
    vtkNew<vtkPoints> loop;
    const auto tree = scan->polygon_tree();
    // 120 steps of 3 degrees make a full turn without repeating the first point. Where a ray falls
    // through a hole of the scan the point is left out, so the loop can have fewer than 120.
    for (int i = 0; i < 120; ++i) {
        const float angle = static_cast<float>(i * M_PI / 60);
        const ml::vec3d above(middle.x + radius * std::cos(angle), middle.y + radius * std::sin(angle), 1000.);
        const auto hit = tree->first_hit({above, {0, 0, -1}});
        if (hit) loop->InsertNextPoint(hit.point.data());
    }
    return loop;
}

/// A closed cylinder.
xPolyDataPtr MakeTube(ml::vec3d from, ml::vec3d to, float radius) {
    vtkNew<vtkLineSource> line;
    line->SetPoint1(from.data());
    line->SetPoint2(to.data());
    vtkNew<vtkTubeFilter> tube;
    tube->SetInputConnection(line->GetOutputPort());
    tube->SetRadius(radius);
    // The tube is a prism with its corners on the radius. With 90 sides its flats are at radius *
    // cos(2°), 3.058 for 3.06, so rays at 2.9 still pass well inside the bore.
    tube->SetNumberOfSides(90);
    tube->CappingOn();
    tube->Update();
    xPolyDataPtr mesh = MakePolyData();
    (void)mesh->Adopt(tube->GetOutput());
    xMeshLibrary::CleanPolys(mesh.get(), mesh.get(), false);
    return mesh;
}

}  // namespace

TEST(GuideBody, CoversTheRegionWithAGapAndAThickness) {
    const auto scan = MakeArch({.triangles = 100'000});
    const phantom::Head head;
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const vec3f middle(gap->crest.data());
    const auto loop = CircleOn(scan.get(), middle, 11);
    GuideShape shape;
    shape.Samples = 130;
    shape.Margins.fill(4);
    const auto body = MakeGuideBody(scan.get(), loop, {}, shape);
    ASSERT_TRUE(body) << body.error().text;
    const auto mesh = MakePolyData();
    xVolumeLibrary::MeshReconstruct(body->Volume, 0, mesh.get(), xVolumeLibrary::Inside::Above);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(mesh.get()));
    EXPECT_EQ(mesh->GetNumberOfRegions(), 1);
    // From its inner side to the scan it is the gap, from the outer one a thickness more.
    const auto tree = scan->polygon_tree();
    const auto points = mesh->Points();
    int inner = 0, outer = 0, other = 0;
    for (const vec3f& p : points) {
        // The circle has a radius of 11. Stopping at 7 keeps the side wall at the border out of
        // the count, as its points lie at distances between those of the two faces.
        if (std::hypot(p.x - middle.x, p.y - middle.y) > 7) continue;
        const float away = std::sqrt(tree->closest(p).distance2);
        // The conditional picks one of the three counters and the increment goes to that one: 0.05
        // to 0.25 is the inner face, 2 to 3.4 the outer one, and what fits neither may be at most
        // about one percent.
        ++(std::abs(away - 0.15f) < 0.1f ? inner : away > 2 && away < 3.4f ? outer : other);
    }
    EXPECT_GT(inner, 1000);
    EXPECT_GT(outer, 1000);
    EXPECT_LT(other, (inner + outer) / 100);
}

TEST(GuideBody, EndsAtItsOutlineOnBadScansToo) {
    const phantom::Head head;
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const vec3f middle(gap->crest.data());
    GuideShape shape;
    shape.Samples = 130;
    shape.Margins.fill(4);
    // The first pair fixes the types for the braced ones after it: a whole number of holes and a
    // double for the noise.
    for (const auto& [holes, noise] : {std::pair(0, 0.05), {12, 0.}, {12, 0.1}}) {
        const auto scan = MakeArch({.triangles = 100'000, .holes = holes, .noise = noise});
        const auto body = MakeGuideBody(scan.get(), CircleOn(scan.get(), middle, 11), {}, shape);
        ASSERT_TRUE(body) << body.error().text;
        const auto mesh = MakePolyData();
        xVolumeLibrary::MeshReconstruct(body->Volume, 0, mesh.get(), xVolumeLibrary::Inside::Above);
        float farthest = 0;
        for (const vec3f& p : mesh->Points()) farthest = std::max(farthest, std::hypot(p.x - middle.x, p.y - middle.y));
        // The lower bound matters too: a body that shrank away from its outline, or an empty mesh,
        // for which this stays 0, would pass the upper one.
        EXPECT_GT(farthest, 10) << holes << " holes, noise " << noise;
        EXPECT_LT(farthest, 11 + 3) << holes << " holes, noise " << noise;  // it stands across the surface
    }
    const auto scan = MakeArch({.triangles = 20'000});
    // An outline this small has to give a failure instead of a tiny body.
    EXPECT_FALSE(MakeGuideBody(scan.get(), CircleOn(scan.get(), middle, 0.01f), {}, shape));
}

TEST(SurgicalGuide, HoldsASleeveWithAFreeBore) {
    const auto scan = MakeArch({.triangles = 100'000});
    const phantom::Head head;
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const ml::vec3d crest(gap->crest.data()), up(gap->axis.data());
    const auto loop = CircleOn(scan.get(), vec3f(crest), 11);

    GuideSupport support;
    support.Name = "36";
    // The sleeve's origin is its outer end, 9 above the crest, and its direction points back down
    // to the jaw.
    support.Sleeve = {crest + up * 9., -up, {1, 0, 0}, 9, 5};
    // The bore reaches 20 beyond the crest both ways, so it passes through the whole guide and its
    // caps stay outside the material.
    const auto bore = MakeTube(crest - up * 20., crest + up * 20., 3.06f);
    support.Bores = {bore.get()};
    GuideRecipe design;
    design.Shape.Samples = 130;
    design.Shape.Margins.fill(4);
    design.Supports.push_back(support);
    const auto guide = MakeSurgicalGuide(scan.get(), {{loop}}, design);
    ASSERT_TRUE(guide) << guide.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(guide->get()));

    // The drill passes; beside it is material, which ends at the sleeve's outer end.
    const auto tree = (*guide)->polygon_tree();
    const ml::vec3d side = normalized(cross(up, {0, 1, 0}));
    // Each ray starts 25 above the crest and ends 25 below it, parallel to the bore and shifted
    // sideways from its axis.
    const auto hits = [&](double aside) { return tree->hits({crest + side * aside + up * 25., -up}, 0, 50); };
    EXPECT_TRUE(hits(0).empty());
    EXPECT_TRUE(hits(2.9).empty());
    const auto beside = hits(3.8);
    ASSERT_FALSE(beside.empty());
    // The start is 25 above the crest, so 25 - t is the height of the hit above it. A hit at t =
    // 16 gives 9, the height of the sleeve's origin.
    EXPECT_NEAR(25 - beside.front().t, 9, 0.3);
    // The scan takes the place of the bore here, which has to end in a failure that names the
    // tooth.
    support.Bores = {scan.get()};
    // The recipe holds copies of the supports, so a change to `support` counts only once it is
    // assigned again.
    design.Supports = {support};
    const auto broken = MakeSurgicalGuide(scan.get(), {{loop}}, design);
    ASSERT_FALSE(broken);
    EXPECT_NE(broken.error().text.find("36"), std::string::npos);

    support.Bores = {bore.get()};
    // A second sleeve stands beside the region, then so far at its border that half of it would hang in the air.
    for (const double aside : {16., 11.5}) {
        GuideSupport other = support;
        const ml::vec3d to = crest + side * aside;
        // The support gets a plain pointer to this mesh, so it has to live until the guide call in
        // the same round is over.
        const auto far = MakeTube(to - up * 20., to + up * 20., 3.06f);
        other.Name = "37";
        other.Sleeve.Origin = to + up * 9.;
        other.Bores = {far.get()};
        design.Supports = {support, other};
        const auto missed = MakeSurgicalGuide(scan.get(), {{loop}}, design);
        ASSERT_FALSE(missed) << aside;
        EXPECT_NE(missed.error().text.find("37"), std::string::npos) << missed.error().text;
        // Tooth 36 is still sound, so a message that mentions it would blame the wrong sleeve.
        EXPECT_EQ(missed.error().text.find("36"), std::string::npos) << missed.error().text;
    }
}

TEST(SurgicalGuide, NeverMeetsTheScan) {
    const phantom::Head head;
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    GuideRecipe design;
    design.Shape.Samples = 130;
    design.Shape.Margins.fill(4);
    // Without an offset the guide's inner side would lie right on the scan, which is the hardest
    // case for keeping them apart; the second round adds noise as large as its offset.
    for (const auto& [noise, offset] : {std::pair(0., 0.f), {0.1, 0.1f}}) {
        const auto scan = MakeArch({.triangles = 100'000, .holes = 4, .noise = noise});
        design.Shape.Offset = offset;
        const auto guide =
            MakeSurgicalGuide(scan.get(), {{CircleOn(scan.get(), vec3f(gap->crest.data()), 11)}}, design);
        ASSERT_TRUE(guide) << guide.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(guide->get()));
        EXPECT_FALSE(Meet(guide->get(), scan.get())) << "noise " << noise;
    }
}

TEST(KeepOff, GivesWayToShredsThatStandUpFromAScan) {
    // What the scanner left at a border: it has no side that is above.
    constexpr float Gap = 0.05f, Height = 0.25f;
    // The first four points are a wall at x = 0 that faces +x. The last three are a shred that
    // stands on it at right angles, in the plane z = 0, and reaches out to x = 0.25.
    const std::array<vec3f, 7> points{
        {{0, -9, -9}, {0, 9, -9}, {0, 9, 9}, {0, -9, 9}, {0, -.2f, 0}, {0, .2f, 0}, {Height, 0, 0}}};
    vtkNew<vtkPoints> places;
    for (const vec3f& p : points) places->InsertNextPoint(p.data());
    vtkNew<vtkCellArray> triangles;
    for (const std::array<vtkIdType, 3>& ids : {std::array<vtkIdType, 3>{0, 1, 2}, {0, 2, 3}, {4, 5, 6}})
        triangles->InsertNextCell(3, ids.data());
    const xPolyDataPtr scan = MakePolyData(), body = MakePolyData();
    scan->SetPoints(places);
    scan->SetPolys(triangles);
    vtkNew<vtkSphereSource> ball;
    ball->SetRadius(3);
    // The ball's nearest point is 0.05 from the wall, just the gap, so only the shred reaches into
    // it, by 0.2.
    ball->SetCenter(3 + Gap, 0, 0);
    // An even number around and an odd one from pole to pole put a vertex at (0.05, 0, 0), right
    // in the shred's way.
    ball->SetThetaResolution(96);
    ball->SetPhiResolution(97);
    ball->Update();
    body->DeepCopy(ball->GetOutput());
    const double volume = body->ComputeVolume();
    // Without this the check after KeepOff could pass on meshes that never met.
    ASSERT_TRUE(Meet(body.get(), scan.get()));
    ASSERT_TRUE(KeepOff(body.get(), scan.get(), Gap));
    EXPECT_FALSE(Meet(body.get(), scan.get()));
    // The ball's volume is about 113, so less than half a percent may be lost or added: it gives
    // way only around the shred.
    EXPECT_NEAR(body->ComputeVolume(), volume, 0.5);

    // Around the end of a scan there is no way out.
    body->DeepCopy(ball->GetOutput());
    // The fresh copy undoes what KeepOff changed. Its centre moves to (0.05, 9, 0), right at the
    // wall's edge at y = 9, so that half of the ball lies past the end of the scan.
    for (vec3f& p : body->Points()) p += vec3f(-3, 9, 0);
    const Status off = KeepOff(body.get(), scan.get(), Gap);
    ASSERT_FALSE(off);
    EXPECT_NE(off.error().text.find("open edge"), std::string::npos) << off.error().text;
}

TEST(SurgicalGuide, HasABodyOverEachAreaOrOfAProsthesis) {
    const auto scan = MakeArch({.triangles = 100'000});
    const phantom::Head head;
    std::vector<GuideArea> areas;
    std::vector<xPolyDataPtr> bores;
    GuideRecipe design;
    design.Shape.Samples = 130;
    design.Shape.Margins.fill(4);
    // This runs before the loop below adds supports to the recipe, so the splint has neither
    // columns nor bores and can serve as a prosthesis.
    const xPolyDataPtr splint = [&] {
        const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
        return MakeSurgicalGuide(scan.get(), {{CircleOn(scan.get(), vec3f(gap->crest.data()), 11)}}, design).value();
    }();
    for (const int tooth : {36, 46}) {
        const auto gap = std::ranges::find(head.Truth().gaps, tooth, &phantom::GapTruth::fdi);
        ASSERT_NE(gap, head.Truth().gaps.end());
        const ml::vec3d crest(gap->crest.data()), up(gap->axis.data());
        areas.push_back({CircleOn(scan.get(), vec3f(crest), 9)});
        // The vector owns the cylinders. When it grows only the smart pointers move, so the plain
        // pointers in the supports stay valid.
        bores.push_back(MakeTube(crest - up * 20., crest + up * 20., 3.06f));
        design.Supports.push_back({.Name = std::to_string(tooth),
                                   .Sleeve = {crest + up * 9., -up, {1, 0, 0}, 9, 5},
                                   .Angle = 0.17,
                                   .Bores = {bores.back().get()}});
    }
    // The second one has a square column.
    GuideSupport& square = design.Supports[1];
    square.Outline = vtkSmartPointer<vtkPoints>::New();
    for (const auto& [x, y] : {std::pair(-4, -4), {-4, 4}, {4, 4}, {4, -4}}) square.Outline->InsertNextPoint(x, y, 0);
    // The outline reaches 4 from the axis and the wall adds 1, so the column's sides are 5 away
    // from it at the top.
    square.Wall = 1;
    // Half of 13 is 6.5, so a column that went by the diameter instead of the outline would be
    // seen at 6.2.
    square.Sleeve.Diameter = 13;
    const auto both = MakeSurgicalGuide(scan.get(), areas, design);
    ASSERT_TRUE(both) << both.error().text;
    EXPECT_EQ((*both)->GetNumberOfRegions(), 2);
    const GuideSleeve& sleeve = square.Sleeve;
    const auto top = [&, tree = (*both)->polygon_tree()](double aside) {
        // Taking out the part of Across that runs along the direction gives the sleeve's own x
        // axis, in which the outline is measured.
        const ml::vec3d x = normalized(sleeve.Across - sleeve.Direction * dot(sleeve.Across, sleeve.Direction));
        // The ray starts 10 outside the sleeve's outer end, so t - 10 is the depth below that end;
        // 40 stands for no hit.
        const auto hit = tree->first_hit({sleeve.Origin + x * aside - sleeve.Direction * 10., sleeve.Direction}, 0, 40);
        return hit ? hit.t - 10 : 40;
    };
    EXPECT_NEAR(top(4), 0, 0.3);
    EXPECT_GT(top(6.2), 1) << "a round one would reach that far";
    const auto finished = FinishGuide(both->get(), design.Supports, {}, {}, scan.get());
    ASSERT_TRUE(finished) << finished.error().text;
    EXPECT_EQ((*finished)->GetNumberOfRegions(), 2);

    // The splint covers only the region of tooth 36.
    EXPECT_FALSE(MakeProsthesisGuide(splint.get(), design)) << "46 stands beside it";
    // This destroys the second support, so `square` and `sleeve` must not be used from here on.
    design.Supports.resize(1);
    // The cast gives both entries one type, without which the list's type can't be deduced.
    for (xPolyData* const known : {static_cast<xPolyData*>(nullptr), scan.get()}) {
        design.Scan = known;
        const auto guide = MakeProsthesisGuide(splint.get(), design);
        ASSERT_TRUE(guide) << guide.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(guide->get()));
        EXPECT_FALSE(Meet(guide->get(), scan.get()));
        // It fits as before: nothing but the bore is missing from the underside.
        const auto teeth = scan->polygon_tree(), made = (*guide)->polygon_tree();
        // The sleeve's origin is 9 above the crest, so 9 along its direction leads back to the
        // crest.
        const ml::vec3f crest(design.Supports[0].Sleeve.Origin + design.Supports[0].Sleeve.Direction * 9.);
        int under = 0;
        for (const vec3f& p : splint->Points()) {
            // Limits are squared distances. Points within 0.3 of the scan make up the underside;
            // those closer than 7 to the crest are skipped, since the bore of radius 3.06 takes
            // material away there.
            if (!teeth->closest(p, 0.3f * 0.3f) || length(p - crest) < 7) continue;
            ++under;
            EXPECT_TRUE(made->closest(p, 1e-3f * 1e-3f));
        }
        // Makes sure that the loop really compared points and didn't skip nearly everything.
        EXPECT_GT(under, 500);
    }
}
