#pragma once

#include "VexelCAD/library/curves/splines/xSplineCurve.h"

/// The lighter spline curve, for positions along a curve.
class xSplineInterpolation : public xSplineCurve {
public:
    static xSplineInterpolation* New();
    vtkTypeMacro(xSplineInterpolation, xSplineCurve);

    /// Knows SplineSCurve and SplineCardinal; every other kind acts as SplineKochanek.
    void SetSplineInterpolator(TSplineInterpolation kind);

    using xSplineCurve::Evaluate;
    /// u isn't held between 0 and 1 here.
    void Evaluate(float u, float* point);

protected:
    xSplineInterpolation();
    ~xSplineInterpolation() override = default;
};
