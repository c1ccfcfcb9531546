/*
 * Interpolates one value with cubics found by solving a tridiagonal system over all knots.
 * Compute() solves either for slopes or for second derivatives, and both go to Coefficients, one
 * number per knot. Evaluate() has a formula for each, so UseFirstDerivative must mean the same
 * there as in the last Compute(). A change of the modification time makes Evaluate() compute again
 * first.
 */
#include "VexelCAD/library/curves/splines/vtkCubicSpline.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/knots.h"

vtkStandardNewMacro(vtkCubicSpline);

void vtkCubicSpline::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    os << indent << "yp1: " << yp1 << "\n" << indent << "ypn: " << ypn << "\n";
    os << indent << "uypn: " << uypn << "\n" << indent << "uypnn: " << uypnn << "\n";
}

void vtkCubicSpline::Compute() {
    const auto knots = ml::vtk::knots::read(PiecewiseFunction);
    if (knots.size() < 2) {
        vtkErrorMacro("Cubic spline requires at least 2 points.  # of points is: " << knots.size());
        return;
    }
    // The base class owns these arrays and frees them with delete[], so they have to come from
    // new[].
    delete[] Intervals;
    delete[] Coefficients;
    Intervals = new double[knots.size()];
    // The parentheses fill the array with zeros. ComputeCurvatures() relies on that, because a
    // free left end leaves s[0] as it is.
    Coefficients = new double[knots.size()]();
    m_values.resize(knots.size());
    for (std::size_t i = 0; i < knots.size(); ++i) {
        Intervals[i] = knots[i].t;
        m_values[i] = knots[i].x;
    }
    UseFirstDerivative ? ComputeSlopes() : ComputeCurvatures();
    ComputeTime = GetMTime();
}

// Eliminates forwards and then substitutes backwards. Two knots with the values 0 and 2 give 3 and
// (6 - 3) / 1.5 = 2 on the way up, then 3 - 0.5 * 2 = 2 on the way back: slope 2 at both, a
// straight line.
void vtkCubicSpline::ComputeSlopes() {
    // A system with 1 beside the diagonal, which is 2 at the ends and 4 between.
    const int last = static_cast<int>(m_values.size()) - 1;
    std::vector<double> factor(last + 1);
    double pivot = 2;
    Coefficients[0] = 3 * (m_values[1] - m_values[0]) / pivot;
    for (int i = 1; i <= last; ++i) {
        factor[i] = 1 / pivot;
        pivot = (i < last ? 4 : 2) - factor[i];
        // At the last knot std::min repeats that knot, so its right side becomes 3 times the last
        // rise.
        Coefficients[i] = (3 * (m_values[std::min(i + 1, last)] - m_values[i - 1]) - Coefficients[i - 1]) / pivot;
    }
    for (int i = last - 1; i >= 0; --i) Coefficients[i] -= factor[i + 1] * Coefficients[i + 1];
    // Overwrites finished results without solving again. The slope stays continuous, but the
    // curvature may jump at the knots concerned.
    if (UseUserSpecifiedTangent) {
        Coefficients[last] = uypn;
        Coefficients[last - 1] = uypnn;
    }
}

// Solves for the second derivatives. On the way up s holds the elimination factors and u the right
// sides; on the way back s turns into the result.
void vtkCubicSpline::ComputeCurvatures() {
    constexpr double Free = 9.9e29;
    const double *const t = Intervals, *const y = m_values.data();
    double* const s = Coefficients;
    const int last = static_cast<int>(m_values.size()) - 1;
    const auto slope = [&](int i) { return (y[i + 1] - y[i]) / (t[i + 1] - t[i]); };
    std::vector<double> u(last + 1);
    // The default yp1 of 0 is a given slope too, so it makes the end flat rather than free.
    if (yp1 <= Free) {
        s[0] = -0.5;
        u[0] = 3 / (t[1] - t[0]) * (slope(0) - yp1);
    }
    for (int i = 1; i < last; ++i) {
        // The left interval's share of both intervals: knots at 0, 1 and 4 give 1 / 4.
        const double part = (t[i] - t[i - 1]) / (t[i + 1] - t[i - 1]), p = part * s[i - 1] + 2;
        s[i] = (part - 1) / p;
        u[i] = (6 * (slope(i) - slope(i - 1)) / (t[i + 1] - t[i - 1]) - part * u[i - 1]) / p;
    }
    const double q = ypn <= Free ? 0.5 : 0;
    const double end = ypn <= Free ? 3 / (t[last] - t[last - 1]) * (ypn - slope(last - 1)) : 0;
    s[last] = (end - q * u[last - 1]) / (q * s[last - 1] + 1);
    for (int i = last - 1; i >= 0; --i) s[i] = s[i] * s[i + 1] + u[i];
}

double vtkCubicSpline::Evaluate(double t) {
    if (ComputeTime < GetMTime()) Compute();
    const int size = PiecewiseFunction->GetSize();
    if (size < 2) return 0;
    // Searching the inner knots alone keeps i within 0 to size - 2, so a t beyond the ends
    // continues the first or last cubic. For knots 0, 1, 2 a t of -1 gives 0 and a t of 5 gives 1.
    const int i = static_cast<int>(std::upper_bound(Intervals + 1, Intervals + size - 1, t) - Intervals) - 1;
    const double h = Intervals[i + 1] - Intervals[i], s = (t - Intervals[i]) / h;
    const double from = m_values[i], to = m_values[i + 1], c0 = Coefficients[i], c1 = Coefficients[i + 1];
    if (UseFirstDerivative)
        return from + s * (c0 + s * ((3 * (to - from) - 2 * c0 - c1) + s * (2 * (from - to) + c0 + c1)));
    const double a = 1 - s;
    return a * from + s * to + ((a * a * a - a) * c0 + (s * s * s - s) * c1) * h * h / 6;
}

void vtkCubicSpline::DeepCopy(vtkSpline* source) {
    if (auto* const other = vtkCubicSpline::SafeDownCast(source)) {
        yp1 = other->yp1;
        ypn = other->ypn;
        uypn = other->uypn;
        uypnn = other->uypnn;
        UseFirstDerivative = other->UseFirstDerivative;
        UseUserSpecifiedTangent = other->UseUserSpecifiedTangent;
    }
    Superclass::DeepCopy(source);
    // The computed values aren't copied, so the next Evaluate() has to work them out from the
    // copied knots.
    Modified();
}
