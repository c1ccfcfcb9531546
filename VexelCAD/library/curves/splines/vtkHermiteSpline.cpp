/*
 * Interpolates one value from knots that each carry a value and a slope. The values are in the
 * base's PiecewiseFunction and the slopes in TangentFunction, and the two are paired by index, so
 * each edit here changes both. Compute() merges them into Coefficients, and Evaluate() blends the
 * two knots around t, computing first if something has changed.
 */
#include "VexelCAD/library/curves/splines/vtkHermiteSpline.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/knots.h"

vtkStandardNewMacro(vtkHermiteSpline);

void vtkHermiteSpline::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    TangentFunction->PrintSelf(os, indent.GetNextIndent());
}

// Equal bounds mean that no range is set, and t passes unchanged. With a range of 0 to 10 a knot
// at 12 is stored at 10.
double vtkHermiteSpline::Clamped(double t) const {
    const double low = ParametricRange[0], high = ParametricRange[1];
    return low != high ? std::clamp(t, low, high) : t;
}

void vtkHermiteSpline::AddPoint(double t, double x, double tangent) {
    PiecewiseFunction->AddPoint(Clamped(t), x);
    TangentFunction->AddPoint(Clamped(t), tangent);
}

// Clamps as AddPoint() does, so that a knot added beyond the range is found again while the range
// is the same.
void vtkHermiteSpline::RemovePoint(double t) {
    PiecewiseFunction->RemovePoint(Clamped(t));
    TangentFunction->RemovePoint(Clamped(t));
}

void vtkHermiteSpline::RemoveAllPoints() {
    PiecewiseFunction->RemoveAllPoints();
    TangentFunction->RemoveAllPoints();
}

void vtkHermiteSpline::SetKnots(const std::vector<std::array<double, 3>>& knots) {
    std::vector<double> values, tangents;
    for (const auto& [t, x, tangent] : knots) {
        values.insert(values.end(), {t, x});
        tangents.insert(tangents.end(), {t, tangent});
    }
    // The parameters go in as given, without the clamping of AddPoint().
    PiecewiseFunction->FillFromDataPointer(static_cast<int>(knots.size()), values.data());
    TangentFunction->FillFromDataPointer(static_cast<int>(knots.size()), tangents.data());
}

void vtkHermiteSpline::Compute() {
    const auto knots = ml::vtk::knots::read(PiecewiseFunction), tangents = ml::vtk::knots::read(TangentFunction);
    if (knots.size() < 2) {
        vtkErrorMacro("Hermite spline requires at least 2 points.  # of point is: " << knots.size());
        return;
    }
    // Only the counts are compared. Below, the tangent with index i is taken for knot i whatever
    // its own parameter is.
    if (knots.size() != tangents.size()) {
        vtkErrorMacro("Number of control point is not equal to the number of      tangents.  The number of point is: "
                      << knots.size() << " and the number of tanget      is: " << tangents.size());
        return;
    }
    delete[] Intervals;
    delete[] Coefficients;
    Intervals = new double[knots.size()];
    // Two numbers per knot, value then tangent: x0, m0, x1, m1 and so on.
    Coefficients = new double[2 * knots.size()];
    for (std::size_t i = 0; i < knots.size(); ++i) {
        Intervals[i] = knots[i].t;
        Coefficients[2 * i] = knots[i].x;
        Coefficients[2 * i + 1] = tangents[i].x;
    }
    ComputeTime = GetMTime();
}

double vtkHermiteSpline::Evaluate(double t) {
    if (ComputeTime < GetMTime()) Compute();
    const int size = PiecewiseFunction->GetSize();
    // If Compute() failed, its time is still the older one. Returning here keeps the arrays from
    // being read when they don't match the knots.
    if (size < 2 || ComputeTime < GetMTime()) return 0;
    t = std::clamp(t, Intervals[0], Intervals[size - 1]);
    const int i = FindIndex(size, t);
    const double h = Intervals[i + 1] - Intervals[i], s = (t - Intervals[i]) / h, r = 1 - s;
    const double* const c = Coefficients + 2 * i;
    // Tangents are per unit of the parameter, so they are multiplied by h to fit s, which runs
    // from 0 to 1. With h = 2, values 0 and 4 and both tangents 2, the middle gives 0 + 0.5 + 2 -
    // 0.5 = 2, as on a straight line.
    return (1 + 2 * s) * r * r * c[0] + s * r * r * h * c[1] + s * s * (3 - 2 * s) * c[2] - s * s * r * h * c[3];
}

void vtkHermiteSpline::DeepCopy(vtkSpline* source) {
    // The base class knows nothing of the tangents, so they are copied here.
    if (auto* const other = vtkHermiteSpline::SafeDownCast(source)) TangentFunction->DeepCopy(other->TangentFunction);
    Superclass::DeepCopy(source);
    Modified();
}
