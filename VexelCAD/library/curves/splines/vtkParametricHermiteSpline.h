#pragma once

#include "VexelCAD/library/curves/splines/xSplineCurve.h"

/// A curve through points with a given tangent at each, per unit of length or, without ParameterizeByLength, per point.
/// A closed one has a longer parameter, but stays at its last point from there on. Its coordinate splines have to be
/// vtkHermiteSplines. After a change inside points or tangents call Initialize().
class vtkParametricHermiteSpline : public xSplineCurve {
public:
    static vtkParametricHermiteSpline* New();
    vtkTypeMacro(vtkParametricHermiteSpline, xSplineCurve);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    vtkSetSmartPointerMacro(Tangents, vtkPoints);
    vtkGetSmartPointerMacro(Tangents, vtkPoints);

    /// Fails for fewer than two points, for neighbours that coincide (by length), and without a tangent for each point.
    int Initialize() override;

    using xSplineCurve::Evaluate;
    void Evaluate(double u, double* point);
    void Evaluate(double u, float* point);
    void Evaluate(float u, double* point);
    void Evaluate(float u, float* point);

protected:
    vtkParametricHermiteSpline();
    ~vtkParametricHermiteSpline() override = default;

private:
    vtkSmartPointer<vtkPoints> Tangents;
};
