/*
 * Treats a curve in space as three vtkHermiteSplines, one per coordinate, over the same knots.
 * Initialize() checks the input, lays out the parameters by distance or by count and gives each
 * spline its coordinate of the points and tangents. The short Evaluate() forms convert their
 * arguments and end in the inherited form with three arguments.
 */
#include "VexelCAD/library/curves/splines/vtkParametricHermiteSpline.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/curves/splines/make_spline.h"
#include "VexelCAD/library/curves/splines/vtkHermiteSpline.h"
#include "VexelCAD/library/ml/vec3.h"

vtkStandardNewMacro(vtkParametricHermiteSpline);

vtkParametricHermiteSpline::vtkParametricHermiteSpline() {
    // Initialize() insists on this class, since it hands over the tangents together with the
    // knots.
    SetSplines(MakeSpline<vtkHermiteSpline>);
}

void vtkParametricHermiteSpline::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    os << indent << "Tangents: ";
    Tangents ? os << Tangents.Get() << "\n" : os << "(none)\n";
}

int vtkParametricHermiteSpline::Initialize() {
    const auto fail = [&](const char* why) {
        vtkErrorMacro(<< why);
        return 0;
    };
    // The cast gives null for a missing spline as well as for one of another class, so one check
    // covers both.
    vtkHermiteSpline* const splines[3] = {vtkHermiteSpline::SafeDownCast(XSpline),
                                          vtkHermiteSpline::SafeDownCast(YSpline),
                                          vtkHermiteSpline::SafeDownCast(ZSpline)};
    if (!splines[0] || !splines[1] || !splines[2]) return fail("Please specify splines");
    if (!Points) return fail("Please specify points");
    if (!Tangents) return fail("Please specify tangents");
    PassSettingsToSplines();
    const vtkIdType count = Points->GetNumberOfPoints();
    if (count < 2) return fail("Please specify at least two points");
    if (Tangents->GetNumberOfPoints() != count) return fail("Number of points/tangents do not match: ");

    const auto point = [](vtkPoints* set, vtkIdType i) {
        ml::vec3d p;
        set->GetPoint(i, p.data());
        return p;
    };
    std::vector<double> knots{0};
    for (vtkIdType i = 1; i < count; ++i) {
        // Points at 0, 3 and 4 on a line get the parameters 0, 3, 4 by length, and 0, 1, 2
        // otherwise.
        const double step = ParameterizeByLength ? distance(point(Points, i), point(Points, i - 1)) : 1;
        // An interval of no width would make vtkHermiteSpline::Evaluate() divide by 0. The negated
        // test refuses NaN as well.
        if (!(step > 0)) return fail("Spline must have non-coincident points");
        knots.push_back(knots.back() + step);
    }
    Length = knots.back();
    if (!(Length > 0)) return fail("Spline must have non-zero length");
    // Adds the way from the last point back to the first, or one more step when counting. No knot
    // is placed there, so the coordinates keep their last values over that stretch.
    ClosedLength = Length + (ParameterizeByLength ? distance(point(Points, 0), point(Points, count - 1)) : 1);
    for (int axis = 0; axis < 3; ++axis) {
        std::vector<std::array<double, 3>> all;
        for (vtkIdType i = 0; i < count; ++i)
            all.push_back({knots[i], point(Points, i)[axis], point(Tangents, i)[axis]});
        // Both lengths are set before Range() is asked for.
        splines[axis]->SetParametricRange(0, Range());
        splines[axis]->SetKnots(all);
        splines[axis]->Compute();
    }
    // Reached only when the checks have passed, so a failed call leaves the earlier time in place.
    InitializationTime = GetMTime();
    return 1;
}

void vtkParametricHermiteSpline::Evaluate(double u, double* point) {
    Evaluate(&u, point, nullptr);
}
void vtkParametricHermiteSpline::Evaluate(double u, float* point) {
    double p[3];
    // Without this check p would be copied to the caller without having been filled.
    if (!IsReady()) return;
    Evaluate(&u, p, nullptr);
    std::copy_n(p, 3, point);
}
void vtkParametricHermiteSpline::Evaluate(float u, double* point) {
    Evaluate(static_cast<double>(u), point);
}
void vtkParametricHermiteSpline::Evaluate(float u, float* point) {
    Evaluate(static_cast<double>(u), point);
}
