/*
 * Tests the making and reshaping of curves: circles, thinned outlines, profiles, glyph outlines
 * and the ids of lines and triangles. Inputs are short lists of points written in place, and many
 * functions change those points, so expected values are worked out from the original shape. The
 * glyph test fills a FreeType slot by hand and therefore needs no font. Refused input is checked
 * by the returned false or by an empty or unchanged result.
 */
#include <ft2build.h>
#include <vtkIdTypeArray.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "VexelCAD/library/curves/meshes/MeshIds.h"
#include "VexelCAD/library/curves/meshes/OrderCurves.h"
#include "VexelCAD/library/curves/shape/GlyphOutlines.h"
#include "VexelCAD/library/curves/shape/InsideTests.h"
#include "VexelCAD/library/curves/shape/MakeCurves.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/curves/shape/Profiles.h"
#include "VexelCAD/library/curves/tests/curves.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using namespace xMeshLibrary;
using testing::ElementsAre;

TEST(MakeCurves, Circles) {
    const auto points = MakePoints({});
    const float center[3] = {1, 2, 3};
    Circle(points, center, 2, true, 4);
    // Five points come back for a count of 4: the centre first, then the circle from +y
    // counter-clockwise.
    EXPECT_THAT(Read(points), ElementsAre(vec3f(1, 2, 3), IsNear(vec3f(1, 4, 3), 1e-5), IsNear(vec3f(-1, 2, 3), 1e-5),
                                          IsNear(vec3f(1, 0, 3), 1e-5), IsNear(vec3f(3, 2, 3), 1e-5)));
    vtkNew<xPolyData> mesh;
    CurveFromPoints(points, mesh, true);
    EXPECT_TRUE(IsCurveClosed(mesh));
}

TEST(MakeCurves, Thinning) {
    const auto square = MakePoints({{0, 0, 5}, {0.5f, 0, 5}, {1, 0, 5}, {1, 0.00005f, 5}, {1, 1, 5}, {0, 1, 5}});
    // The point at 0.5 lies on a straight edge, and the one at 0.00005 is closer to its neighbour
    // than 0.0001. Both go, which leaves the four corners.
    CleanCurve2D(square, 10000, 0.0001f);
    EXPECT_EQ(square->GetNumberOfPoints(), 4);

    // Ten steps of 0.1 on each side put the corners at ids 0, 10, 20 and 30. Id 40 repeats the
    // first point.
    std::vector<vec3f> outline;
    for (int side = 0; side < 4; ++side)
        for (int i = 0; i < 10; ++i) {
            const float t = 0.1f * float(i);
            outline.push_back(side == 0   ? vec3f(t, 0, 0)
                              : side == 1 ? vec3f(1, t, 0)
                              : side == 2 ? vec3f(1 - t, 1, 0)
                                          : vec3f(0, 1 - t, 0));
        }
    outline.push_back(outline[0]);
    EXPECT_THAT(ComputeShapePreservingCurveControlIds(MakePoints(outline), 1e-3, 5), ElementsAre(0, 10, 20, 30, 40));
    // With 1 in place of 5 just the first id is left.
    EXPECT_THAT(ComputeShapePreservingCurveControlIds(MakePoints(outline), 1e-3, 1), ElementsAre(0));
    EXPECT_TRUE(ComputeShapePreservingCurveControlIds(MakePoints({}), 1e-3, 5).empty());
}

TEST(Profiles, KeepTheirAngles) {
    std::vector<vec3f> ellipse = Circle(40, 2);
    for (vec3f& p : ellipse) p.y /= 2;
    const auto profile = MakePoints(ellipse), round = MakePoints(Circle(40, 3)), one = MakePoints({{1, 2, 3}});
    // The angles are taken first, because the next call moves the same points.
    const auto angles = ComputeProfileAnglesByCenter(profile);
    ASSERT_TRUE(ApplyCylindricalProfileByAngles(profile, angles));
    for (std::size_t i = 0; i < ellipse.size(); ++i) {
        // The ellipse has half-axes 2 and 1. Its points move to radius 1 and keep their angles.
        EXPECT_NEAR(length(Read(profile)[i]), 1, 1e-3);
        EXPECT_NEAR(std::atan2(Read(profile)[i].y, Read(profile)[i].x), angles[i], 1e-3);
    }
    // An empty list of angles is accepted here. Points are 9 degrees apart, so point 5 lies at 45
    // degrees and keeps radius 3, while point 0 is drawn in to 2.393.
    ASSERT_TRUE(ApplyAngularProfileByAngles(round, {}, 0, 1));
    EXPECT_NEAR(length(Read(round)[5]), 3, 1e-3);
    EXPECT_NEAR(length(Read(round)[0]), 2.393, 1e-3);
    // One point makes no profile, and both functions refuse it.
    EXPECT_FALSE(ApplyCylindricalProfileByAngles(one, {}));
    EXPECT_FALSE(ApplyAngularProfileByAngles(one, {}, 0, 1));
}

