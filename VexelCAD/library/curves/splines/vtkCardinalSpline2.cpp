#include "VexelCAD/library/curves/splines/vtkCardinalSpline2.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/knots.h"

vtkStandardNewMacro(vtkCardinalSpline2);

double vtkCardinalSpline2::TensionAt(int knot) const {
    return ml::vtk::knots::value(DefaultTension, knot);
}

void vtkCardinalSpline2::Compute() {
    Superclass::Compute();
    const int points = PiecewiseFunction->GetSize();
    if (points < 2) return;
    // Each row holds the cubic from its knot on: value, slope, and two that follow from the slopes at both ends.
    auto* const rows = reinterpret_cast<double(*)[4]>(Coefficients);
    const int last = Closed ? points : points - 1;
    for (int k = 0; k <= last; ++k) rows[k][1] *= 1 - TensionAt(k);
    for (int k = 0; k < last; ++k) {
        const double h = Intervals[k + 1] - Intervals[k], rise = rows[k + 1][0] - rows[k][0];
        const double from = rows[k][1], to = rows[k + 1][1];
        rows[k][2] = 3 * rise / (h * h) - (to + 2 * from) / h;
        rows[k][3] = -2 * rise / (h * h * h) + (to + from) / (h * h);
    }
}
