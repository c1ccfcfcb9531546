#include <gtest/gtest.h>

#include <random>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/mesh_boolean.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

xPolyDataPtr Placed(xPolyDataPtr mesh, const vec3f& by, float scale = 1) {
    for (vec3f& p : mesh->Points()) p = p * scale + by;
    mesh->PointsModified();
    return mesh;
}

double Volume(vtkPolyData* mesh) {
    double volume = 0;
    const auto points = ml::vtk::range::points(mesh);
    for (const auto& [a, b, c] : ml::vtk::range::triangles(mesh))
        volume += dot(ml::vec3d(points[a]), cross(ml::vec3d(points[b]), ml::vec3d(points[c]))) / 6;
    return volume;
}

/// Each edge is used as often in one direction as in the other.
bool IsClosed(vtkPolyData* mesh) {
    std::map<std::pair<long long, long long>, int> uses;
    for (const auto& t : ml::vtk::range::triangles(mesh))
        for (int i = 0; i < 3; ++i) {
            const auto a = t[i], b = t[(i + 1) % 3];
            uses[std::minmax(a, b)] += a < b ? 1 : -1;
        }
    return std::all_of(uses.begin(), uses.end(), [](const auto& edge) { return edge.second == 0; });
}

double VolumeOf(TBoolean operation, xPolyData* first, xPolyData* second) {
    const auto result = MakePolyData();
    const auto [done, why] = xMeshLibrary::Boolean(first, second, result.get(), nullptr, operation, false, {}, false,
                                                   true, nullptr, true, 1);
    EXPECT_TRUE(done) << why.toStdString();
    EXPECT_TRUE(IsClosed(result.get()));
    return Volume(result.get());
}

/// What holds for any two closed bodies.
void ExpectSound(xPolyData* first, xPolyData* second) {
    const double a = Volume(first), b = Volume(second), both = VolumeOf(BooleanIntersection, first, second);
    const double rounding = 1e-5 * (a + b);
    EXPECT_NEAR(VolumeOf(BooleanUnion, first, second), a + b - both, rounding);
    EXPECT_NEAR(VolumeOf(BooleanDifference, first, second), a - both, rounding);
    EXPECT_NEAR(VolumeOf(BooleanReverseDifference, first, second), b - both, rounding);
    EXPECT_NEAR(VolumeOf(BooleanSymmetricDifference, first, second), a + b - 2 * both, rounding);
}

}  // namespace

TEST(Boolean, CombinesBodiesThatShareFacesEdgesOrPoints) {
    const auto cube = MakeCube();
    const struct {
        vec3f by;
        float scale;
        double both;
    } cases[]{
        {{0, 0, 0}, 1, 1},       {{.5f, .5f, .5f}, 1, .125}, {{.5f, 0, 0}, 1, .5},
        {{.5f, .5f, 0}, 1, .25}, {{1, 0, 0}, 1, 0},          {{1, .5f, .25f}, 1, 0},
        {{1, 1, 0}, 1, 0},       {{1, 1, 1}, 1, 0},          {{.25f, .25f, 0}, .5f, .125},
        {{-1, -1, -1}, 3, 1},    {{5, 0, 0}, 1, 0},
    };
    for (const auto& [by, scale, both] : cases) {
        SCOPED_TRACE(testing::Message() << by.x << ' ' << by.y << ' ' << by.z << " x " << scale);
        const auto other = Placed(MakeCube(), by, scale);
        EXPECT_NEAR(VolumeOf(BooleanIntersection, cube.get(), other.get()), both, 1e-9);
        ExpectSound(cube.get(), other.get());
    }
}

TEST(Boolean, VolumesAddUpWhereverBodiesLie) {
    std::mt19937 random(3);
    std::uniform_real_distribution<float> place(-7, 7);
    for (int i = 0; i < 40; ++i) {
        SCOPED_TRACE(i);
        const vec3f by(place(random), place(random), place(random));
        ExpectSound(MakeBall(4 + i % 13, 8, {}, .5f).get(), MakeBall(3 + i % 17, 6, by, i % 3 * .4f).get());
    }
}

TEST(Boolean, StaysClosedThroughAChain) {
    const auto body = MakeBall(30);
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(-1, 1);
    for (int i = 0; i < 50; ++i) {
        SCOPED_TRACE(i);
        const vec3f by = normalized(vec3f(place(random), place(random), place(random))) * 9;
        const auto [done, why] =
            xMeshLibrary::Boolean(body.get(), MakeBall(9, 2, by).get(), body.get(), nullptr,
                                  i % 3 ? BooleanDifference : BooleanUnion, false, {}, false, true, nullptr, true, 1);
        ASSERT_TRUE(done) << why.toStdString();
        ASSERT_TRUE(IsClosed(body.get()));
    }
}
