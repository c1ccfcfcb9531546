/*
 * Checks the vector, transform, polygon and array helpers with small inputs whose results can be
 * worked out by hand. Most transform tests send points through Image and compare them with
 * ExpectNear, so they judge what a transform does to space and not how its matrix was built.
 * Degenerate input, such as zero vectors, opposite directions and repeated corners, is mixed with
 * the ordinary cases.
 */
#include <gmock/gmock.h>
#include <vtkTransform.h>

#include "VexelCAD/library/math/Arrays.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/ml/vec3.h"

using namespace xMathLibrary;
using ml::vec3d;
using ml::vec3f;
using testing::ElementsAre;
using testing::FloatNear;

namespace {

void ExpectNear(const vec3d& a, const vec3d& b) {
    EXPECT_LT(distance(a, b), 1e-6) << a.x << " " << a.y << " " << a.z;
}

// The point is taken by value and overwritten in place, so the caller's copy stays as it was.
vec3d Image(vtkTransform* transform, vec3d p) {
    transform->TransformPoint(p.data(), p.data());
    return p;
}

TEST(Vectors, HandleDegenerateInput) {
    const auto angle = [](vec3d a, vec3d b) { return AngleBetweenVectors(a.data(), b.data()); };
    EXPECT_DOUBLE_EQ(angle({1, 0, 0}, {0, 2, 0}), M_PI / 2);
    EXPECT_DOUBLE_EQ(angle({1, 0, 0}, {-3, 0, 0}), M_PI);
    EXPECT_EQ(angle({0, 0, 0}, {1, 1, 1}), 0);

    // Starting at 7 shows that the failing call below really writes zeros into its output.
    vec3d out(7, 7, 7), tiny(1e-17, 0, 0), up(0, 0, 5), slanted(1, 0, 1);
    EXPECT_FALSE(NormalizeAxis(tiny.data(), out.data()));
    EXPECT_EQ(out, vec3d());
    // Nothing is left of a vector parallel to the normal, so there is no direction to return. The
    // slanted one, (1, 0, 1), loses its part along z and becomes (1, 0, 0).
    EXPECT_FALSE(NormalizeAxisInPlane(up.data(), up.data(), out.data()));
    EXPECT_TRUE(NormalizeAxisInPlane(slanted.data(), up.data(), out.data()));
    ExpectNear(out, {1, 0, 0});
    vec3d normal(0, 3, 4);
    EXPECT_FALSE(NormalizePlaneNormal(normal.data(), 5.));
    ExpectNear(normal, {0, 0.6, 0.8});

    const vec3d zero, x(1, 1, 0), way(2, 0, 0), shortWay(0.1, 0, 0);
    // The result is measured in lengths of the direction vector: (1, 1, 0) times (2, 0, 0) is 2,
    // divided by the squared length 4 gives 0.5.
    EXPECT_EQ(ProjectPointToLine(x.data(), zero.data(), way.data(), out.data()), 0.5);
    // The direction is 0.1 long and the last argument is the limit it must exceed. A limit on the
    // squared length, 0.01, would refuse the 0.09 below as well.
    EXPECT_FALSE(TryProjectPointToLine(x.data(), zero.data(), shortWay.data(), out.data(), 0.1));
    EXPECT_TRUE(TryProjectPointToLine(x.data(), zero.data(), shortWay.data(), out.data(), 0.09));
}

TEST(Transforms, TurnDirectionsOntoEachOther) {
    // Equal and opposite pairs matter here, since their cross product is zero and gives no axis to
    // turn about. The longer vectors show that length plays no part.
    const vec3d directions[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}, {1, 2, 3}, {-1, -2, -3}, {0.1, -5, 0}};
    for (const vec3d& from : directions)
        for (const vec3d& to : directions) {
            vtkNew<vtkTransform> turn;
            Vector2VectorTransformation(from.data(), to.data(), turn.GetPointer());
            ExpectNear(Image(turn, normalized(from)), normalized(to));
            // A reflection could also carry one direction onto the other; its determinant would be
            // -1.
            EXPECT_NEAR(turn->GetMatrix()->Determinant(), 1, 1e-9);
        }
    const vec3d x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), minusY(0, -1, 0);
    vtkNew<vtkTransform> both;
    Vectors2VectorsTransformation(x.data(), y.data(), z.data(), minusY.data(), both.GetPointer());
    ExpectNear(Image(both, x), z);
    ExpectNear(Image(both, y), minusY);

    // The move by 5 along x sits in the last column, row by row at index 3. A quarter turn from x
    // to y, applied afterwards, carries it to index 7.
    float matrix[16] = {1, 0, 0, 5, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    Vector2VectorMatrix(x.data(), y.data(), matrix);
    EXPECT_THAT(matrix[7], FloatNear(5, 1e-6f)) << "the rotation comes after the move";
}

