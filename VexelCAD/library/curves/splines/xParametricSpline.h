#pragma once

#include "VexelCAD/library/curves/splines/xSplineCurve.h"

class vtkDataArray;

/// The program's smooth curve through control points, with all kinds of interpolation.
class xParametricSpline : public xSplineCurve {
public:
    static xParametricSpline* New();
    vtkTypeMacro(xParametricSpline, xSplineCurve);

    /// Makes new coordinate splines: tension, continuity and bias have to be set again.
    void SetSplineInterpolator(TSplineInterpolation kind);
    TSplineInterpolation GetSplineInterpolator() const { return SplineInterpolator; }
    /// These act on the kinds that know them: numbers on SplineKochanek, arrays with a value for each point (and one
    /// more for a closed curve) on the kinds per point.
    void SetSplineTension(double tension);
    void SetSplineContinuity(double continuity);
    void SetSplineBias(double bias);
    void SetSplineTension(vtkDataArray* tension);
    void SetSplineContinuity(vtkDataArray* continuity);
    void SetSplineBias(vtkDataArray* bias);

    using xSplineCurve::Evaluate;
    /// u isn't held between 0 and 1 here; what follows beyond the ends is up to the kind of spline.
    void Evaluate(double u, double* point);
    void Evaluate(double u, float* point);
    void Evaluate(float u, double* point);
    void Evaluate(float u, float* point);
    /// The unit direction towards growing u; zero where the curve stands still.
    void EvaluateTangent(double u, double* tangent);
    void EvaluateTangent(double u, float* tangent);
    void EvaluateTangent(float u, double* tangent);
    void EvaluateTangent(float u, float* tangent);

protected:
    xParametricSpline();
    ~xParametricSpline() override = default;

private:
    template <class U, class T>
    void EvaluateAs(U u, T* point);
    template <class U, class T>
    void TangentAs(U u, T* tangent);

    TSplineInterpolation SplineInterpolator = SplineCardinal;
};
