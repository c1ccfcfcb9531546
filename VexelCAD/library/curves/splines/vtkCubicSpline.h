#pragma once

#include <vtkSpline.h>

#include <vector>

/// A cubic spline of one value through its knots. It goes on beyond its ends, and between two knots it is a line.
/// Closing and end constraints of the toolkit's splines have no effect.
class vtkCubicSpline : public vtkSpline {
public:
    static vtkCubicSpline* New();
    vtkTypeMacro(vtkCubicSpline, vtkSpline);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    /// True: slopes are found over the number of the knots, which suits evenly spaced ones. False: over their
    /// parameters.
    vtkSetMacro(UseFirstDerivative, bool);
    vtkGetMacro(UseFirstDerivative, bool);
    /// Imposes slopes, per interval, at the last knot (`uypn`) and the one before (`uypnn`). With UseFirstDerivative.
    vtkSetMacro(UseUserSpecifiedTangent, bool);
    vtkGetMacro(UseUserSpecifiedTangent, bool);
    vtkSetMacro(uypn, double);
    vtkGetMacro(uypn, double);
    vtkSetMacro(uypnn, double);
    vtkGetMacro(uypnn, double);
    /// The slopes at both ends without UseFirstDerivative; above 9.9e29 the end is left free.
    vtkSetMacro(yp1, double);
    vtkGetMacro(yp1, double);
    vtkSetMacro(ypn, double);
    vtkGetMacro(ypn, double);

    void Compute() override;
    double Evaluate(double t) override;
    void DeepCopy(vtkSpline* source) override;

protected:
    vtkCubicSpline() = default;
    ~vtkCubicSpline() override = default;

private:
    void ComputeSlopes();
    void ComputeCurvatures();

    bool UseFirstDerivative = true, UseUserSpecifiedTangent = false;
    double yp1 = 0, ypn = 0, uypn = 0, uypnn = 0;
    std::vector<double> m_values;  // at the knots
};
