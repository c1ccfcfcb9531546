#pragma once

#include <vtkParametricFunction.h>
#include <vtkPoints.h>
#include <vtkSmartPointer.h>
#include <vtkSpline.h>

/// A curve in space through control points, as three splines over one parameter from 0 to 1; the base of the program's
/// spline curves. It brings itself up to date when it is evaluated after a setting changed. A change inside the points
/// needs Modified(). Many threads may evaluate one curve after StartTreadSafeEvaluating() while nobody changes it.
class xSplineCurve : public vtkParametricFunction {
public:
    vtkAbstractTypeMacro(xSplineCurve, vtkParametricFunction);
    void PrintSelf(ostream& os, vtkIndent indent) override;
    int GetDimension() override { return 1; }

    /// The points are shared. They have to be floats.
    vtkSetSmartPointerMacro(Points, vtkPoints);
    vtkGetSmartPointerMacro(Points, vtkPoints);
    void SetNumberOfPoints(long long count);
    void SetPoint(long long index, double x, double y, double z);

    vtkSetSmartPointerMacro(XSpline, vtkSpline);
    vtkSetSmartPointerMacro(YSpline, vtkSpline);
    vtkSetSmartPointerMacro(ZSpline, vtkSpline);
    vtkGetSmartPointerMacro(XSpline, vtkSpline);
    vtkGetSmartPointerMacro(YSpline, vtkSpline);
    vtkGetSmartPointerMacro(ZSpline, vtkSpline);

    vtkSetMacro(Closed, int);
    vtkGetMacro(Closed, int);
    vtkBooleanMacro(Closed, int);
    /// Whether the parameter follows the length of the curve, or the number of the point.
    vtkSetMacro(ParameterizeByLength, int);
    vtkGetMacro(ParameterizeByLength, int);
    vtkBooleanMacro(ParameterizeByLength, int);
    /// As in the toolkit's splines.
    vtkSetClampMacro(LeftConstraint, int, 0, 3);
    vtkGetMacro(LeftConstraint, int);
    vtkSetClampMacro(RightConstraint, int, 0, 3);
    vtkGetMacro(RightConstraint, int);
    vtkSetMacro(LeftValue, double);
    vtkGetMacro(LeftValue, double);
    vtkSetMacro(RightValue, double);
    vtkGetMacro(RightValue, double);

    /// 1 when the curve can be evaluated, also when all its points coincide; 0 after reporting an error.
    virtual int Initialize();
    void StartTreadSafeEvaluating();

    /// Writes nothing when the curve can't be built. u[0] is held between 0 and 1; derivatives aren't written.
    void Evaluate(double u[3], double point[3], double derivatives[9]) override;
    double EvaluateScalar(double u[3], double point[3], double derivatives[9]) override;

protected:
    xSplineCurve();
    ~xSplineCurve() override = default;

    bool IsReady();
    /// The parameter of the three splines at the end of the curve.
    double Range() const { return Closed ? ClosedLength : Length; }
    /// The point at a parameter of the three splines.
    void EvaluateAt(double t, double* point);
    /// One spline for each coordinate, made by `make`.
    template <class Make>
    void SetSplines(Make&& make) {
        SetXSpline(make());
        SetYSpline(make());
        SetZSpline(make());
    }
    bool HasSplines();
    void PassSettingsToSplines();

    vtkSmartPointer<vtkPoints> Points;
    vtkSmartPointer<vtkSpline> XSpline, YSpline, ZSpline;
    int Closed = 0, LeftConstraint = 1, RightConstraint = 1, ParameterizeByLength = 1;
    double LeftValue = 0, RightValue = 0;
    vtkMTimeType InitializationTime = 0;
    double Length = 0, ClosedLength = 0;
};

/// How the curve runs between its points.
enum TSplineInterpolation : int {
    SplineSCurve,
    SplineCardinal,
    SplineKochanek,
    SplineCubic,
    SplineKochanekPerPoint,
    SplineCardinalPerPoint,
};
