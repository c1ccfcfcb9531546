/*
 * Checks the curve library: one-dimensional splines against VTK's own or against values worked out
 * by hand, then parametric curves, sampling, the search for a parameter and tangents along points.
 * The one-dimensional comparisons share the knots of one helper, while the parametric tests hand
 * over points with MakePoints and read many results back with Read. Failures show as return
 * values, as outputs left alone or as VTK error events, which a small counter collects. The tests
 * share only constant data, so their order doesn't matter.
 */
#include <vtkCallbackCommand.h>
#include <vtkCardinalSpline.h>
#include <vtkKochanekSpline.h>

#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/curves/splines/Tangents.h"
#include "VexelCAD/library/curves/splines/vtkCardinalSpline2.h"
#include "VexelCAD/library/curves/splines/vtkCubicSpline.h"
#include "VexelCAD/library/curves/splines/vtkKochanekSpline2.h"
#include "VexelCAD/library/curves/splines/vtkParametricHermiteSpline.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/curves/splines/xSplineInterpolation.h"
#include "VexelCAD/library/curves/tests/curves.h"

using namespace xMeshLibrary;
using testing::Each;
using testing::ElementsAre;

namespace {

// The test that goes through these points has its divisors, 5 when closed and 4 when open, written
// out for exactly five of them. The gaps grow from about 2.2 to 3.7, so parameters by length would
// differ from parameters by index.
const std::vector<vec3f> Zigzag{{0, 0, 0}, {1, 2, 0}, {3, 1, 1}, {4, 4, 0}, {7, 3, 2}};

template <class Spline>
void AddKnots(Spline* spline) {
    // The knots lie at 0, 1.2, 2.8, 4.8 and 7.2. The uneven gaps expose formulas that assume even
    // ones, and the tension test relies on the value 2 at 1.2.
    const double values[] = {0, 2, -1, 4, 3};
    for (int i = 0; i < 5; ++i) spline->AddPoint(i * (1 + 0.2 * i), values[i]);
}

vtkSmartPointer<vtkFloatArray> MakeArray(int size, double value) {
    const auto array = vtkSmartPointer<vtkFloatArray>::New();
    array->SetNumberOfTuples(size);
    array->Fill(value);
    return array;
}

/// Silences an object's errors and counts them.
class Errors {
public:
    explicit Errors(vtkObject* object) {
        m_observer->SetClientData(&count);
        // VTK takes a plain function pointer here, so the lambda can't capture and gets the
        // counter as client data. That is the address of a member, so the object has to stay in
        // place while errors can come.
        m_observer->SetCallback([](vtkObject*, unsigned long, void* data, void*) { ++*static_cast<int*>(data); });
        // VTK sends an error to its output window only if nobody observes this event.
        object->AddObserver("ErrorEvent", m_observer);
    }
    int count = 0;

private:
    vtkNew<vtkCallbackCommand> m_observer;
};

}  // namespace

TEST(SplinesPerPoint, WithoutValuesAreTheToolkitsOwn) {
    for (const int closed : {0, 1})
        for (const int constraint : {0, 1, 2, 3}) {
            vtkNew<vtkCardinalSpline> cardinal;
            vtkNew<vtkKochanekSpline> kochanek;
            vtkNew<vtkCardinalSpline2> cardinal2;
            vtkNew<vtkKochanekSpline2> kochanek2;
            // Zero tension has to give the plain cardinal spline; kochanek2 gets no array at all.
            cardinal2->SetDefaultTension(MakeArray(6, 0));
            for (vtkSpline* const spline :
                 std::initializer_list<vtkSpline*>{cardinal, kochanek, cardinal2, kochanek2}) {
                AddKnots(spline);
                spline->SetClosed(closed);
                spline->SetLeftConstraint(constraint);
                spline->SetRightConstraint(constraint);
                spline->SetLeftValue(0.5);
                spline->SetRightValue(-0.25);
            }
            // Starts before the first knot and ends past the last one at 7.2, so the behaviour
            // outside the knots is compared too.
            for (double t = -0.5; t < 9; t += 0.37) {
                EXPECT_NEAR(cardinal2->Evaluate(t), cardinal->Evaluate(t), 1e-9) << closed << constraint << t;
                EXPECT_NEAR(kochanek2->Evaluate(t), kochanek->Evaluate(t), 1e-9) << closed << constraint << t;
            }
        }
}

