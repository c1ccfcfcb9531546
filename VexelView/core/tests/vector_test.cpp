/*
 * Pins down the conventions of the vector helpers, which work on plain arrays: the signs of
 * angles, the return codes, and which arguments are changed in place. The cases are chosen so that
 * the results can be checked by hand.
 */
#include <gmock/gmock.h>

#include <QRectF>
#include <numbers>

#include "VexelView/core/VectorMath.h"

using namespace planner;
using testing::DoubleNear;
using testing::ElementsAre;

static constexpr double quarter = std::numbers::pi / 2;

TEST(Vectors, TurnByTheNegativeAngleAndToLengthOne) {
    double axis[3] = {0, 0, 5}, matrix[12], v[3] = {3, 0, 0}, out[3];
    // The axis comes in with length 5 and is brought to length one in place.
    GetRotationMatrix(axis, quarter, matrix);
    EXPECT_THAT(axis, ElementsAre(0, 0, 1));
    EXPECT_NEAR(matrix[4], 1, 1e-12) << "the matrix itself is right-handed";
    RotateVectorCopy(v, matrix, out);
    // The vector had length 3, yet the result has length one, and x goes to -y although the matrix
    // would take it to +y.
    EXPECT_THAT(out, ElementsAre(DoubleNear(0, 1e-12), DoubleNear(-1, 1e-12), 0));
    double point[3] = {5, 1, 7}, centre[3] = {1, 1, 7};
    RotatePoint(point, quarter, axis, centre, out);
    // A point keeps its distance: the offset (4, 0, 0) from the centre turns into (0, -4, 0), and
    // adding the centre gives (1, -3, 7).
    EXPECT_THAT(out, ElementsAre(DoubleNear(1, 1e-12), DoubleNear(-3, 1e-12), 7));
    double none[3] = {0, 0, 1e-7};
    matrix[0] = 42;
    // An axis as short as 1e-7 counts as none, and the matrix is left as it was; the 42 shows it.
    GetRotationMatrix(none, 1, matrix);
    EXPECT_EQ(matrix[0], 42);
}

TEST(Vectors, ProductHasLengthOneUnlessItVanishes) {
    double x[3] = {4, 0, 0}, y[3] = {0, 3, 0}, out[3];
    VectorProd(x, y, out);
    EXPECT_THAT(out, ElementsAre(0, 0, 1));
    // The output may be one of the inputs. Parallel vectors give zero, not a division by zero
    // length.
    VectorProd(x, x, x);
    EXPECT_THAT(x, ElementsAre(0, 0, 0));
    EXPECT_FALSE(Normalize(x));
}

TEST(Vectors, AnglesHaveTheirSigns) {
    double x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, up[3] = {0, 0, 1}, down[3] = {0, 0, -1}, origin[3] = {0, 0, 0};
    EXPECT_NEAR(GetAngle(x, y, up), quarter, 1e-12);
    EXPECT_NEAR(GetAngle(x, y, down), -quarter, 1e-12);
    double p[3] = {7, 7, 0};
    // With an origin given, the sign is the reverse of the form above: p lies 45 degrees from x
    // towards y, and about the same axis that now counts as negative.
    EXPECT_NEAR(GetAngle(x, p, origin, up), -quarter / 2, 1e-12);
    EXPECT_NEAR(GetAngle(x, p, origin, down), quarter / 2, 1e-12);
}

TEST(Vectors, PlaneTellsHowASegmentMissesIt) {
    const double normal[3] = {0, 0, 1}, plane[3] = {0, 0, 5};
    struct Case {
        double a[3], b[3];
        int result;
        double z;
    };
    // The plane is z = 5. A segment that crosses or touches it gives 0, one above it 1 and one
    // below it -1, and in these slanted or upright cases the point is where the extended line
    // meets the plane. A parallel segment gives 2 within the plane and -2 beside it. The last case
    // has no length and gives back its own point.
    const Case cases[] = {{{0, 0, 0}, {2, 0, 10}, 0, 5}, {{0, 0, 6}, {0, 0, 9}, 1, 5},  {{0, 0, 1}, {0, 0, 4}, -1, 5},
                          {{0, 0, 5}, {1, 0, 5}, 2, 5},  {{0, 0, 1}, {4, 0, 1}, -2, 0}, {{0, 0, 5}, {1, 0, 9}, 0, 5},
                          {{0, 0, 9}, {0, 0, 9}, 1, 9}};
    for (const Case& c : cases) {
        // Zeroed for each case, so that the -2 case can show that the output stays untouched.
        double out[3] = {0, 0, 0};
        EXPECT_EQ(Plane_Line_Intersect(normal, plane, c.a, c.b, out), c.result);
        EXPECT_NEAR(out[2], c.z, 1e-9);
    }
}

