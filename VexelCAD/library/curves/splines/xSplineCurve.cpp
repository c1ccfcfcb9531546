/*
 * Turns control points into three coordinate splines and evaluates them at a parameter from 0 to
 * 1. Evaluation goes through IsReady(), which calls Initialize() when a setting is newer than the
 * last build. Initialize() measures the curve and loads the splines, and EvaluateAt() reads them.
 * Range() links the two: it scales the parameter to the splines' own units, which are lengths or
 * point numbers.
 */
#include "VexelCAD/library/curves/splines/xSplineCurve.h"

#include "VexelCAD/library/curves/splines/xSplineHelper.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/views.h"

using ml::vec3d;

xSplineCurve::xSplineCurve() {
    MinimumU = 0;
    MaximumU = 1;
    JoinU = 0;
}

void xSplineCurve::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    const auto print = [&](const char* name, vtkObject* object) {
        os << indent << name;
        object ? os << object << "\n" : os << "(none)\n";
    };
    print("Points: ", Points);
    print("X Spline: ", XSpline);
    print("Y Spline: ", YSpline);
    print("Z Spline: ", ZSpline);
    os << indent << "Closed: " << (Closed ? "On\n" : "Off\n");
    os << indent << "Left Constraint: " << LeftConstraint << "\n";
    os << indent << "Right Constraint: " << RightConstraint << "\n";
    os << indent << "Left Value: " << LeftValue << "\n";
    os << indent << "Right Value: " << RightValue << "\n";
    os << indent << "Parameterize by length: " << (ParameterizeByLength ? "On\n" : "Off\n");
}

void xSplineCurve::SetNumberOfPoints(long long count) {
    if (!Points) SetPoints(vtkNew<vtkPoints>());
    Points->SetNumberOfPoints(count);
    Points->Modified();
    // The curve's own time stamp doesn't follow its points, so without this the next evaluation
    // would keep the old splines.
    Modified();
}

void xSplineCurve::SetPoint(long long index, double x, double y, double z) {
    if (!Points) return;
    Points->SetPoint(index, x, y, z);
    Modified();
}

bool xSplineCurve::HasSplines() {
    if (XSpline && YSpline && ZSpline) return true;
    vtkErrorMacro("Please specify splines");
    return false;
}

void xSplineCurve::PassSettingsToSplines() {
    for (vtkSpline* const spline : {XSpline.Get(), YSpline.Get(), ZSpline.Get()}) {
        spline->SetClosed(Closed);
        spline->SetLeftConstraint(LeftConstraint);
        spline->SetRightConstraint(RightConstraint);
        spline->SetLeftValue(LeftValue);
        spline->SetRightValue(RightValue);
    }
}

int xSplineCurve::Initialize() {
    if (!HasSplines()) return 0;
    if (!Points) {
        vtkErrorMacro("Please specify points");
        return 0;
    }
    PassSettingsToSplines();
    auto all = ml::vtk::range::points(Points);
    if (all.empty()) {
        vtkErrorMacro("Please specify at least one point.");
        return 0;
    }
    vtkSmartPointer<vtkPoints> knots = Points;
    if (Closed && ParameterizeByLength) {
        // A last point that repeats the first would end the curve with a piece of no length.
        while (all.size() > 1 && all.back() == all.front()) all = all.first(all.size() - 1);
        // The shorter list goes into new points, because the given ones are shared and have to
        // keep their repeated point.
        if (static_cast<vtkIdType>(all.size()) < Points->GetNumberOfPoints()) {
            knots = vtkSmartPointer<vtkPoints>::New();
            xMeshLibrary::CopyPoints(all[0].data(), 3 * all.size(), knots);
        }
    }
    Length = ClosedLength = 0;
    for (std::size_t i = 1; i < all.size(); ++i)
        Length += ParameterizeByLength ? distance(vec3d(all[i]), vec3d(all[i - 1])) : 1;
    // When the points coincide the splines are left as they are, and EvaluateAt() returns the
    // first point instead.
    if (Length > 0) {
        // For the four corners of a closed unit square Length is 3, and the closing piece makes
        // ClosedLength 4.
        if (Closed)
            ClosedLength = Length + (ParameterizeByLength ? distance(vec3d(all.back()), vec3d(all.front())) : 1);
        for (vtkSpline* const spline : {XSpline.Get(), YSpline.Get(), ZSpline.Get()}) {
            spline->RemoveAllPoints();
            // A closed spline takes the end of its closing piece from this range, since no knot is
            // loaded there.
            spline->SetParametricRange(0, Range());
        }
        xSplineHelper::Initialize(XSpline, YSpline, ZSpline, knots, ParameterizeByLength != 0);
    }
    InitializationTime = GetMTime();
    return 1;
}

bool xSplineCurve::IsReady() {
    // Equal stamps mean up to date, as Initialize() stores the stamp it built for. A failed build
    // leaves the old stamp, so the next call tries again.
    return InitializationTime >= GetMTime() || Initialize() != 0;
}

void xSplineCurve::EvaluateAt(double t, double* point) {
    if (!(Length > 0)) {
        Points->GetPoint(0, point);
        return;
    }
    point[0] = XSpline->Evaluate(t);
    point[1] = YSpline->Evaluate(t);
    point[2] = ZSpline->Evaluate(t);
}

void xSplineCurve::StartTreadSafeEvaluating() {
    double point[3];
    if (IsReady()) EvaluateAt(0, point);  // each spline finds its coefficients at its first evaluation
}

void xSplineCurve::Evaluate(double u[3], double point[3], double*) {
    // With points at 0, 1 and 3 along an open line, u = 0.5 gives t = 1.5 by length, but t = 1 by
    // point number.
    if (IsReady()) EvaluateAt(std::clamp(u[0], 0., 1.) * Range(), point);
}

double xSplineCurve::EvaluateScalar(double u[3], double*, double*) {
    return IsReady() ? u[0] : 0;
}