TEST(SplinesPerPoint, FullTensionIsFlatAtItsKnot) {
    vtkNew<vtkCardinalSpline2> cardinal;
    vtkNew<vtkKochanekSpline2> kochanek;
    cardinal->SetDefaultTension(MakeArray(5, 1));
    kochanek->SetDefaultTension(MakeArray(5, 1));
    for (vtkSpline* const spline : std::initializer_list<vtkSpline*>{cardinal, kochanek}) {
        AddKnots(spline);
        EXPECT_NEAR(spline->Evaluate(1.2), 2, 1e-12);
        // Any slope left at the knot would show: the chord to the next knot falls by 3 over 1.6,
        // which makes about 1.9e-4 over this step, far more than the tolerance.
        EXPECT_NEAR(spline->Evaluate(1.2 + 1e-4), 2, 1e-6);
        EXPECT_NEAR(spline->Evaluate(0.6), 1, 1e-12);
    }
}

TEST(CubicSpline, BothModesAndALineBetweenTwoPoints) {
    for (const bool slopes : {true, false}) {
        vtkNew<vtkCubicSpline> spline;
        spline->SetUseFirstDerivative(slopes);
        spline->Setyp1(1e30);
        spline->Setypn(1e30);
        spline->AddPoint(0, 0);
        spline->AddPoint(1, 1);
        EXPECT_NEAR(spline->Evaluate(0.25), 0.25, 1e-12);
        EXPECT_NEAR(spline->Evaluate(2), 2, 1e-12);
        // Added after an evaluation, so the spline has to compute its coefficients anew.
        spline->AddPoint(2, 0);
        // With no curvature at the ends, the second derivative at the middle knot is -3. Half way
        // up, that adds (0.125 - 0.5) * -3 / 6 = 0.1875 to the 0.5 of the straight line.
        EXPECT_NEAR(spline->Evaluate(0.5), 0.6875, 1e-12);
    }
}

TEST(ParametricSpline, GoesThroughItsPointsWithEveryKind) {
    for (int kind = SplineSCurve; kind <= SplineCardinalPerPoint + 1; ++kind)
        for (const int closed : {0, 1}) {
            vtkNew<xParametricSpline> spline;
            spline->SetSplineInterpolator(static_cast<TSplineInterpolation>(kind));
            spline->SetPoints(MakePoints(Zigzag));
            spline->SetClosed(closed);
            spline->SetParameterizeByLength(0);
            for (std::size_t i = 0; i < Zigzag.size(); ++i) {
                vec3f p;
                // A closed curve has a fifth piece back to the first point, so point 4 lies at 4 /
                // 5 = 0.8, and on an open curve at 4 / 4 = 1. This holds only while the parameter
                // doesn't go by length.
                spline->Evaluate(static_cast<double>(i) / (closed ? 5. : 4.), p.data());
                EXPECT_THAT(p, IsNear(Zigzag[i], 1e-5)) << kind << closed << i;
            }
            EXPECT_EQ(spline->GetSplineInterpolator(), kind);
        }
}

TEST(ParametricSpline, DegenerateCurvesHaveDefinedPoints) {
    const vec3f a(1, 2, 3), b(4, 2, 3);
    // Coinciding neighbours make pieces of no length, and coinciding ends do the same to the
    // closing piece of a closed curve.
    const std::vector<vec3f> cases[] = {{a}, {a, a}, {a, a, a, a}, {a, b}, {a, b, a}, {a, a, b, b, a}, {a, b, b, a, a}};
    for (const auto& points : cases)
        for (int kind = SplineSCurve; kind <= SplineCardinalPerPoint; ++kind)
            for (const int closed : {0, 1})
                for (const int byLength : {0, 1}) {
                    vtkNew<xParametricSpline> spline;
                    spline->SetSplineInterpolator(static_cast<TSplineInterpolation>(kind));
                    spline->SetPoints(MakePoints(points));
                    spline->SetClosed(closed);
                    spline->SetParameterizeByLength(byLength);
                    vtkNew<vtkPoints> samples;
                    SampleSpline(spline, 20, samples, false);
                    EXPECT_EQ(Read(samples)[0], a);
                    for (const vec3f& p : Read(samples)) {
                        // The points have x from 1 to 4, and a curve may swing out by 4 on either
                        // side. Comparisons with NaN are false, so NaN fails as well.
                        EXPECT_TRUE(p.x >= -3 && p.x <= 8) << p.x << " of kind " << kind;
                        EXPECT_FLOAT_EQ(p.y, 2);
                    }
                }
}

