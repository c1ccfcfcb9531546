#pragma once

#include "VexelCAD/library/curves/splines/vtkCardinalSpline2.h"

/// Flat at every knot and an S between two. The toolkit's own comes with its charts and views.
class xSCurveSpline : public vtkCardinalSpline2 {
public:
    static xSCurveSpline* New();
    vtkTypeMacro(xSCurveSpline, vtkCardinalSpline2);

protected:
    xSCurveSpline() = default;
    ~xSCurveSpline() override = default;
    double TensionAt(int) const override { return 1; }
};
