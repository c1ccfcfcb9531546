/*
 * Builds one cubic per interval from the knots and their tension, bias and continuity. Compute()
 * first finds two slopes at the inner knots, one arriving and one leaving, then those at the ends
 * or at the seam of a closed spline, and at last turns them into polynomials in s from 0 to 1.
 * Rows of four numbers in Coefficients hold the slopes in between and the polynomials afterwards.
 * Evaluate() looks up the interval and works out its polynomial.
 */
#include "VexelCAD/library/curves/splines/vtkKochanekSpline2.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/knots.h"

vtkStandardNewMacro(vtkKochanekSpline2);

void vtkKochanekSpline2::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    os << indent << "DefaultBias: " << DefaultBias << "\n";
    os << indent << "DefaultTension: " << DefaultTension << "\n";
    os << indent << "DefaultContinuity: " << DefaultContinuity << "\n";
}

void vtkKochanekSpline2::Compute() {
    auto knots = ml::vtk::knots::read(PiecewiseFunction);
    if (knots.size() < 2) {
        vtkErrorMacro("Spline requires at least 2 points. # of points is: " << knots.size());
        return;
    }
    // Closing adds the first value again at the end of the range, or one unit after the last knot
    // if no range is set: knots 0, 1, 2 get a fourth at 3.
    if (Closed)
        knots.push_back(
            {ParametricRange[0] != ParametricRange[1] ? ParametricRange[1] : knots.back().t + 1, knots.front().x});
    const int last = static_cast<int>(knots.size()) - 1;
    delete[] Intervals;
    delete[] Coefficients;
    Intervals = new double[knots.size()];
    // The zeros matter for an open spline of two knots, where the left end reads rows[1][2] before
    // it is set.
    Coefficients = new double[4 * knots.size()]();
    auto* const rows = reinterpret_cast<double(*)[4]>(Coefficients);
    for (int k = 0; k <= last; ++k) {
        Intervals[k] = knots[k].t;
        rows[k][0] = knots[k].x;
    }

    // Slopes per interval: [1] leaving a knot, [2] arriving at it.
    const auto slopes = [&](int knot, int before, int after, double& leaving, double& arriving) {
        const double t = 1 - ml::vtk::knots::value(DefaultTension, knot);
        const double b = ml::vtk::knots::value(DefaultBias, knot);
        const double c = ml::vtk::knots::value(DefaultContinuity, knot);
        // The rise ahead is taken from after - 1 and not from the knot itself, because at the seam
        // the knot is the last one while the next interval starts at knot 0.
        const double came = knots[knot].x - knots[before].x, goes = knots[after].x - knots[after - 1].x;
        const double p = knots[knot].t - knots[before].t, q = knots[after].t - knots[after - 1].t;
        // With all three values 0 and even spacing both slopes are the mean of the two rises: 2
        // and 4 give 3. A continuity of 1 gives 4 arriving and 2 leaving, a corner. The last
        // factor allows for uneven spacing: intervals of 1 and 3 scale by 0.5 and 1.5.
        arriving = (came * (1 - c) * (1 + b) + goes * (1 + c) * (1 - b)) * t / 2 * (2 * p / (p + q));
        leaving = (came * (1 + c) * (1 + b) + goes * (1 - c) * (1 - b)) * t / 2 * (2 * q / (p + q));
    };
    for (int k = 1; k < last; ++k) slopes(k, k - 1, k + 1, rows[k][1], rows[k][2]);
    if (Closed) {
        // The seam is handled as one knot, the repeated one, whose index also picks the tension,
        // bias and continuity.
        slopes(last, last - 1, 1, rows[0][1], rows[last][2]);
        rows[last][1] = rows[0][1];
    } else {
        // For two knots the neighbour's slope is the end's own, which isn't known yet and counts as 0.
        const auto end = [](int constraint, double value, double sign, double rise, double neighbour, double straight) {
            switch (constraint) {
                case 0:
                    return straight;
                case 1:
                    return value;
                case 2:
                    // Gives the cubic the second derivative `value` at this end. The sign is
                    // reversed at the right end, where the same equation is seen from the other
                    // side.
                    return (6 * rise - 2 * neighbour - sign * value) / 4;
                default:
                    // Makes the second derivative here `value` times the one at the interval's
                    // other end. At -2 the divisor vanishes, so the slope is set to 0.
                    return std::abs(value + 2) < 1e-4
                               ? 0.
                               : (3 * (1 + value) * rise - (1 + 2 * value) * neighbour) / (2 + value);
            }
        };
        rows[0][1] = end(LeftConstraint, LeftValue, 1, rows[1][0] - rows[0][0], rows[1][2], ComputeLeftDerivative());
        rows[last][2] = end(RightConstraint, RightValue, -1, rows[last][0] - rows[last - 1][0], rows[last - 1][1],
                            ComputeRightDerivative());
    }
    // Has to run upwards: row k loses its arriving slope here, which interval k - 1 has already
    // used.
    for (int k = 0; k < last; ++k) {
        const double rise = rows[k + 1][0] - rows[k][0], from = rows[k][1], to = rows[k + 1][2];
        rows[k][2] = 3 * rise - 2 * from - to;
        rows[k][3] = -2 * rise + from + to;
    }
    ComputeTime = GetMTime();
}

double vtkKochanekSpline2::Evaluate(double t) {
    if (ComputeTime < GetMTime()) Compute();
    // A closed spline has one more knot in the arrays than in PiecewiseFunction.
    const int size = PiecewiseFunction->GetSize() + (Closed ? 1 : 0);
    if (PiecewiseFunction->GetSize() < 2) return 0;
    t = std::clamp(t, Intervals[0], Intervals[size - 1]);
    const int i = FindIndex(size, t);
    const double s = (t - Intervals[i]) / (Intervals[i + 1] - Intervals[i]);
    const double* const c = Coefficients + 4 * i;
    return c[0] + s * (c[1] + s * (c[2] + s * c[3]));
}

void vtkKochanekSpline2::DeepCopy(vtkSpline* source) {
    // From a spline of another class only the base's settings and knots are taken, and the arrays
    // here stay.
    if (auto* const other = vtkKochanekSpline2::SafeDownCast(source)) {
        SetDefaultBias(other->DefaultBias);
        SetDefaultTension(other->DefaultTension);
        SetDefaultContinuity(other->DefaultContinuity);
    }
    Superclass::DeepCopy(source);
}