TEST(ParametricSpline, ReportsMissingPointsAndWritesNothing) {
    vtkNew<xParametricSpline> spline;
    const Errors errors(spline);
    vec3d p(7, 7, 7);
    spline->Evaluate(0.5, p.data());
    // An empty set of points is an error of its own, besides having had none set.
    spline->SetPoints(MakePoints({}));
    spline->Evaluate(0.5, p.data());
    EXPECT_EQ(p, vec3d(7, 7, 7));
    EXPECT_EQ(errors.count, 2);
}

TEST(ParametricSpline, TangentsPointAhead) {
    vtkNew<xParametricSpline> spline;
    spline->SetPoints(MakePoints(Circle(40, 5)));
    spline->ClosedOn();
    vec3d ahead, back;
    spline->EvaluateTangent(0.25, ahead.data());
    EXPECT_THAT(ahead, IsNear(vec3f(-1, 0, 0), 0.01));
    // This function and TangentAtPoint give the opposite direction to EvaluateTangent. Point 10 of
    // 40 below is the same quarter of the circle as 0.25.
    GetSplineTangentAtParamCoor(spline, 0.25, back.data(), 0.01);
    EXPECT_THAT(back, IsNear(vec3f(1, 0, 0), 0.01));
    TangentAtPoint(spline, 10, back.data(), 1001);
    EXPECT_THAT(back, IsNear(vec3f(1, 0, 0), 0.01));
}

TEST(HermiteSpline, FollowsPointsAndTangents) {
    vtkNew<vtkParametricHermiteSpline> spline;
    spline->SetPoints(MakePoints({{0, 0, 0}, {3, 4, 0}}));
    spline->SetTangents(MakePoints({{0, 1, 0}, {1, 0, 0}}));
    ASSERT_EQ(spline->Initialize(), 1);
    vec3d from, near, beyond;
    spline->Evaluate(0., from.data());
    spline->Evaluate(1e-5, near.data());
    spline->Evaluate(2., beyond.data());
    EXPECT_THAT(from, IsNear(vec3f(0, 0, 0), 1e-9));
    // The points are 5 apart, so 1e-5 of the parameter covers a length of 5e-5, and dividing by
    // that gives the unit tangent back.
    EXPECT_THAT(near / 5e-5, IsNear(vec3f(0, 1, 0), 1e-3));
    EXPECT_THAT(beyond, IsNear(vec3f(3, 4, 0), 1e-9));

    const Errors errors(spline);
    spline->SetTangents(MakePoints({{0, 1, 0}}));
    EXPECT_EQ(spline->Initialize(), 0);
    spline->SetTangents(MakePoints({{0, 1, 0}, {0, 1, 0}}));
    spline->SetPoints(MakePoints({{1, 1, 1}, {1, 1, 1}}));
    EXPECT_EQ(spline->Initialize(), 0);
    // Coinciding points have no length to go by, so they are accepted only with this switched off.
    spline->ParameterizeByLengthOff();
    EXPECT_EQ(spline->Initialize(), 1);
    EXPECT_EQ(errors.count, 2);
}

TEST(SampleSpline, LeavesOutTheEndAndKeepsOutputsWithoutInput) {
    const auto line = MakePoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}});
    vtkNew<vtkPoints> out;
    out->SetDataTypeToDouble();
    // The samples stand at 0, 1/4, 2/4 and 3/4 of the way, so the last point isn't among them.
    SampleSpline(line, 4, out, false, SplineCardinal, true, false);
    EXPECT_THAT(Read(out), ElementsAre(IsNear(vec3f(0, 0, 0), 1e-6), IsNear(vec3f(1, 0, 0), 1e-6),
                                       IsNear(vec3f(2, 0, 0), 1e-6), IsNear(vec3f(3, 0, 0), 1e-6)));
    SampleSpline(MakePoints({}), 9, out, false, SplineCardinal, true, false);
    SampleSpline(line, 0, out, false, SplineCardinal, true, false);
    EXPECT_EQ(out->GetNumberOfPoints(), 4);

    vtkNew<vtkPoints> serial, parallel;
    SampleSpline(line, 60000, serial, true, SplineCardinal, true, false);
    SampleSpline(line, 60000, parallel, true, SplineCardinal, true, true);
    // Compared exactly: dividing the work mustn't change even the last bit of a sample.
    EXPECT_EQ(Read(serial), Read(parallel));
}