TEST(Profiles, Taper) {
    const auto points = MakePoints({{1, 1, 0}, {1, 1, 1}, {1, 1, 2}});
    // Neither direction has unit length, and x leans towards up. The results show that heights
    // stay the same all the same.
    const double o[3] = {}, up[3] = {0, 0, 3}, x[3] = {5, 0, 1};
    ASSERT_TRUE(ApplyDirectionalTaperedScale(points, o, up, x, 2));
    // The scale grows from 1 at the lowest point to 2 at the highest; halfway, at height 1, it is
    // 1 + 0.5 = 1.5. It acts along x, so y stays 1.
    EXPECT_THAT(Read(points), ElementsAre(vec3f(1, 1, 0), vec3f(1.5f, 1, 1), vec3f(2, 1, 2)));
    // With both directions equal nothing is left across the axis to scale along.
    EXPECT_FALSE(ApplyDirectionalTaperedScale(points, o, up, up, 2));
}

TEST(InsideTests, OfCurvesAndMeshes) {
    const auto square = MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    // The first and last points are inside. The last is at height 7, so the test looks along the
    // normal and ignores height. Two of four give the share 0.5.
    const auto points = MakePoints({{0.5f, 0.5f, 0}, {2, 0.5f, 0}, {0.5f, 2, 0}, {0.25f, 0.75f, 7}});
    const float up[3] = {0, 0, 1};
    EXPECT_EQ(PercentageOfPointsInsideClosedCurve(points, square, up), 0.5f);
    // A share equal to the required one is enough, and the normal may be null.
    EXPECT_TRUE(AreAllPointsInsideClosedCurve(points, square, nullptr, 0.5f));
    EXPECT_FALSE(AreAllPointsInsideClosedCurve(points, square, nullptr, 0.6f));
    EXPECT_TRUE(IsAtLeastOnePointInsideClosedCurve(points, square));
    // Two points enclose no area.
    EXPECT_FALSE(IsAtLeastOnePointInsideClosedCurve(points, MakePoints({{0, 0, 0}, {1, 0, 0}})));

    const xPolyDataPtr probes =
        MakeMesh({{0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, 1.005f}, {3, 0.5f, 0.5f}, {0.1f, 0.2f, 0.3f}}, {});
    // Two probes are well inside the cube. The one 0.005 above its top and the one far away are
    // counted separately.
    EXPECT_THAT(AreMeshPointsInsideAnotherMesh(probes.get(), MakeCube().get()), ElementsAre(2, 1, 1));

    // One corner of the unit square may be lifted by 0.05 and still pass as flat, but not by 0.2.
    EXPECT_TRUE(ArePointsFlat(MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0.05f}})));
    EXPECT_FALSE(ArePointsFlat(MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0.2f}})));
}

