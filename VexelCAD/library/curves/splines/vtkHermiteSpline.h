#pragma once

#include <vtkNew.h>
#include <vtkPiecewiseFunction.h>
#include <vtkSpline.h>

#include <array>
#include <vector>

/// A cubic spline of one value with a given slope at each knot, per unit of the parameter. Beyond its ends it stays at
/// the end values. Closing and end constraints have no effect.
class vtkHermiteSpline : public vtkSpline {
public:
    static vtkHermiteSpline* New();
    vtkTypeMacro(vtkHermiteSpline, vtkSpline);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    void AddPoint(double t, double x, double tangent);
    void RemovePoint(double t);
    void RemoveAllPoints();
    /// Replaces all knots at once, which is much faster for many: t, x and tangent of each, in ascending t.
    void SetKnots(const std::vector<std::array<double, 3>>& knots);

    void Compute() override;
    double Evaluate(double t) override;
    void DeepCopy(vtkSpline* source) override;

protected:
    vtkHermiteSpline() = default;
    ~vtkHermiteSpline() override = default;

private:
    double Clamped(double t) const;

    vtkNew<vtkPiecewiseFunction> TangentFunction;
};