TEST(Vectors, CutShapes) {
    double p1[3], p2[3], both[6];
    const double a[3] = {10, 10, 0}, b[3] = {20, 10, 0}, above[3] = {10, -5, 0}, beside[3] = {20, -5, 0};
    EXPECT_EQ(Line_Rect_Intersect(a, b, QRectF(0, 0, 99, 49), p1, p2), 1);
    // The two points fix an endless line: they span x = 10 to 20, but the cut runs from edge to
    // edge.
    EXPECT_THAT(std::vector({p1[0], p1[1], p2[0], p2[1]}), ElementsAre(0, 10, 99, 10));
    EXPECT_EQ(Line_Rect_Intersect(above, beside, QRectF(0, 0, 99, 49), p1, p2), 0);
    EXPECT_EQ(Line_Rect_Intersect(a, a, QRectF(0, 0, 99, 49), p1, p2), 0);

    const double lying[4][3] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
    const double standing[4][3] = {{1, 1, -1}, {1, 1, 1}, {1, 3, 1}, {1, 3, -1}};
    ASSERT_EQ(Rect_Rect_Intersect(lying, standing, p1, p2), 1);
    // The planes meet in the line x = 1, z = 0. One square covers y from 0 to 2, the other from 1
    // to 3, which leaves 1 to 2; the sum of both y is 3 whichever end comes first.
    EXPECT_NEAR(Distance(p1, p2), 1, 1e-9);
    EXPECT_NEAR(p1[1] + p2[1], 3, 1e-9);
    EXPECT_EQ(Rect_Rect_Intersect(lying, lying, p1, p2), 0);

    const double x[3] = {1, 0, 0}, z[3] = {0, 0, 1}, centre[3] = {0, 0, 0}, off[3] = {3, 0, 0}, out[3] = {6, 0, 0};
    ASSERT_EQ(Plane_Circle_Intersect(x, off, z, centre, 5, both), 1);
    EXPECT_NEAR(both[0], 3, 1e-9);
    // At distance 3 from the centre of a circle of radius 5, half the chord is 4. The order of the
    // two points is left open.
    EXPECT_NEAR(std::abs(both[1]), 4, 1e-9);
    EXPECT_EQ(Plane_Circle_Intersect(x, out, z, centre, 5, both), 0);

    const double u[3] = {1, 1, 0}, v[3] = {0, 1, 3}, w[3] = {2, 5, 9};
    // Solves 2 * u + 3 * v = w. The three pairs of rows have determinants of size 1, 3 and 3.
    EXPECT_EQ(SolveLin(u, v, w, both), 3) << "the largest determinant";
    EXPECT_THAT(std::vector(both, both + 2), ElementsAre(2, 3));
    const double backwards[3] = {-1, 0, 0}, point[3] = {3, 1, 1}, dims[3] = {10, 10, 10};
    GetEdgePoints(backwards, point, dims, p1, p2);
    // The first point is where the line enters the box when followed along its direction, so going
    // backwards it lies at x = 10.
    EXPECT_THAT(std::vector({p1[0], p2[0]}), ElementsAre(10, 0));
}

TEST(Vectors, KnowTheJaw) {
    const double curve[5][3] = {{-20, 0, 0}, {-10, 15, 0}, {0, 20, 0}, {10, 15, 0}, {20, 0, 0}};
    const double point[3] = {5, 30, 0}, towards[3] = {0, 1, 0};
    double hit[3];
    // The line x = 5 meets the stretch from point 2 to point 3 halfway, at y = 17.5. The hit lies
    // behind the start as seen along the direction, and still counts.
    EXPECT_EQ(ShootTheCurve(towards, point, curve, 5, hit), 2);
    EXPECT_THAT(hit, ElementsAre(5, 17.5, 0));
    EXPECT_EQ(ShootTheCurve(towards, point, curve, 0, hit), -1);
    EXPECT_EQ(ShootTheCurve(towards, point, curve, 2, hit), 0);

    const double axis[3] = {0, 0.6, 0.8}, normal[3] = {0, 1, 0}, origin[3] = {0, 0, 0};
    ProjectMaxillaMandibla(origin, axis, normal, origin, hit);
    // Without the normal's share the axis is (0, 0, 0.8); the expected point lies one unit from
    // the origin the opposite way.
    EXPECT_THAT(hit, ElementsAre(0, 0, -1));
    double left[3] = {-1, 0, 0}, other[3] = {0, 1, 0};
    EXPECT_EQ(GetBLOrientation(origin, left, nullptr, other), -1);
    // The answer -1 comes with the vector itself reversed in place.
    EXPECT_EQ(left[0], 1);
    EXPECT_EQ(GetBLOrientation(origin, other, nullptr, left), 0);

    double table[] = {1, 2, 3, 9, 7, 8, 0, 0, 0};  // three rows of three
    // The last argument picks a row: 1 means ascending, 0 unsorted, 2 all equal.
    EXPECT_EQ(CheckSorted(table, 3, 0), 1);
    EXPECT_EQ(CheckSorted(table, 3, 1), 0);
    EXPECT_EQ(CheckSorted(table, 3, 2), 2);
    BubleSort(table, 3, 1);
    // Row 1 is the key and whole columns move with it: the column 1, 9, 0 goes from first to last.
    EXPECT_THAT(table, ElementsAre(2, 3, 1, 7, 8, 9, 0, 0, 0));
}