TEST(SplineArgument, FindsTheParameterOfAPlace) {
    vtkNew<xSplineInterpolation> loop;
    loop->SetPoints(MakePoints(Circle(60, 5)));
    loop->ClosedOn();
    const float top[3] = {0, 6, 0};
    const auto [t, distance2] = GetSplineArgument(loop, top, 1000);
    EXPECT_NEAR(t, 0.25, 1e-3);
    EXPECT_NEAR(distance2, 1, 1e-3);

    vtkNew<xParametricSpline> line;
    line->SetSplineInterpolator(SplineCubic);
    line->SetPoints(MakePoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}));
    const float before[3] = {-1, 0, 0};
    int piece = -1;
    // The place lies before the start, so the parameter goes below 0 while the piece stays the
    // first.
    EXPECT_LT(GetSplineArgument(line, before, 100, &piece, false).first, 0);
    EXPECT_EQ(piece, 0);
}

TEST(EvaluateAtDistMapArgs, TellsWhichSampleLiesAtEachPoint) {
    vtkNew<xParametricSpline> spline;
    spline->SetSplineInterpolator(SplineCubic);
    spline->SetPoints(MakePoints({{0, 0, 0}, {10, 0, 0}, {13, 0, 0}}));
    vtkNew<vtkPoints> samples;
    std::vector<int> map;
    std::vector<float> parameters;
    EvaluateAtDistMapArgs(spline, samples, map, parameters, 0.999f, false);
    // The last entry, 12, equals the number of samples and so is no index into them. With the last
    // argument true, as below, it is the index of the last sample.
    EXPECT_THAT(map, ElementsAre(0, 9, 12));
    EXPECT_EQ(samples->GetNumberOfPoints(), 12);
    EXPECT_EQ(parameters.back(), 1);
    EXPECT_EQ(spline->GetParameterizeByLength(), 0);

    map.clear();
    parameters.clear();
    spline->ParameterizeByLengthOn();
    EvaluateAtDistMapArgs(spline, samples, map, parameters, 0.1f, true);
    ASSERT_EQ(map.size(), 3u);
    // With samples 0.1 apart the nearest is at most 0.05 away; the rest is slack.
    EXPECT_NEAR(Read(samples)[map[1]].x, 10, 0.06);
    EXPECT_EQ(map[2], samples->GetNumberOfPoints() - 1);

    map.clear();
    // The step is longer than the whole curve of 13, so all points fall to the first sample.
    EvaluateAtDistMapArgs(spline, samples, map, parameters, 100, true);
    EXPECT_THAT(map, Each(0));
}

TEST(Tangents, OfClosedCurvesAcrossAnAxis) {
    const auto circle = MakePoints(Circle(12, 5)), tangents = MakePoints(Circle(12, 1)),
               normals = MakePoints(Circle(12, 1));
    const float up[3] = {0, 0, 1};
    ComputeTangentsAndNormalsAlongAxis(circle, tangents, normals, up);
    EXPECT_THAT(Read(tangents)[0], IsNear(vec3f(0, 1, 0), 1e-6));
    EXPECT_THAT(Read(normals)[0], IsNear(vec3f(-1, 0, 0), 1e-6));
    float tangent[3];
    EXPECT_EQ(FindTangentInAxisPlane(circle, up, tangent), 0);
    EXPECT_EQ(FindTangentInAxisPlane(MakePoints({}), up, tangent), -1);
}

TEST(Tangents, AreNoLongerThanTheNextPointIsFar) {
    const auto points = MakePoints({{0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {5, 0, 0}});
    const auto tangents = MakePoints({{5, 0, 0}, {1, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    LimitHermiteTangentsToNeighborSpacing(points, tangents);
    // The first tangent shrinks from 5 to the gap of 2. The third becomes zero although its next
    // point is 3 away, because the point before it coincides: the gap on either side counts.
    EXPECT_THAT(Read(tangents), ElementsAre(vec3f(2, 0, 0), vec3f(), vec3f(), vec3f(0, 1, 0)));
}
