/*
 * Checks search trees over triangles, points and segments, the larger cases mostly against plain
 * loops that try every element. The parameterized tests run on four meshes and take the tree from
 * the mesh itself; the others use small cases with known answers or compare two trees. What is
 * named distance2 is squared, and so are the limits given to closest, while close_pairs and within
 * take plain distances.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/ml/triangle_distance.h"
#include "VexelCAD/library/tests/shapes.h"

using namespace ml;
using testing::ElementsAreArray;
using testing::FloatNear;

namespace {

/// Triangles of all sizes and directions, some of them flat, in no order.
xPolyDataPtr Soup() {
    const auto points = RandomPoints(900, 10);
    std::vector<triangle_ids> triangles;
    for (long long i = 0; i < 900; i += 3) triangles.push_back({i, i + 1, i + 2});
    triangles.push_back({0, 0, 1});
    triangles.push_back({5, 5, 5});
    return MakeMesh(points, triangles);
}

struct Corners {
    vec3f a, b, c;
};
Corners At(xPolyData& mesh, std::size_t i) {
    const auto [a, b, c] = mesh.Triangles()[i];
    return {mesh.Points()[a], mesh.Points()[b], mesh.Points()[c]};
}

// The parameter is a function, so each test makes its own mesh. Members are initialized in the
// order they are declared: mesh has to stay first, as count and tree are read from it.
class Trees : public testing::TestWithParam<xPolyDataPtr (*)()> {
protected:
    xPolyDataPtr mesh = GetParam()();
    std::size_t count = mesh->Triangles().size();
    std::shared_ptr<const rtree::triangles> tree = mesh->polygon_tree();
};

INSTANTIATE_TEST_SUITE_P(Meshes, Trees,
                         testing::Values(
                             Soup, [] { return MakeBall(24, 8, {}, 0.5f); }, MakeCube,
                             [] {
                                 return MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
                             }));

TEST_P(Trees, FindTheNearestSurfacePointAsASearchOfAllDoes) {
    for (const vec3f& q : RandomPoints(300, 15, 2)) {
        float best = rtree::Anywhere;
        for (std::size_t i = 0; i < count; ++i) {
            const auto [a, b, c] = At(*mesh, i);
            best = std::min(best, distance(q, geom::closest_point_on_triangle(q, a, b, c).point));
        }
        const rtree::closest_point found = tree->closest(q);
        ASSERT_TRUE(found);
        EXPECT_THAT(std::sqrt(found.distance2), FloatNear(best, 2e-5f));
        EXPECT_THAT(distance(q, found.point), FloatNear(best, 2e-5f));
        // Triangles that share an edge or corner can be equally near, so the id isn't compared
        // with one from the loop: its triangle only has to be as near.
        const auto [a, b, c] = At(*mesh, found.id);
        EXPECT_THAT(distance(q, geom::closest_point_on_triangle(q, a, b, c).point), FloatNear(best, 2e-5f));
        // The limit is squared too: with the surface 2 away it is 3.96 instead of 4, just too
        // little to reach it.
        EXPECT_FALSE(tree->closest(q, best * best * 0.99f));
    }
}

TEST_P(Trees, FindEveryCrossingOfARay) {
    const auto points = RandomPoints(600, 12, 3);
    for (std::size_t i = 0; i < points.size(); i += 2) {
        const rtree::ray ray{vec3d(points[i]), vec3d(points[i + 1] - points[i])};
        std::vector<int> expected;
        for (std::size_t t = 0; t < count; ++t) {
            const auto [a, b, c] = At(*mesh, t);
            const vec3d n = cross(vec3d(b) - vec3d(a), vec3d(c) - vec3d(a));
            // A flat triangle has a zero normal, and 0 / 0 gives NaN. That fails the comparison
            // below, so no crossing is expected there.
            const double along = dot(vec3d(a) - ray.origin, n) / dot(ray.direction, n);
            const vec3d x = ray.origin + ray.direction * along;
            const auto side = [&](const vec3f& p, const vec3f& q) {
                return dot(n, cross(vec3d(q) - vec3d(p), x - vec3d(p)));
            };
            // The normal follows the order of the corners, so the inner side of each edge is
            // positive whichever way the triangle faces the ray.
            if (along >= 0 && side(a, b) > 0 && side(b, c) > 0 && side(c, a) > 0) expected.push_back(int(t));
        }
        const std::vector<rtree::ray_hit> hits = tree->hits(ray);
        std::vector<int> ids;
        for (const auto& hit : hits) ids.push_back(hit.id);
        EXPECT_THAT(ids, testing::UnorderedElementsAreArray(expected));
        EXPECT_EQ(tree->first_hit(ray).id, hits.empty() ? -1 : hits[0].id);
        EXPECT_TRUE(hits.empty() || !tree->first_hit(ray, 0, hits[0].t * 0.999));
    }
}

TEST_P(Trees, FindEveryPairOfTrianglesWithinADistance) {
    const xPolyDataPtr other = MakeBall(9, 7, {3, 2, 1});
    for (const float limit : {0.f, 0.3f}) {
        rtree::id_pairs expected;
        for (std::size_t i = 0; i < count; ++i)
            for (std::size_t k = 0; k < other->Triangles().size(); ++k) {
                const auto p = At(*mesh, i), q = At(*other, k);
                if (geom::triangle_distance2({vec3d(p.a), vec3d(p.b), vec3d(p.c)},
                                             {vec3d(q.a), vec3d(q.b), vec3d(q.c)}) <= double(limit) * limit)
                    expected.emplace_back(int(i), int(k));
            }
        // The order counts here: pairs come sorted by the first id, then by the second, as the
        // loops make them.
        EXPECT_THAT(tree->close_pairs(*other->polygon_tree(), limit), ElementsAreArray(expected)) << limit;
    }
}

TEST(TriangleTree, FollowsMovedPoints) {
    const xPolyDataPtr mesh = MakeBall(16), moved = MakeBall(16, 12, {1, 2, 3}, 1);
    const rtree::triangles tree = mesh->polygon_tree()->moved(moved->Points(), moved->Triangles());
    for (const vec3f& q : RandomPoints(200, 20, 4))
        EXPECT_FLOAT_EQ(tree.closest(q).distance2, moved->polygon_tree()->closest(q).distance2);
}

TEST(TriangleTree, TellsWhereOnATriangleAPointLies) {
    using geom::feature;
    const xPolyDataPtr mesh = MakeMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, {{0, 1, 2}});
    const auto tree = mesh->polygon_tree();
    // The legs of 4 lie along x and y. So (3, 3, 0) is beyond the slanted edge and comes back to
    // (2, 2, 0) on bc, while (1, 1, 3) drops straight onto the inside.
    const std::pair<vec3f, feature> cases[] = {{{-1, -1, 2}, feature::corner_a}, {{5, -1, 0}, feature::corner_b},
                                               {{0, 9, 1}, feature::corner_c},   {{2, -1, 0}, feature::edge_ab},
                                               {{3, 3, 0}, feature::edge_bc},    {{-1, 2, 0}, feature::edge_ca},
                                               {{1, 1, 3}, feature::inside}};
    for (const auto& [q, where] : cases) EXPECT_EQ(tree->closest(q).where, where) << q.x << " " << q.y;
}

TEST(RaysThroughEdges, NeverSlipThroughAClosedMesh) {
    const xPolyDataPtr ball = MakeBall(20);
    const auto tree = ball->polygon_tree();
    const auto points = ball->Points();
    // At corners and edges a ray could pass between two triangles. Each target is at t = 1, so
    // looking from 0.5 on leaves room for rounding on either side of it.
    for (const auto& [a, b, c] : ball->Triangles())
        for (const vec3f& target : {points[a], (points[a] + points[b]) * 0.5f, (points[b] + points[c]) * 0.5f})
            EXPECT_TRUE(tree->first_hit({{0.1, 0.2, 0.3}, vec3d(target) - vec3d(0.1, 0.2, 0.3)}, 0.5));
}

TEST(PointTree, FindsNearestPointsAndThoseInReach) {
    const auto points = RandomPoints(2000, 10);
    const rtree::points tree(points);
    for (const vec3f& q : RandomPoints(200, 12, 5)) {
        std::vector<int> inReach;
        float best = rtree::Anywhere;
        for (int i = 0; i < int(points.size()); ++i) {
            best = std::min(best, distance2(q, points[i]));
            // The tree is asked for a reach of 2, not its square, and counts a point right at that
            // distance.
            if (distance2(q, points[i]) <= 4) inReach.push_back(i);
        }
        EXPECT_EQ(tree.closest(q).distance2, best);
        EXPECT_FALSE(tree.closest(q, best)) << "a point at the limit is too far";
        EXPECT_THAT(tree.within(q, 2), ElementsAreArray(inReach));
    }
    rtree::id_pairs pairs;
    for (int i = 0; i < int(points.size()); ++i)
        for (int k = i + 1; k < int(points.size()); ++k)
            if (distance2(points[i], points[k]) <= 0.25f) pairs.emplace_back(i, k);
    EXPECT_THAT(tree.close_pairs(0.5f), ElementsAreArray(pairs));
}

TEST(SegmentTree, FindsTheCurveUnderTheMouse) {
    const std::vector<vec3f> points{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 0, 5}, {1, 0, 5}};
    const rtree::segments tree(points, std::vector<std::array<int, 2>>{{0, 1}, {1, 2}, {3, 4}});
    const auto picked = tree.closest(rtree::ray{{4, 1, 20}, {0, 0, -1}});
    // The ray passes at x = 4, y = 1: 1 from the first segment, 6 from the second, and the square
    // root of 10 from the third.
    EXPECT_EQ(picked.id, 0);
    EXPECT_EQ(picked.point, vec3f(4, 0, 0));
    EXPECT_FLOAT_EQ(picked.distance2, 1);
    // Upwards, no point of the ray is nearer than its start. From there the squared distance is
    // 235 to the third segment and 401 to the first.
    EXPECT_EQ(tree.closest(rtree::ray{{4, 1, 20}, {0, 0, 1}}).id, 2) << "only what lies ahead counts";
    EXPECT_EQ(tree.closest(vec3f(11, 11, 0)).where, geom::feature::corner_b);
}

TEST(EmptyTrees, FindNothing) {
    // Finding nothing gives a result that tests false, without points as well as with points that
    // no triangle uses.
    EXPECT_FALSE(rtree::points().closest({}));
    EXPECT_FALSE(rtree::triangles(std::vector<vec3f>{{1, 2, 3}}, {}).closest({}));
    EXPECT_TRUE(rtree::triangles().close_pairs(*MakeCube()->polygon_tree(), 1).empty());
    EXPECT_TRUE(MakePolyData()->polygon_tree()->hits({{}, {1, 0, 0}}).empty());
}

}  // namespace