TEST(GlyphOutlines, GoWithTheirHoles) {
    // A ring around a frame, a dot beside them, and a line without area.
    std::vector<FT_Vector> points;
    std::vector<short> ends;
    const auto square = [&](FT_Pos x, FT_Pos size) {
        points.insert(points.end(), {{x - size, -size}, {x - size, size}, {x + size, size}, {x + size, -size}});
        // FreeType stores the index of a contour's last point, not the number of its points.
        ends.push_back(static_cast<short>(points.size() - 1));
    };
    // The four squares are drawn in the same direction, so nesting has to tell a hole from an
    // outer outline: 80 is the hole of 100, and 40 the hole of 60.
    for (const FT_Pos size : {100, 80, 60, 40}) square(0, size);
    square(300, 10);
    points.insert(points.end(), {{0, 0}, {5, 5}});
    ends.push_back(static_cast<short>(points.size() - 1));
    std::vector<char> tags(points.size(), FT_CURVE_TAG_ON);
    // The second corner of the largest square becomes a control point, which turns that corner
    // into an arc.
    tags[1] = FT_CURVE_TAG_CONIC;
    FT_GlyphSlotRec slot{};
    slot.format = FT_GLYPH_FORMAT_OUTLINE;
    slot.outline.n_contours = static_cast<short>(ends.size());
    slot.outline.n_points = static_cast<short>(points.size());
    // The slot points into the vectors, so they mustn't grow from here on.
    slot.outline.points = points.data();
    slot.outline.tags = tags.data();
    slot.outline.contours = ends.data();

    const auto groups = BuildGlyphOutlineGroups(&slot, 8);
    // Two rings and the dot make three groups; the line of two points is dropped.
    ASSERT_EQ(groups.size(), 3u);
    EXPECT_EQ(groups[0].holes.size(), 1u);
    EXPECT_EQ(groups[1].holes.size(), 1u);
    EXPECT_TRUE(groups[2].holes.empty());
    // The arc's 8 steps add 8 points to the two remaining corners beside it, so 1 + 8 + 1 = 10.
    EXPECT_EQ(groups[0].outer->GetNumberOfPoints(), 10);
    EXPECT_EQ(Polygon2DArea(groups[1].holes[0].get()), 80 * 80);
    const float center[3] = {}, up[3] = {0, 0, 1};
    long long start;
    // Outer outlines and holes come out in opposite directions, although they were drawn alike.
    EXPECT_TRUE(PointsCWCCW(groups[1].outer.get(), center, up, nullptr, start));
    EXPECT_FALSE(PointsCWCCW(groups[1].holes[0].get(), center, up, nullptr, start));
    slot.format = FT_GLYPH_FORMAT_BITMAP;
    EXPECT_TRUE(BuildGlyphOutlineGroups(&slot, 8).empty());
    EXPECT_TRUE(BuildGlyphOutlineGroups(nullptr, 8).empty());
}

TEST(OrderCurves, JoinsEnds) {
    std::vector<vec3f> points;
    for (int i = 0; i < 10; ++i) points.emplace_back(float(i), 0.f, 0.f);
    const xPolyDataPtr mesh = MakeMesh(points, {});
    vtkNew<vtkCellArray> lines;
    // The pieces meet at 2, 5 and 7. The third runs backwards and has to be turned to follow on
    // from 7.
    const std::vector<std::vector<vtkIdType>> given{{5, 6, 7}, {0, 1, 2}, {9, 8, 7}, {2, 3, 4, 5}};
    for (const auto& line : given) lines->InsertNextCell(static_cast<vtkIdType>(line.size()), line.data());
    mesh->SetLines(lines);
    OrderCurves(mesh.get());
    const auto ids = mesh->Lines().ids();
    // Shared ends stay in both lines, so the 10 points give 13 ids.
    EXPECT_THAT(std::vector<long long>(ids.begin(), ids.end()), ElementsAre(0, 1, 2, 2, 3, 4, 5, 5, 6, 7, 7, 8, 9));
}

TEST(MeshIds, BuildBandsAndMeshes) {
    const xPolyDataPtr mesh = MakeCube();
    StripPolys(mesh.get(), 4);
    // Two rings of four points have four squares between them, which makes 8 triangles without
    // caps. The open band still counts as manifold.
    EXPECT_EQ(mesh->GetNumberOfPolys(), 8);
    EXPECT_EQ(mesh->Triangles()[0], (ml::triangle_ids{0, 4, 7}));
    EXPECT_TRUE(IsMeshManifold(mesh.get()));
    std::vector<long long> ids{1, 2, 3, 4, 5};
    ReverseIds(ids.data(), 5);
    // The first id keeps its place and the rest are reversed, so a closed curve keeps its start.
    EXPECT_THAT(ids, ElementsAre(1, 5, 4, 3, 2));

    vtkNew<vtkIdTypeArray> records;
    records->SetNumberOfComponents(4);
    // A record is the number of ids followed by the ids themselves.
    for (const vtkIdType id : {3, 0, 1, 2}) records->InsertNextValue(id);
    SetMeshPolysPoints(mesh->GetPoints(), records, mesh.get());
    EXPECT_EQ(mesh->GetNumberOfPolys(), 1);
    // Id 99 is beyond the cube's 8 points, so the call has to leave the earlier triangle 0, 1, 2.
    // Shifting that by 5 gives 5, 6, 7.
    records->SetValue(3, 99);
    SetMeshPolysPoints(mesh->GetPoints(), records, mesh.get());
    ShiftPointIds(mesh.get(), 5);
    EXPECT_EQ(mesh->Triangles()[0], (ml::triangle_ids{5, 6, 7}));
}
