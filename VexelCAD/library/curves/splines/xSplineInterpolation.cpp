/*
 * Chooses the spline type for the lighter curve and evaluates it in single precision, leaving the
 * building of the splines to the base class.
 */
#include "VexelCAD/library/curves/splines/xSplineInterpolation.h"

#include <vtkCardinalSpline.h>
#include <vtkKochanekSpline.h>
#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/make_spline.h"
#include "VexelCAD/library/curves/splines/xSCurveSpline.h"

vtkStandardNewMacro(xSplineInterpolation);

xSplineInterpolation::xSplineInterpolation() {
    SetSplineInterpolator(SplineCardinal);
}

void xSplineInterpolation::SetSplineInterpolator(TSplineInterpolation kind) {
    switch (kind) {
        case SplineSCurve:
            return SetSplines(MakeSpline<xSCurveSpline>);
        case SplineCardinal:
            return SetSplines(MakeSpline<vtkCardinalSpline>);
        default:
            return SetSplines(MakeSpline<vtkKochanekSpline>);
    }
}

void xSplineInterpolation::Evaluate(float u, float* point) {
    double p[3];
    if (!IsReady()) return;
    // The scaled parameter is rounded to float before the splines see it. The result passes
    // through doubles because EvaluateAt() writes doubles.
    EvaluateAt(static_cast<float>(u * Range()), p);
    std::copy_n(p, 3, point);
}