TEST(Transforms, AreTakenApart) {
    vtkNew<vtkTransform> source;
    // By default VTK puts each new step before the earlier ones, so a point is scaled first, then
    // turned, then moved.
    source->Translate(1, 2, 3);
    source->RotateZ(30);
    source->Scale(2, 2, 2);
    vtkNew<vtkTransform> pure, back;
    PureTransform(source, pure);
    ExpectNear(Image(pure, {1, 0, 0}), {std::cos(M_PI / 6), 0.5, 0});
    World2ZeroWorldTransform(source, back);
    // Undoing the rotation alone brings the point back, so neither the scale nor the move of the
    // source may remain in either transform.
    ExpectNear(Image(back, Image(pure, {1, 2, 3})), {1, 2, 3});
    vtkNew<vtkTransform> identity, between;
    PureTransform(identity, source, between);
    ExpectNear(Image(between, {0, 1, 0}), Image(pure, {0, 1, 0}));

    vtkNew<vtkMatrix4x4> scale, rotation, translation, product;
    DecomposeAffineMatrix(source->GetMatrix(), scale, rotation, translation);
    vtkMatrix4x4::Multiply4x4(translation, rotation, product);
    // VTK allows the output matrix to be one of the inputs, so product can be extended in place.
    vtkMatrix4x4::Multiply4x4(product, scale, product);
    EXPECT_TRUE(AreMatricesEqual(product, source->GetMatrix(), 1e-12));
    EXPECT_FALSE(IsIdentity(rotation));

    vtkNew<vtkTransform> mirror;
    MirrorTransform(identity, mirror);
    ExpectNear(Image(mirror, {1, 2, 3}), {1, 2, -3});
    const vec3d point(1, 2, 3), axis(0, 0, 1);
    vtkNew<vtkTransform> toZero;
    PointAxis2ZeroZTransformation(point.data(), axis.data(), toZero.GetPointer());
    ExpectNear(Image(toZero, point), {});
}

TEST(Transforms, MovePointsAndNormalsBothWays) {
    vtkNew<vtkTransform> stretch;
    stretch->Translate(1, 0, 0);
    stretch->Scale(2, 1, 1);
    std::vector<vec3f> points{{1, 1, 0}, {0, 0, 0}};
    xMeshLibrary::TransformPoints(points[0].data(), 2, stretch, false);
    EXPECT_THAT(points, ElementsAre(vec3f(3, 1, 0), vec3f(1, 0, 0)));
    xMeshLibrary::TransformPoints(points[0].data(), 2, stretch, true);
    EXPECT_THAT(points, ElementsAre(vec3f(1, 1, 0), vec3f(0, 0, 0)));
    xMeshLibrary::TransformNormals(points[0].data(), 2, stretch, false);
    // The points serve as normals here. They go through the inverse transpose, so (1, 1, 0)
    // becomes (0.5, 1, 0), which points along (1, 2, 0). The zero normal must stay zero and not
    // turn into NaN.
    ExpectNear(vec3d(points[0]), normalized(vec3d(1, 2, 0)));
    EXPECT_EQ(points[1], vec3f());
}

TEST(Polygons, TellHowMuchRoomIsInside) {
    // An angle, with a corner twice.
    const std::vector<vec3f> angle{{0, 0, 5}, {4, 0, 0}, {4, 2, 0}, {2, 2, 0}, {2, 2, 0}, {2, 4, 0}, {0, 4, 0}};
    const struct {
        vec3f place;
        double room;
    } cases[] = {{{1, 1, 9}, 1}, {{1, 2, 0}, 1}, {{3, 3, 0}, -1}, {{5, 2, 0}, -1}, {{-3, -4, 0}, -5}, {{4, 1, 0}, 0}};
    // Room is the distance to the nearest edge in the xy plane, negative outside and 0 on the
    // edge; z is ignored. For (-3, -4) the nearest place is the corner (0, 0), hence -5.
    for (const auto& [place, room] : cases)
        EXPECT_NEAR(ml::geom::room_inside(angle, place), room, 1e-6) << place.x << ' ' << place.y;
}

TEST(Arrays, AreSmoothedInACircle) {
    float peak[] = {9, 0, 0, 0, 0, 0}, flat[] = {3, 3, 3, 3};
    xArrayLibrary::GaussianSmoothArray(peak, 6, 1, 1, 1);
    // Elements 5 and 1 are both next to element 0 in the circle, so they get equal shares, and the
    // three together keep the whole 9.
    EXPECT_FLOAT_EQ(peak[5], peak[1]);
    EXPECT_FLOAT_EQ(peak[0] + peak[1] + peak[5], 9);
    xArrayLibrary::GaussianSmoothArray(flat, 4, 2, 3, 1);
    EXPECT_FLOAT_EQ(flat[2], 3);
}

}  // namespace
