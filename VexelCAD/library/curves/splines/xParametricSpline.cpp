/*
 * Runs a curve in space through three coordinate splines whose class can be chosen.
 * SetSplineInterpolator() sets up the splines, and the setters for tension, continuity and bias
 * pass their values on to those of a fitting class. Since the setters keep nothing themselves, the
 * kind has to be chosen before them. The public Evaluate() and EvaluateTangent() forms lead to two
 * templates, one for positions and one for directions, and the second is built on the first.
 */
#include "VexelCAD/library/curves/splines/xParametricSpline.h"

#include <vtkCardinalSpline.h>
#include <vtkKochanekSpline.h>
#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/make_spline.h"
#include "VexelCAD/library/curves/splines/vtkCardinalSpline2.h"
#include "VexelCAD/library/curves/splines/vtkCubicSpline.h"
#include "VexelCAD/library/curves/splines/vtkKochanekSpline2.h"
#include "VexelCAD/library/curves/splines/xSCurveSpline.h"
#include "VexelCAD/library/ml/vec3.h"

vtkStandardNewMacro(xParametricSpline);

xParametricSpline::xParametricSpline() {
    SetSplineInterpolator(SplineCardinal);
}

void xParametricSpline::SetSplineInterpolator(TSplineInterpolation kind) {
    SplineInterpolator = kind;
    switch (kind) {
        case SplineSCurve:
            return SetSplines(MakeSpline<xSCurveSpline>);
        case SplineCardinal:
            return SetSplines(MakeSpline<vtkCardinalSpline>);
        case SplineCubic:
            return SetSplines(MakeSpline<vtkCubicSpline>);
        case SplineKochanekPerPoint:
            return SetSplines(MakeSpline<vtkKochanekSpline2>);
        case SplineCardinalPerPoint:
            return SetSplines(MakeSpline<vtkCardinalSpline2>);
        // A kind without a case of its own gets the toolkit's Kochanek spline, the one that takes
        // single numbers for tension, continuity and bias.
        default:
            return SetSplines(MakeSpline<vtkKochanekSpline>);
    }
}

namespace {

/// Calls set(spline) for the curve's splines that are of the class.
template <class Spline, class Set>
void ForSplines(xParametricSpline* curve, Set&& set) {
    // Splines of another class are passed over silently, so a setter that doesn't fit the chosen
    // kind has no effect.
    for (vtkSpline* const spline : {curve->GetXSpline(), curve->GetYSpline(), curve->GetZSpline()})
        if (auto* const own = Spline::SafeDownCast(spline)) set(own);
}

}  // namespace

// vtkKochanekSpline2 isn't derived from vtkKochanekSpline, so the splines with values per point
// ignore a single number.
void xParametricSpline::SetSplineTension(double tension) {
    ForSplines<vtkKochanekSpline>(this, [&](auto* spline) { spline->SetDefaultTension(tension); });
}
void xParametricSpline::SetSplineContinuity(double continuity) {
    ForSplines<vtkKochanekSpline>(this, [&](auto* spline) { spline->SetDefaultContinuity(continuity); });
}
void xParametricSpline::SetSplineBias(double bias) {
    ForSplines<vtkKochanekSpline>(this, [&](auto* spline) { spline->SetDefaultBias(bias); });
}
// Two classes take a tension per point, and a spline is at most one of them. The three coordinates
// get the same array.
void xParametricSpline::SetSplineTension(vtkDataArray* tension) {
    ForSplines<vtkKochanekSpline2>(this, [&](auto* spline) { spline->SetDefaultTension(tension); });
    ForSplines<vtkCardinalSpline2>(this, [&](auto* spline) { spline->SetDefaultTension(tension); });
}
// Continuity and bias go to the Kochanek class alone, as vtkCardinalSpline2 has just a tension.
void xParametricSpline::SetSplineContinuity(vtkDataArray* continuity) {
    ForSplines<vtkKochanekSpline2>(this, [&](auto* spline) { spline->SetDefaultContinuity(continuity); });
}
void xParametricSpline::SetSplineBias(vtkDataArray* bias) {
    ForSplines<vtkKochanekSpline2>(this, [&](auto* spline) { spline->SetDefaultBias(bias); });
}

// Scales u from 0 to 1 to the splines' own parameter: with a range of 8, a u of 0.25 becomes 2.
// For a float u the product is rounded to float again. If the curve isn't ready, the point stays
// as it was.
template <class U, class T>
void xParametricSpline::EvaluateAs(U u, T* point) {
    double p[3];
    if (!IsReady()) return;
    EvaluateAt(static_cast<U>(u * Range()), p);
    for (int i = 0; i < 3; ++i) point[i] = static_cast<T>(p[i]);
}

// The direction from a place just before u to one just after, so it points towards growing u,
// unlike Between in Tangents.cpp.
template <class U, class T>
void xParametricSpline::TangentAs(U u, T* tangent) {
    // EvaluateAs writes nothing when the curve isn't ready, and from and to would then be used
    // without values.
    if (!IsReady()) return;
    constexpr U Step = U(0.01);
    ml::vec3<U> from, to;
    // Near an end the step that would leave 0 to 1 is dropped: 0.5 compares 0.49 with 0.51, but
    // 0.005 compares 0.005 with 0.015.
    EvaluateAs(u < Step ? u : u - Step, from.data());
    EvaluateAs(u > U(0.99) ? u : u + Step, to.data());
    const ml::vec3<U> way = normalized(to - from);
    for (int i = 0; i < 3; ++i) tangent[i] = static_cast<T>(way[i]);
}

void xParametricSpline::Evaluate(double u, double* point) {
    EvaluateAs(u, point);
}
void xParametricSpline::Evaluate(double u, float* point) {
    EvaluateAs(u, point);
}
void xParametricSpline::Evaluate(float u, double* point) {
    EvaluateAs(u, point);
}
void xParametricSpline::Evaluate(float u, float* point) {
    EvaluateAs(u, point);
}
void xParametricSpline::EvaluateTangent(double u, double* tangent) {
    TangentAs(u, tangent);
}
void xParametricSpline::EvaluateTangent(double u, float* tangent) {
    TangentAs(u, tangent);
}
// For a float u both positions, their difference and its normalising are done in float, even
// though the result is stored as double.
void xParametricSpline::EvaluateTangent(float u, double* tangent) {
    TangentAs(u, tangent);
}
void xParametricSpline::EvaluateTangent(float u, float* tangent) {
    TangentAs(u, tangent);
}
